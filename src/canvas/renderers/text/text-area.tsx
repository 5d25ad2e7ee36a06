import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react'
import type { TextType } from '@/annotations/kinds'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import type { TextLayout } from '@/annotations/text-layout'
import { onTextMeasurementChange } from '@/annotations/text-measurement'
import { composeMatrices, multiplyMatrices, scaleMatrix, translationMatrix } from '@/core/geometry/matrices'
import { makeRect, offsetRect, rectHeight, rectWidth, transformRect, ZERO_RECT } from '@/core/geometry/rectangles'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useDocumentEvent, useEventListener } from '@/core/hooks/effects'
import { useLeaving } from '@/core/hooks/leaving'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { matchesShortcut, SUBMIT_SHORTCUT } from '@/core/keyboard/keys'
import { useStoreSelector } from '@/core/store/access'
import { registerUiValue, selectUiValue } from '@/core/store/ui-state'
import { changesOfText } from '@/core/text/merge-texts'
import { newId } from '@/core/values/ids'
import { takeInHand } from '@/documents/annotations/unfinished-work'
import { Graphics } from '../../graphics/graphics'
import type { SceneRect } from '../../viewport/scene'
import { useKeepInView, useViewport } from '../../viewport/viewport-context'
import { inFieldFrame } from './field-frame'
import { useStampWordList } from './stamp-word-list'
import { textLayoutOf } from './text-renderer'
import { fieldStyle } from './text-style'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** Marks wrong words while a text is written on a page. */
    spellCheckTextbox: boolean
  }
}

registerUiValue('spellCheckTextbox', false, { persist: true, reach: 'window' })

export type TextRecord = AnnotationRecord & { readonly type: TextType }

interface TextAreaProps {
  /** As it is drawn now, with all that has been typed */
  readonly text: TextRecord
  readonly dimensions: PageDimensions
  readonly viewportIndex: number
  readonly onChange: (content: string) => void
  /** Whoever writes has paused, or looks elsewhere: others shall see it, and the writing goes on. */
  readonly onKeep: () => void
  /** Something has taken the keys away: none of the words may be lost. */
  readonly onDone: () => void
  /** Delete was pressed in a box that was empty already. */
  readonly onDelete?: () => void
}

/** In a stretched box, letters keep their size: the area has that of the box as it is seen. */
function areaPlace({ bounds, matrix, scaleX, scaleY }: TextLayout) {
  return {
    box: makeRect(0, 0, rectWidth(bounds) * scaleX, rectHeight(bounds) * scaleY),
    transform: composeMatrices(
      // Page space is y-up.
      scaleMatrix(1 / scaleX, -1 / scaleY),
      translationMatrix(bounds.left, bounds.bottom),
      matrix,
    ),
  }
}

/** Pixels below the box for the buttons that keep or forget what is written */
const BUTTONS_ROOM = 40
const JUMP_MARGIN = { top: 64, right: 64, bottom: 96, left: 64 }
/** Milliseconds, until the view has made room for a phone's keyboard */
const JUMP_DELAY = 200

/** What is written stays in view. */
function useTextInView({ bounds, matrix }: TextLayout, dimensions: PageDimensions, viewportIndex: number): void {
  const viewport = useViewport()
  const { left = 0, top = 0 } = viewport?.getSceneItemLayout(viewportIndex) ?? ZERO_RECT
  const onPage = transformRect(bounds, multiplyMatrices(matrix, dimensions.matrix))
  const box: SceneRect = offsetRect(onPage, left, top)
  useKeepInView(viewport, box, BUTTONS_ROOM)
  const latest = useRef(box)
  latest.current = box
  useEffect(() => {
    const timer = setTimeout(() => viewport?.jumpIntoView(latest.current, { margin: JUMP_MARGIN }), JUMP_DELAY)
    return () => clearTimeout(timer)
  }, [viewport])
}

/**
 * A tap ends with the events of a mouse. Where the view has made room meanwhile, they would hit the page and end the
 * writing.
 */
function useFocusBesideTap(): void {
  const isPressed = useRef(false)
  useDocumentEvent('pointerdown', () => (isPressed.current = true), { capture: true })
  useDocumentEvent('mousedown', (event) => isPressed.current || event.preventDefault(), { capture: true })
}

/** Milliseconds after the last key */
const PAUSE = 700

/** Nothing moves away under the hands of whoever thinks about the next word for as long as this. */
const THINKING_TIME = 10_000

function useWorkInHand(): () => void {
  const letGo = useRef<() => void>(undefined)
  const end = useStableCallback(() => {
    letGo.current?.()
    letGo.current = undefined
  })
  const endLater = useDebouncedCallback(end, THINKING_TIME)
  useLayoutEffect(() => end, [end])
  return () => {
    letGo.current ??= takeInHand(newId(), () => true)
    endLater()
  }
}

