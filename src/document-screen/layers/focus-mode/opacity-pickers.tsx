import { useEffect, useLayoutEffect, useState } from 'react'
import { getUserSetting } from '@/account/settings'
import { setUserSettingAction } from '@/account/settings-changes'
import { trackEvent } from '@/account/usage-events'
import { debounce, throttle } from '@/core/async/calls'
import { dispatch, getState } from '@/core/store/access'
import { getContentOpacity, setContentOpacity } from '@/documents/store/viewer-state'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Popover } from '@/ui/kit/popover'
import { Slider } from '@/ui/kit/slider'
import { FOCUS_OPACITY_DEFAULT, focusLevelToOpacity, opacityToFocusLevel } from './focus-level'

type OpacityEvent = 'documentViewerFocusOpacityChange' | 'documentViewerContentOpacityChange'

/** The pages follow the hand, without waiting for the store. */
const tellPages = (type: OpacityEvent, detail: number) => window.dispatchEvent(new CustomEvent(type, { detail }))

const FOCUS_SAVE_MS = 5000
const FOCUS_STEP = 2.5
const FOCUS_LEVEL_MARKERS = [10, 30, 50, 70, 90]

function saveFocusLevel(level: number): void {
  trackEvent('Layer.FocusLevelChanged', { level })
  dispatch(setUserSettingAction('canvasFocusLayerOpacity', focusLevelToOpacity(level)))
}

/** How far the other layers fade while one has the focus */
export function FocusLevelPicker() {
  const [level, setLevel] = useState(() =>
    opacityToFocusLevel(getUserSetting('canvasFocusLayerOpacity')(getState()) || FOCUS_OPACITY_DEFAULT),
  )
  const [save] = useState(() => throttle(saveFocusLevel, FOCUS_SAVE_MS, { eager: true }))
  useEffect(() => () => void save.finalize(), [save])
  const change = (next: number, isFinal: boolean) => {
    setLevel(next)
    tellPages('documentViewerFocusOpacityChange', focusLevelToOpacity(next))
    if (!isFinal) return void save(next)
    save.cancel()
    saveFocusLevel(next)
  }
  return (
    <div className="shrink-0 border-t border-shade-100 px-5 pt-3 pb-2">
      <h3 className="mb-2 text-xs font-medium">Focus Level</h3>
      <Slider
        label="Focus Level"
        value={level}
        step={FOCUS_STEP}
        valueText={`${Math.round(level)}`}
        onChange={change}
      />
      <div aria-hidden className="relative mx-2 h-4 text-2xs text-fore-300 tabular-nums">
        {FOCUS_LEVEL_MARKERS.map((marker) => (
          <span
            key={marker}
            className={marker === level ? 'absolute -translate-x-1/2 text-fore-100' : 'absolute -translate-x-1/2'}
            style={{ left: `${marker}%` }}
          >
            {marker}
          </span>
        ))}
      </div>
    </div>
  )
}

const CONTENT_SAVE_MS = 2000

function saveContentOpacity(opacity: number): void {
  trackEvent('Layer.PDFOpacityChanged', { opacity })
  setContentOpacity(opacity)
}

/** How strongly the pages themselves show below the markups */
export function ContentOpacityPicker() {
  const [opacity, setOpacity] = useState(() => getContentOpacity(getState()) ?? 100)
  const [save] = useState(() => debounce(saveContentOpacity, CONTENT_SAVE_MS))
  // It belongs to the document that is left, and must not dim the next one: that begins anew right after this.
  useLayoutEffect(() => () => void save.finalize(), [save])
  const change = (next: number) => {
    setOpacity(next)
    tellPages('documentViewerContentOpacityChange', next)
    void save(next)
  }
  return (
    <Popover.Root>
      <Popover.Trigger className="group flex h-9 w-full shrink-0 items-center border-t border-shade-100 pr-3.5 pl-5 hover:bg-back-200 focus-visible:-outline-offset-2">
        PDF content
        <span className="ml-auto flex items-center gap-1.5 text-fore-200 tabular-nums">
          <QlIcon icon={ICON_DEFINITIONS.opacity} width={14} />
          {opacity}%
          <QlIcon
            icon={ICON_DEFINITIONS.chevronDown}
            width={10}
            className="transition-transform group-data-[state=open]:rotate-180"
          />
        </span>
      </Popover.Trigger>
      <Popover.Content side="top" align="end" className="w-65 p-3.5 text-xs">
        <div className="mb-2 flex justify-between font-medium">
          <h3>Opacity</h3>
          <span className="tabular-nums">{opacity}%</span>
        </div>
        <Slider label="Opacity of the PDF content" value={opacity} valueText={`${opacity}%`} onChange={change} />
      </Popover.Content>
    </Popover.Root>
  )
}
