import type { PageDimensions } from '@/annotations/page-dimensions'
import { ClipLayer } from '@/canvas/graphics/clip-layer'
import { pathToString, quadToPath } from '@/core/geometry/path-commands'
import type { Quad } from '@/core/geometry/quads'
import { useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { getTextSelect } from '@/documents/store/viewer-state'

const SEARCH_HIGHLIGHT_COLORS = { hit: '#FFE557', focusedHit: '#FFAE43', selection: 'rgb(186,215,251)' }

function Highlight({ quads, color }: { readonly quads: readonly Quad[]; readonly color: string }) {
  return quads.length > 0 && <path d={pathToString(quads.flatMap((quad) => quadToPath(quad)))} fill={color} />
}

interface TextHighlightsProps {
  readonly pageKey: PageKey
  readonly viewportIndex: number
  readonly dimensions: PageDimensions
}

/** What was found and what is selected of a page's own words */
export function TextHighlights({ pageKey, viewportIndex, dimensions }: TextHighlightsProps) {
  const hits = useStoreSelector(({ ui }) =>
    ui.canvasSearching ? ui.canvasSearchResults?.results[viewportIndex] : undefined,
  )
  const focused = useStoreSelector(({ ui }) => ui.canvasSearchFocusedResult?.result)
  const selected = useStoreSelector((state) => getTextSelect(state)?.[pageKey.pageId]) as readonly Quad[] | undefined
  if (!hits && !selected) return null
  const others = hits?.filter((hit) => hit !== focused) ?? []
  const atFocus = hits?.filter((hit) => hit === focused) ?? []
  return (
    <ClipLayer dimensions={dimensions}>
      <g data-text-highlights className="pointer-events-none" style={{ mixBlendMode: 'multiply' }}>
        <Highlight quads={others.flatMap(({ quads }) => quads)} color={SEARCH_HIGHLIGHT_COLORS.hit} />
        <Highlight quads={atFocus.flatMap(({ quads }) => quads)} color={SEARCH_HIGHLIGHT_COLORS.focusedHit} />
        <Highlight quads={selected ?? []} color={SEARCH_HIGHLIGHT_COLORS.selection} />
      </g>
    </ClipLayer>
  )
}