/** Calls when the writer has paused. What an input method still puts together is no word yet. */
function usePause(onPause: () => void) {
  const isComposing = useRef(false)
  const waitForPause = useDebouncedCallback(
    useStableCallback(() => isComposing.current || onPause()),
    PAUSE,
  )
  return {
    hearKey: waitForPause,
    setComposing(isGoingOn: boolean) {
      isComposing.current = isGoingOn
      waitForPause()
    },
  }
}

/** Puts a text into the field word by word: the caret stays where it was among them. */
function replaceText(area: HTMLTextAreaElement, text: string): void {
  const hasCaret = area.selectionStart === area.selectionEnd
  for (const change of changesOfText(area.value, text)) {
    area.setRangeText(change.text, change.start, change.end, 'preserve')
  }
  // A word that was replaced under the caret would be selected.
  if (hasCaret) area.selectionStart = area.selectionEnd
}

const isDelete = ({ key }: KeyboardEvent) => key === 'Delete' || key === 'Backspace'
const isSubmit = ({ nativeEvent }: KeyboardEvent) => matchesShortcut(nativeEvent, SUBMIT_SHORTCUT)

/**
 * Lies exactly over a text box while it is written. Only its caret is seen: the page draws the letters.
 */
export function TextArea({
  text,
  dimensions,
  viewportIndex,
  onChange,
  onKeep,
  onDone,
  onDelete = onDone,
}: TextAreaProps) {
  const layout = textLayoutOf(inFieldFrame(text))
  const area = useRef<HTMLTextAreaElement>(null)
  const spellCheck = useStoreSelector(selectUiValue('spellCheckTextbox'))
  const wasEmpty = useRef(false)
  const stampWords = useStampWordList(area, text.pageId)
  useTextInView(layout, dimensions, viewportIndex)
  useFocusBesideTap()
  const { hearKey, setComposing } = usePause(onKeep)
  useLeaving((isClosing) => (isClosing ? onDone() : onKeep()))
  const holdView = useWorkInHand()

  // Before the browser draws, and within the tap that began it: else a phone shows no keyboard.
  useLayoutEffect(() => {
    const { current } = area
    current?.focus({ preventScroll: true })
    current?.setSelectionRange(current.value.length, current.value.length)
  }, [])
  // Nothing on the page may begin with a press that places the caret.
  useEventListener(area, 'pointerdown', (event) => event.stopPropagation())

  // Somebody else has changed what is written here.
  const content = text.content ?? ''
  useLayoutEffect(() => {
    const { current } = area
    if (current && current.value !== content) replaceText(current, content)
  }, [content])

  const hasTyped = useRef(false)
  const change = useStableCallback((typed: string) => {
    hasTyped.current = true
    onChange(typed)
    hearKey()
  })
  // The font of the first letters of a script comes later, and they may need more lines than were counted.
  useEffect(() => onTextMeasurementChange(() => hasTyped.current && change(content)), [change, content])

  const onKeyDown = (event: KeyboardEvent) => {
    // These keys choose among the words that an input method offers.
    if (event.nativeEvent.isComposing) return
    if (stampWords.takeKey(event)) return event.preventDefault()
    if (event.key !== 'Escape' && !isSubmit(event)) return
    event.preventDefault()
    onDone()
  }
  const onKeyUp = (event: KeyboardEvent) => {
    event.stopPropagation()
    const isEmpty = isDelete(event) && content === ''
    if (isEmpty && wasEmpty.current) onDelete()
    wasEmpty.current = isEmpty
  }
  return (
    <Graphics.ForeignObject {...areaPlace(layout)} className="group/field">
      {/* Drags that select words meet this where they leave the field: Chromium and WebKit look for the letters from what
          lies under the pointer, and pass over all turns between the two. */}
      <div className="absolute -inset-[9999px] hidden group-active/field:block" />
      <textarea
        ref={area}
        data-text-annotation-input
        aria-label="Text"
        // Each paragraph runs as its first letter does, here and on the page.
        dir="auto"
        defaultValue={content}
        spellCheck={spellCheck}
        className="absolute inset-0 m-0 box-border size-full resize-none overflow-hidden border-0 bg-transparent text-transparent outline-none"
        style={fieldStyle(text)}
        onChange={({ target }) => {
          change(target.value)
          holdView()
        }}
        onCompositionStart={() => setComposing(true)}
        onCompositionEnd={() => setComposing(false)}
        onScroll={({ currentTarget }) => currentTarget.scrollTo(0, 0)}
        // Whoever looks something up in another window goes on where the caret is.
        onBlur={({ currentTarget }) => document.activeElement !== currentTarget && onDone()}
        onKeyDown={onKeyDown}
        onKeyUp={onKeyUp}
        {...stampWords.areaProps}
      />
      {stampWords.list}
    </Graphics.ForeignObject>
  )
}
