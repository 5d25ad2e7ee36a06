import { type ComponentType, startTransition, useEffect, useState } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { delayResolve, once } from '@/core/async/calls'
import { useMount } from '@/core/hooks/values'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import { Graphics } from '../graphics/graphics'
import { PageGridOverlay } from '../pages/page-grids'
import { registerTextFonts } from '../renderers/text-fonts'
import { useViewportEvent } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'

/** What lies on a page: markups, highlights, the tool */
export interface PageContentProps {
  readonly pageKey: PageKey
  readonly pageIndex: number
  readonly documentKey: DocumentKey
  readonly dimensions: PageDimensions
  readonly viewport: ViewportInstance
  /** The page's place in the viewport's scene */
  readonly viewportIndex: number
  readonly isVisible: boolean
  /** Texts would jump when their font arrives: until then, there are no markups, but the tool works. */
  readonly hasFont: boolean
  /** The page is one of many in a combined view, and far away: it has to do with what is there. */
  readonly cannotFetch: boolean
}

/** Over a slow line, drawings are worth more than texts that stay where they first appeared. */
const LONGEST_WAIT_MS = 1000

/**
 * The font of nearly all markups. Those of other scripts are several megabytes each; a text that needs one is laid out
 * again when it comes.
 */
const loadTextFont = once(async () => {
  registerTextFonts()
  const loading = document.fonts.load('normal 16px "Noto Sans"').catch(() => undefined)
  await Promise.race([loading, delayResolve(undefined, LONGEST_WAIT_MS)])
  isTextFontLoaded = true
}) as () => Promise<void>
let isTextFontLoaded = false

function useTextFont(): boolean {
  const [isLoaded, setIsLoaded] = useState(isTextFontLoaded)
  useMount(() => {
    if (!isLoaded) void loadTextFont().then(() => setIsLoaded(true))
  })
  return isLoaded
}

/** Draws the component again only when the item comes into view or leaves it, and not in the middle of a move. */
function useIsItemInView(viewport: ViewportInstance, index: number): boolean {
  const [isInView, setIsInView] = useState(() => viewport.isSceneItemVisible(index))
  const update = () => {
    const next = viewport.isSceneItemVisible(index)
    if (next !== isInView) startTransition(() => setIsInView(next))
  }
  useEffect(update)
  useViewportEvent(viewport, 'onTransform', update)
  return isInView
}

interface VisibleContentProps extends Omit<PageContentProps, 'isVisible' | 'hasFont'> {
  readonly component: ComponentType<PageContentProps> | undefined
}

export function VisibleContent({ component: Component, ...props }: VisibleContentProps) {
  const { dimensions, pageIndex, viewport, viewportIndex } = props
  const isVisible = useIsItemInView(viewport, viewportIndex)
  const hasFont = useTextFont()
  return (
    <Graphics
      dimensions={dimensions}
      pageIndex={pageIndex}
      className="absolute top-0 left-0"
      aria-label={`Canvas Page ${pageIndex + 1}`}
    >
      {hasFont && <PageGridOverlay dimensions={dimensions} />}
      {Component && <Component {...props} isVisible={isVisible} hasFont={hasFont} />}
    </Graphics>
  )
}
