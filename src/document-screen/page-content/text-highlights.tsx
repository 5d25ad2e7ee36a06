import type { SVGProps } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { Graphics } from '@/canvas/graphics/graphics'
import { pathToString, quadToPath } from '@/core/geometry/path-commands'
import type { Quad } from '@/core/geometry/quads'
import { useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { getTextSelect } from '@/documents/store/viewer-state'

const SEARCH_HIGHLIGHT_COLORS = { hit: '#FFE557', focusedHit: '#FFAE43', selection: 'rgb(186,215,251)' }

function Highlight({ quads, ...path }: { readonly quads: readonly Quad[] } & SVGProps<SVGPathElement>) {
  return quads.length > 0 && <path d={pathToString(quads.flatMap((quad) => quadToPath(quad)))} {...path} />
}

interface TextHighlightsProps {
  readonly pageKey: PageKey
  readonly pageIndex: number
  readonly dimensions: PageDimensions
}

/** What was found and what is selected of a page's own words */
export function TextHighlights({ pageKey, pageIndex, dimensions }: TextHighlightsProps) {
  const hits = useStoreSelector(({ ui }) =>
    ui.canvasSearching ? ui.canvasSearchResults?.results[pageIndex] : undefined,
  )
  const focused = useStoreSelector(({ ui: { canvasSearchFocusedResult: place } }) =>
    place?.pageIndex === pageIndex ? place.index : undefined,
  )
  const selected = useStoreSelector((state) => getTextSelect(state)?.[pageKey.pageId])
  if (!hits && !selected) return null
  const others = hits?.filter((_, index) => index !== focused) ?? []
  const atFocus = hits?.filter((_, index) => index === focused) ?? []
  return (
    <Graphics.Level of="words" blendMode="multiply" dimensions={dimensions} className="pointer-events-none">
      <Highlight quads={others.flatMap(({ quads }) => quads)} fill={SEARCH_HIGHLIGHT_COLORS.hit} />
      <Highlight quads={atFocus.flatMap(({ quads }) => quads)} fill={SEARCH_HIGHLIGHT_COLORS.focusedHit} />
      <Highlight data-selected-text quads={selected ?? []} fill={SEARCH_HIGHLIGHT_COLORS.selection} />
    </Graphics.Level>
  )
}
