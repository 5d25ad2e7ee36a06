import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { ZOOM_COMMANDS } from '@/canvas/viewer/viewer-commands'
import { useViewport, useViewportEvent, useViewportEventDone } from '@/canvas/viewport/viewport-context'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import type { DocumentKey } from '@/core/values/document-keys'
import { readNumber } from '@/core/values/numbers'
import { CommandButton } from '@/ui/commands/command-button'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'

const percentOf = (scale: number): string => `${Math.round(scale * 100)}`
const currentPercent = (viewport: ViewportInstance) => percentOf(viewport.getScale())

/** One percentage point */
const ARROW_STEP = 0.01

/** Zooms as the user types. What they type stays as it is until they press Enter or leave the field. */
function ZoomField({ viewport }: { readonly viewport: ViewportInstance }) {
  const [text, setText] = useState(() => currentPercent(viewport))
  const field = useRef<HTMLInputElement>(null)
  const showCurrent = () => setText(currentPercent(viewport))
  useViewportEventDone(viewport, 'onTransform', () => {
    if (document.activeElement !== field.current) showCurrent()
  })
  // The pages get neither as small nor as large as one may type.
  const showReached = () => setText(percentOf(viewport.getTargetScale()))
  function type(value: string) {
    const scale = readNumber(value) / 100
    if (scale > 0) viewport.zoomTo(scale)
    setText(scale > 0 ? value : '')
  }
  function onKeyDown(event: KeyboardEvent) {
    if (event.key === 'Enter') return showReached()
    if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return
    event.preventDefault()
    viewport.zoomTo(viewport.getTargetScale() + (event.key === 'ArrowUp' ? ARROW_STEP : -ARROW_STEP))
    showReached()
  }
  return (
    <label className="flex items-center justify-between gap-6 py-1 pr-1 pl-2">
      {translate('canvas.currentZoom')}
      <span className="field flex h-7 w-16 items-center rounded-sm border border-shade-300 px-1.5">
        <input
          ref={field}
          // biome-ignore lint/a11y/noAutofocus: who opens the menu wants another zoom.
          autoFocus
          inputMode="decimal"
          autoComplete="off"
          value={text}
          className="w-0 flex-1 bg-transparent text-right tabular-nums outline-none"
          onFocus={({ currentTarget }) => currentTarget.select()}
          onChange={({ currentTarget }) => type(currentTarget.value)}
          onKeyDown={onKeyDown}
          onBlur={showCurrent}
        />
        %
      </span>
    </label>
  )
}

const FITS = [
  { fitMode: 'full', label: 'canvas.zoomToPage', icon: ICON_DEFINITIONS.page, turn: '' },
  { fitMode: 'width', label: 'canvas.zoomToWidth', icon: ICON_DEFINITIONS.fitToLength, turn: '' },
  { fitMode: 'height', label: 'canvas.zoomToHeight', icon: ICON_DEFINITIONS.fitToLength, turn: 'rotate-90' },
] as const

function ZoomMenu({ viewport }: { readonly viewport: ViewportInstance }) {
  return (
    <div className="flex w-52 flex-col p-1 text-xs">
      <ZoomField viewport={viewport} />
      {FITS.map(({ fitMode, label, icon, turn }) => (
        <Popover.Close asChild key={fitMode}>
          <Button
            size={null}
            className="min-h-control gap-2.5 rounded-sm px-2 hover:bg-back-next"
            // The popover closes first: its focus goes back without moving the pages.
            onClick={() => setTimeout(() => viewport.viewer.go({ fitMode }))}
          >
            <QlIcon icon={icon} width={14} className={`text-fore-200 ${turn}`} />
            {translate(label)}
          </Button>
        </Popover.Close>
      ))}
    </div>
  )
}

/** The zoom is written into the button, which isn't drawn anew while the view moves. */
function ZoomLabel() {
  const viewport = useViewport()
  const text = useRef<HTMLSpanElement>(null)
  const textId = useId()
  const update = () => {
    if (text.current && viewport?.scene?.width) text.current.textContent = `${currentPercent(viewport)}%`
  }
  useViewportEvent(viewport, 'onTransform', update)
  useViewportEvent(viewport, 'onSceneChangeEvent', update)
  // After it listens: the view may have found its place just before.
  useEffect(update)
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <Button
          id="zoom-label"
          size={null}
          aria-label={translate('canvas.currentZoom')}
          aria-describedby={textId}
          className="h-control w-11 justify-center rounded-md text-xs font-medium tabular-nums hover:bg-back-200"
        >
          <span ref={text} id={textId} />
        </Button>
      </Popover.Trigger>
      <Popover.Content side="top" align="end" sideOffset={8}>
        {viewport && <ZoomMenu viewport={viewport} />}
      </Popover.Content>
    </Popover.Root>
  )
}

export function Zoom({ documentKey }: { readonly documentKey: DocumentKey }) {
  const viewer = useViewport()?.viewer
  if (!viewer) return null
  const context = { documentKey, viewer }
  return (
    <div className="flex items-center">
      <CommandButton command={ZOOM_COMMANDS.zoomOut} context={context} />
      <ZoomLabel />
      <CommandButton command={ZOOM_COMMANDS.zoomIn} context={context} />
    </div>
  )
}
