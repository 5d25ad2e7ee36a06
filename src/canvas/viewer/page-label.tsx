import { useEffect, useRef } from 'react'
import { markEvent } from '@/core/messaging/event-marks'
import { useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { getFocusedDocumentPageKey, setFocusedDocumentPageKey } from '@/documents/store/viewer-state'
import { cx } from '@/ui/style/class-names'
import { useViewportEvent } from '../viewport/viewport-context'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { LABEL_HEIGHT, LABEL_INSET } from './viewer-scene'

interface PageLabelProps {
  readonly viewport: ViewportInstance
  readonly pageKey: PageKey
  readonly label: string
  /** The room for it, in points */
  readonly size: number
}

/** The name below a page of a combined view, on a plate that reaches around the page. It brings the page into focus. */
export function PageLabel({ viewport, pageKey, label, size }: PageLabelProps) {
  const plate = useRef<HTMLButtonElement>(null)
  const isFocused = useStoreSelector((state) => getFocusedDocumentPageKey(state)?.pageId === pageKey.pageId)
  // As large on the screen at every zoom, as long as there is room.
  const update = () =>
    plate.current?.style.setProperty('--unit', `${Math.min(1 / viewport.getScale(), size / LABEL_HEIGHT)}px`)
  useEffect(update)
  useViewportEvent(viewport, 'onTransform', update)
  const units = (count: number) => `calc(var(--unit) * ${count})`
  return (
    <button
      ref={plate}
      type="button"
      aria-pressed={isFocused}
      className={cx(
        'absolute cursor-pointer border-0 text-left',
        isFocused ? 'bg-primary-500 text-white' : 'text-fore-200 hover:bg-primary-500/30',
      )}
      style={{ inset: units(-LABEL_INSET), bottom: units(-LABEL_HEIGHT), borderRadius: units(4) }}
      onPointerUp={({ nativeEvent }) => markEvent(nativeEvent, 'viewportClickPrevented')}
      onClick={() => setFocusedDocumentPageKey(isFocused ? null : pageKey)}
    >
      <span
        className="absolute right-0 bottom-0 block truncate"
        style={{ left: units(LABEL_INSET), height: units(LABEL_HEIGHT), fontSize: units(14), lineHeight: units(20) }}
      >
        {label}
      </span>
    </button>
  )
}
