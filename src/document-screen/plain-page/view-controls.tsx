/*
 * Shows the page number and the zoom of the view, and lets the user change both. The viewport
 * changes outside React, so useView subscribes to its events and reads the values from it. Until
 * the viewport is there and ready, the start values are used. A typed page goes to turnToPage, the
 * zoom buttons run commands.
 */
import { useState, useSyncExternalStore } from 'react'
import { turnToPage, ZOOM_COMMANDS } from '@/canvas/viewer/viewer-commands'
import { useViewport } from '@/canvas/viewport/viewport-context'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import type { DocumentKey } from '@/core/values/document-keys'
import { clamp } from '@/core/values/numbers'
import { CommandButton } from '@/ui/commands/command-button'

/** Follows the view: draws again when the answer changes. */
function useView<Value>(read: (viewport: ViewportInstance) => Value, start: Value): Value {
  const viewport = useViewport()
  // React compares the answers by identity, so `read` must return a plain value or a stable
  // object; a fresh object each time would draw without end.
  return useSyncExternalStore(
    (listener) => {
      // Without a viewport both entries are undefined, hence the `stop?.()` below.
      const stops = [viewport?.onTransform(listener), viewport?.onSceneChangeEvent(listener)]
      return () => {
        for (const stop of stops) stop?.()
      }
    },
    () => (viewport?.isReady ? read(viewport) : start),
  )
}

/** The number of the page in view; another one can be typed. On a phone, the scroll bar has it. */
export function PageNumber() {
  const viewport = useViewport()
  const page = useView(({ viewer }) => viewer.getCurrentPage() + 1, 1)
  const count = useView(({ viewer }) => viewer.getPages().length, 0)
  // Undefined means that nobody is typing and the field follows the view. An empty string counts
  // as typed, so the field can be cleared.
  const [typed, setTyped] = useState<string>()
  // Runs with each change: typing 12 turns to page 1 first, then to 12. Of 10 pages, 25 becomes
  // 10, which is index 9, and 0 becomes page 1.
  const go = (text: string) => {
    const digits = text.replace(/\D/g, '')
    setTyped(digits)
    if (!digits || count === 0) return
    if (viewport) turnToPage(viewport.viewer, clamp(Number(digits), 1, count) - 1)
  }
  return (
    <div className="mx-1 flex items-center gap-1.5 text-xs tabular-nums max-sm:hidden">
      <input
        data-ui-input
        aria-label="Page"
        inputMode="numeric"
        className="h-control w-10 rounded-md border border-shade-300 bg-transparent text-center hover:border-fore-300"
        value={typed ?? page}
        onFocus={({ currentTarget }) => currentTarget.select()}
        onChange={({ currentTarget }) => go(currentTarget.value)}
        onBlur={() => setTyped(undefined)}
        onKeyDown={({ key, currentTarget }) => {
          // Leaving the field drops the typed text, so it shows the page in view again. Escape
          // doesn't turn back.
          if (key === 'Enter' || key === 'Escape') currentTarget.blur()
        }}
      />
      {/* The number has its room before the document is open, and nobody reads "1 of 0". */}
      <span className="min-w-10 whitespace-nowrap text-fore-200">{count > 0 && `of ${count}`}</span>
    </div>
  )
}

export function Zoom({ documentKey }: { readonly documentKey: DocumentKey }) {
  const viewer = useViewport()?.viewer
  // A scene without width has no scale to show, so the number stays away while its room is kept.
  const percent = useView((view) => (view.scene?.width ? Math.round(view.getTargetScale() * 100) : null), null)
  if (!viewer) return null
  const context = { documentKey, viewer }
  return (
    <div className="flex items-center gap-0.5 max-md:hidden">
      <CommandButton command={ZOOM_COMMANDS.zoomOut} context={context} />
      <span className="w-12 text-center text-xs whitespace-nowrap tabular-nums">
        {percent !== null && `${percent}%`}
      </span>
      <CommandButton command={ZOOM_COMMANDS.zoomIn} context={context} />
    </div>
  )
}
