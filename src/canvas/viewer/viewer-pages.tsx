import { type ComponentType, useDeferredValue } from 'react'
import type { DocumentKey } from '@/core/values/document-keys'
import type { ViewerScene } from '../viewport/scene'
import { useNearItems, useViewport } from '../viewport/viewport-context'
import type { PageContentProps } from './page-content'
import { VisiblePage } from './visible-page'

/** In radii of the view: so far around it there are pages, which are ready when they come into view. */
const PAGES_AROUND_VIEW = 8

interface ViewerPagesProps {
  readonly documentKey: DocumentKey
  readonly scene: ViewerScene
  readonly contentComponent: ComponentType<PageContentProps> | undefined
}

/** The pages near the view. Nobody else has a component, however long the document is. */
export function ViewerPages({ documentKey, scene, contentComponent }: ViewerPagesProps) {
  const viewport = useViewport()
  const inView = useNearItems(viewport, 1)
  // Drawn between two frames, in as many pieces as it takes: the view doesn't stumble over pages that come near.
  const near = useDeferredValue(useNearItems(viewport, PAGES_AROUND_VIEW))
  if (!viewport) return null
  const shown = [...new Set([...inView, ...near])].sort((a, b) => a - b)
  return shown.map((itemIndex) => {
    const item = scene.items[itemIndex]
    return (
      item && (
        <VisiblePage
          key={item.key}
          item={item}
          itemIndex={itemIndex}
          margin={scene.margin}
          viewport={viewport}
          documentKey={documentKey}
          contentComponent={contentComponent}
        />
      )
    )
  })
}
