import { useState, useSyncExternalStore } from 'react'
import { useViewport } from '@/canvas/viewport/viewport-context'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { clamp } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { BarButton } from './bar-button'

const ZOOM_STEP = 1.25

/** Follows the view: draws again when the answer changes. */
function useView<Value>(read: (viewport: ViewportInstance) => Value, start: Value): Value {
  const viewport = useViewport()
  return useSyncExternalStore(
    (listener) => viewport?.onTransform(listener) ?? (() => {}),
    () => (viewport?.isReady ? read(viewport) : start),
  )
}

/** The number of the page in view; another one can be typed. */
export function PageNumber() {
  const viewport = useViewport()
  const page = useView(({ viewer }) => viewer.getCurrentPage() + 1, 1)
  const count = useView(({ viewer }) => viewer.getPages().length, 0)
  const [typed, setTyped] = useState<string>()
  const go = () => {
    const wanted = Number.parseInt(typed ?? '', 10)
    setTyped(undefined)
    if (wanted) viewport?.viewer.go({ index: clamp(wanted, 1, count) - 1, fitTo: 'row', preserveScale: true })
  }
  // Nobody should read "1 of 0" while the document opens.
  if (count === 0) return null
  return (
    <div className="flex items-center gap-1.5 px-1 text-xs tabular-nums max-[359px]:hidden">
      <input
        data-ui-input
        aria-label="Page"
        inputMode="numeric"
        className="h-6 w-9 rounded-sm border border-shade-300 bg-transparent text-center outline-none focus:border-ink-300"
        value={typed ?? page}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ currentTarget }) => setTyped(currentTarget.value)}
        onBlur={go}
        onKeyDown={({ key, currentTarget }) => {
          if (key === 'Enter') currentTarget.blur()
        }}
      />
      <span className="whitespace-nowrap text-fore-200 max-[479px]:hidden">of {count}</span>
    </div>
  )
}

export function Zoom() {
  const viewport = useViewport()
  const percent = useView((view) => (view.scene?.width ? Math.round(view.getTargetScale() * 100) : null), null)
  if (percent === null) return null
  return (
    <div className="flex items-center gap-0.5 max-sm:hidden">
      <BarButton
        label="Zoom out"
        icon={ICON_DEFINITIONS.minus}
        onClick={() => void viewport?.animateZoomBy(1 / ZOOM_STEP)}
      />
      <span className="w-10 text-center text-xs tabular-nums max-md:hidden">{percent}%</span>
      <BarButton label="Zoom in" icon={ICON_DEFINITIONS.plus} onClick={() => void viewport?.animateZoomBy(ZOOM_STEP)} />
    </div>
  )
}
