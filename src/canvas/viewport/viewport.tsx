import './viewport.css'
import { type ComponentProps, type ReactNode, useEffect, useId, useLayoutEffect, useState } from 'react'
import type { Sides } from '@/core/geometry/rectangles'
import { useLatestRef } from '@/core/hooks/values'
import { onKeyboard } from '@/core/platform/screen-keyboard'
import { mapValues } from '@/core/values/records'
import { DragAndDrop } from '@/ui/kit/drag/drag-and-drop'
import { cx } from '@/ui/style/class-names'
import { useEdgeAutoScroll } from './edge-scroll'
import type { ViewerScene } from './scene'
import { ScrollBars } from './scroll-bars'
import type { DocumentViewerInstance } from './viewer-interface'
import { ViewportContext } from './viewport-context'
import { ViewportInput, type ViewportInputProps } from './viewport-input'
import { ViewportInstance } from './viewport-instance'
import { ViewportScaleProvider } from './viewport-scale'
import { MAX_VIEWPORT_SCALE } from './viewport-space'

export interface EViewportProps extends Omit<ComponentProps<'div'>, keyof ViewportInputProps>, ViewportInputProps {
  /** Gets the `ViewportInstance` as its `viewport`. */
  readonly viewer: DocumentViewerInstance
  readonly scene: ViewerScene | undefined
  /** What covers the viewport at first, in pixels. Without it nothing shows until `setPadding` was called. */
  readonly padding?: Sides | undefined
  /** How much of the padding on each side covers nothing: the scroll bars stand there. */
  readonly room?: number | undefined
  /** Shows the scene without waiting for a padding. */
  readonly noPadding?: boolean | undefined
  /** Pixels that the scene may be moved beyond its ends */
  readonly translationPadding?: number | undefined
  readonly maxScale?: number | undefined
  /** The scene can't be dragged. */
  readonly disabled?: boolean | undefined
  /** Puts the scene and the scroll bars together, for instance to fade in what changes. */
  readonly renderContent?: ((scene: ReactNode, scrollBars: ReactNode) => ReactNode) | undefined
  /** Lies still over the free part of the viewport and lets the pointer through. */
  readonly renderPaddedChildren?: ((viewport: ViewportInstance) => ReactNode) | undefined
  /** Lies still over the whole viewport. */
  readonly staticChildren?: ReactNode
}

/** Shows a scene that can be moved and zoomed. The children lie in it: place them in scene units. */
export function EViewport({
  viewer,
  scene,
  padding,
  room = 0,
  noPadding,
  translationPadding = 100,
  maxScale = MAX_VIEWPORT_SCALE,
  disabled,
  zoomBehavior,
  onClick,
  onScroll,
  renderContent = (pages, scrollBars) => [pages, scrollBars],
  renderPaddedChildren,
  staticChildren,
  children,
  className,
  ...rest
}: EViewportProps) {
  const [viewport] = useState(() => new ViewportInstance(viewer, { padding, noPadding }))
  viewport.translationPadding = translationPadding
  viewport.maxScale = maxScale
  viewport.room = room
  const latest = useLatestRef({ zoomBehavior, onClick, onScroll })
  const [input] = useState(() => new ViewportInput(viewport, latest))
  useEffect(() => viewport.container && input.listen(viewport.container), [viewport, input])
  useLayoutEffect(() => {
    viewer.viewport = viewport
  }, [viewer, viewport])
  useEdgeAutoScroll(viewport)
  const freeBox = useMeasuredPadding(viewport)
  useLayoutEffect(() => viewport.setScene(scene), [viewport, scene])

  const sceneId = useId()
  // What stands on a page stays as it was written there, also where the browser translates all else.
  const layer = (
    <div key="scene" id={sceneId} ref={viewport.setTransformationLayerRef} className="viewport-layer" translate="no">
      <div className="viewport-scene">
        {freeBox && <ViewportScaleProvider viewport={viewport}>{children}</ViewportScaleProvider>}
      </div>
    </div>
  )
  // Browsers scroll what is hidden into view, for the focus and for the menu key, bars and all: what is clipped stays.
  return (
    <ViewportContext value={viewport}>
      <div className={cx('relative size-full overflow-clip select-none', className)} {...rest}>
        <DragAndDrop
          ref={viewport.setRef}
          className="absolute inset-0 touch-none overscroll-contain"
          disabled={disabled}
          anyButton
          onStart={input.onDragStart}
          onMove={input.onMove}
          onStop={input.onDragStop}
        >
          {renderContent(
            layer,
            freeBox && (
              <ScrollBars
                key="scroll-bars"
                viewport={viewport}
                sceneId={sceneId}
                padding={mapValues(freeBox, (side) => side - room)}
              />
            ),
          )}
        </DragAndDrop>
        <div className="pointer-events-none absolute" style={freeBox}>
          {renderPaddedChildren?.(viewport)}
        </div>
        {staticChildren}
      </div>
    </ViewportContext>
  )
}

/** What covers the viewport, once that is known and the container measured */
function useMeasuredPadding(viewport: ViewportInstance): Sides | undefined {
  const [padding, setPadding] = useState<Sides>()
  useLayoutEffect(() => {
    const update = () => setPadding(viewport.isReady ? viewport.getPadding() : undefined)
    const stop = viewport.onResize(update)
    const observer = new ResizeObserver(() => viewport.measure())
    const leaveKeyboard = onKeyboard(() => viewport.measure())
    if (viewport.container) observer.observe(viewport.container)
    viewport.measure()
    update()
    return () => {
      stop()
      observer.disconnect()
      leaveKeyboard()
    }
  }, [viewport])
  return padding
}
