import { useEffect, useRef, useState } from 'react'
import { PAGE_COMMANDS, turnToPage } from '@/canvas/viewer/viewer-commands'
import { useViewport, useViewportEvent, useViewportEventDone } from '@/canvas/viewport/viewport-context'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { useStoreSelector } from '@/core/store/access'
import { type DocumentKey, isMultiBookDocumentKey } from '@/core/values/document-keys'
import { clamp, withPlainDigits } from '@/core/values/numbers'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import type { KeyCommand } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { IconButton } from '@/ui/kit/button/icon-button'

const GO_TO_PAGE: KeyCommand<{ readonly field: { readonly current: HTMLInputElement | null } }> = {
  id: 'goToPage',
  label: '!Page Number',
  shortcuts: [keyboardShortcuts.goToPage],
  run: ({ field }) => field.current?.select(),
}

/** Calls back with the number of the page in view, from 1: at once, and whenever it may have changed. */
function usePageNumber(show: (number: number) => void, ...onChangeOf: readonly unknown[]): void {
  const viewport = useViewport()
  const update = () => {
    if (viewport?.isReady) show(viewport.viewer.getCurrentPage() + 1)
  }
  useViewportEvent(viewport, 'onSceneChangeEvent', update)
  useViewportEvent(viewport, 'onTransform', update)
  useViewportEvent(viewport, 'onResize', update)
  // After it listens: the view may have found its place just before.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another document, or more pages
  useEffect(update, [viewport, ...onChangeOf])
}

/** Whether there are pages before and behind the one in view */
function useCanGo(): readonly [canGoPrev: boolean, canGoNext: boolean] {
  const viewport = useViewport()
  const read = () => {
    if (!viewport?.isReady) return 0
    return (viewport.viewer.canGoPrev() ? 1 : 0) + (viewport.viewer.canGoNext() ? 2 : 0)
  }
  const [canGo, setCanGo] = useState(read)
  const update = () => setCanGo(read())
  useViewportEvent(viewport, 'onSceneChangeEvent', update)
  useViewportEventDone(viewport, 'onTransform', update, 100)
  useEffect(update)
  return [canGo % 2 === 1, canGo >= 2]
}

const STEPS = {
  previous: { label: 'Previous Page', command: PAGE_COMMANDS.previousPage, whyNot: 'This is the first page' },
  next: { label: 'Next Page', command: PAGE_COMMANDS.nextPage, whyNot: 'This is the last page' },
}

interface PageStepProps {
  readonly documentKey: DocumentKey
  readonly to: keyof typeof STEPS
  readonly isPossible: boolean
}

function PageStep({ documentKey, to, isPossible }: PageStepProps) {
  const viewport = useViewport()
  const { label, command, whyNot } = STEPS[to]
  return (
    <IconButton
      label={label}
      icon={command.icon}
      shortcut={command.shortcuts[0]}
      whyNot={isPossible ? undefined : whyNot}
      onClick={() => viewport && command.run({ documentKey, viewer: viewport.viewer })}
    />
  )
}

interface PagePositionProps {
  readonly documentKey: DocumentKey
  readonly total: number
}

const digitsOf = ({ value }: HTMLInputElement) => withPlainDigits(value).replace(/\D/g, '')

/** The number is written into the field, which isn't drawn anew while the pages scroll. */
function PageField({ documentKey, total }: PagePositionProps) {
  const viewport = useViewport()
  const field = useRef<HTMLInputElement>(null)
  /** What the user types stays until they leave the field. */
  const isEdited = useRef(false)
  const context = { field }
  useCommandKeys([GO_TO_PAGE], context)
  usePageNumber(
    (number) => {
      if (field.current && !isEdited.current) field.current.value = `${number}`
    },
    documentKey.documentId,
    total,
  )
  return (
    <input
      ref={field}
      data-ui-input
      aria-label="Page Number"
      inputMode="numeric"
      autoComplete="off"
      className="h-[24px] rounded-sm border border-fore-400 bg-transparent text-center font-medium hover:border-fore-300 pointer-coarse:h-[28px]"
      style={{ width: `${0.75 + 0.5 * Math.max(3, `${total}`.length)}rem` }}
      onClick={({ currentTarget }) => currentTarget.select()}
      onKeyDown={({ key, currentTarget }) => {
        if (key === 'Enter' || key === 'Escape') currentTarget.blur()
      }}
      onInput={({ currentTarget, nativeEvent }) => {
        isEdited.current = true
        if (!currentTarget.value) return
        const digits = digitsOf(currentTarget)
        // An input method would write the same once more.
        if (!(nativeEvent instanceof InputEvent && nativeEvent.isComposing)) currentTarget.value = digits
        if (digits && viewport) turnToPage(viewport.viewer, Number(digits) - 1)
      }}
      onBlur={({ currentTarget }) => {
        isEdited.current = false
        currentTarget.value = `${clamp(Number(digitsOf(currentTarget)) || 1, 1, Math.max(1, total))}`
      }}
    />
  )
}

function CompactPosition({ documentKey, total }: PagePositionProps) {
  const text = useRef<HTMLSpanElement>(null)
  usePageNumber(
    (number) => {
      if (text.current) text.current.textContent = `${number}`
    },
    documentKey.documentId,
    total,
  )
  return (
    <fieldset
      aria-label="Page Number"
      className="whitespace-nowrap text-center font-medium"
      style={{ minWidth: 12 * `${total}`.length + 16 }}
    >
      <span ref={text}>1</span> / {total}
    </fieldset>
  )
}

const UNITS = { page: ['page', 'pages'], drawing: ['drawing', 'drawings'] } as const

interface PageControlsProps {
  readonly documentKey: DocumentKey
  readonly withNavigation?: boolean
  readonly isCompactView?: boolean
  /** Says what is counted, where the window is wide enough. */
  readonly showFullPageLabel?: boolean
}

/** Where the reader is in the document, and the way to other pages */
export function PageControls({
  documentKey,
  withNavigation = false,
  isCompactView = false,
  showFullPageLabel = false,
}: PageControlsProps) {
  const total = useStoreSelector((state) => getDocumentPageIds(documentKey)(state).length)
  const [canGoPrev, canGoNext] = useCanGo()
  const previous = withNavigation && <PageStep documentKey={documentKey} to="previous" isPossible={canGoPrev} />
  const next = withNavigation && <PageStep documentKey={documentKey} to="next" isPossible={canGoNext} />
  // Nobody reads "1 of 0".
  const position = { documentKey, total }
  if (isCompactView) {
    return (
      <div className="flex items-center text-sm tabular-nums">
        {previous}
        {total > 0 && <CompactPosition {...position} />}
        {next}
      </div>
    )
  }
  const units = UNITS[isMultiBookDocumentKey(documentKey) ? 'drawing' : 'page']
  return (
    <div className="flex items-center gap-0.5 text-xs tabular-nums">
      {previous}
      {next}
      <span className="ml-1">
        <PageField {...position} />
      </span>
      <span className="mx-1.5 whitespace-nowrap text-fore-200">
        {total > 0 && `of ${total}`}
        {showFullPageLabel && total > 0 && <span className="max-[1439px]:hidden"> {units[total === 1 ? 0 : 1]}</span>}
      </span>
    </div>
  )
}
