import { useEffect, useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { getLastClickedPageId, setLastClickedPageId } from '@/documents/store/viewer-state'
import type { ViewerScene } from '../viewport/scene'
import type { DocumentViewerInstance } from '../viewport/viewer-interface'
import { useViewport, useViewportEvent } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { usePageHashSync } from './page-hash-sync'

interface ViewFollowerProps {
  readonly viewer: DocumentViewerInstance
  readonly documentKey: DocumentKey
  readonly scene: ViewerScene
}

/** Keeps the address and what was clicked last in step with the view; shows nothing itself. */
export function ViewFollower(props: ViewFollowerProps) {
  const viewport = useViewport()
  return viewport && <Following {...props} viewport={viewport} />
}

function Following(props: ViewFollowerProps & { readonly viewport: ViewportInstance }) {
  const { scene, viewport } = props
  usePageHashSync(props)

  const clicked = useStoreSelector(getLastClickedPageId)
  const clickedItem = useMemo(() => scene.items.findIndex(({ key }) => key === clicked), [scene, clicked])
  function forgetWhenGone() {
    if (clicked === null) return
    if (!viewport.getSceneItemVisibleBox(clickedItem)) setLastClickedPageId(null)
  }
  useEffect(forgetWhenGone)
  useViewportEvent(viewport, 'onTransform', forgetWhenGone)
  return null
}
