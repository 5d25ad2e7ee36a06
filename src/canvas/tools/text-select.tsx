import { useEffect, useMemo, useRef, useState } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { createFrameScheduler } from '@/core/async/frame-scheduler'
import { eventClientPoint } from '@/core/geometry/event-points'
import { type Path, pathToString, quadToPath } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { inflateQuadBy, type Quad } from '@/core/geometry/quads'
import { useWindowEvent } from '@/core/hooks/effects'
import { getState } from '@/core/store/access'
import { isMultiBookDocumentKey } from '@/core/values/document-keys'
import { hasAnySelection } from '@/documents/annotations/selection'
import { getTextSelect, setFocusedDocumentPageKey, setTextSelect } from '@/documents/store/viewer-state'
import type { PageTextResult } from '@/pdf-worker/contract'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { readPageText, selectPageText, type TextReading } from '../interaction/page-text'
import {
  lineAtPoint,
  type TextQuad,
  textLinesToMarkup,
  textSelectionQuads,
  wordAtPoint,
} from '../interaction/text-geometry'
import { onPageText } from '../pages/rasters/page-text'
import type { PlaygroundGestureEvent } from '../viewport/pointer-surface/gesture-events'
import { useDragAndDrop, useQuickClick } from '../viewport/pointer-surface/playground'
import { axisDistance, JITTER } from '../viewport/pointer-surface/pointer-surface'
import { Creation, useCreation } from './creation'
import { type PageToolProps, usePageTool } from './tool-base'

const MULTI_CLICK_MS = 300
const MULTI_CLICK_PIXELS = 4
/** The hand rests on text for so long before it selects: passing over it must not keep it from panning. */
const REST_MS = 200
/** Less than from one line to the next */
const RETRY_PIXELS = 6

function usePageText(pageId: string): PageTextResult | undefined {
  const [text, setText] = useState<PageTextResult>()
  useEffect(() => onPageText(pageId, setText), [pageId])
  return text
}

/** What was done to a text before it was read waits for it, until the user takes it back or goes elsewhere. */
class WaitingWork {
  /** With where the pointer was pressed for it */
  readonly #works = new Map<object, Point>()

  /** Returns what forgets the work. */
  after(reading: TextReading, { event }: PlaygroundGestureEvent, work: (text: PageTextResult) => void): () => void {
    const at = eventClientPoint(event)
    // Whoever sees nothing come of a drag tries again.
    for (const [tried, place] of this.#works) if (axisDistance(at, place) <= RETRY_PIXELS) this.#works.delete(tried)
    this.#works.set(work, at)
    void reading.then((text) => this.#works.delete(work) && text && work(text))
    return () => this.#works.delete(work)
  }

  /** Returns whether there was any. */
  readonly forget = (): boolean => {
    const isAny = this.#works.size > 0
    this.#works.clear()
    return isAny
  }
}

function useWaitingWork(pageId: string): WaitingWork {
  const [waiting] = useState(() => new WaitingWork())
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was meant for one page isn't for the next.
  useEffect(() => () => void waiting.forget(), [waiting, pageId])
  return waiting
}

interface Click {
  readonly time: number
  readonly at: Point
  readonly count: number
}

/** How many clicks in a row this is. With Shift, it isn't remembered. */
function useClickCount(): (event: PointerEvent | MouseEvent) => number {
  const last = useRef<Click>(undefined)
  return (event) => {
    const [time, at] = [event.timeStamp, eventClientPoint(event)]
    const { current } = last
    const isNext =
      current && time - current.time <= MULTI_CLICK_MS && axisDistance(at, current.at) <= MULTI_CLICK_PIXELS
    const count = isNext ? current.count + 1 : 1
    if (!event.shiftKey) last.current = { time, at, count }
    return count
  }
}

interface TextLinesProps {
  readonly text: PageTextResult
  readonly isOn: boolean
  readonly onEnter: () => void
  readonly onLeave: () => void
}

/** In points: who selects a line often begins a little before its first letter. */
const REACH = 6

const linesToPath = (lines: readonly Quad[]) => pathToString(lines.flatMap((line): Path => quadToPath(line)))

/** All lines of the page as one shape that nobody sees, to tell when the pointer is on text or right beside it */
function TextLines({ text, isOn, onEnter, onLeave }: TextLinesProps) {
  const path = useMemo(() => linesToPath(text.lines), [text])
  const wider = useMemo(() => linesToPath(text.lines.map((line) => inflateQuadBy(line, 0, REACH, 0, REACH))), [text])
  return (
    <g
      fill="transparent"
      style={{ cursor: isOn ? 'text' : undefined }}
      onPointerEnter={onEnter}
      onPointerLeave={onLeave}
    >
      <path d={wider} />
      <path data-document-text d={path} />
    </g>
  )
}

interface TextSelectProps extends PageToolProps {
  /** Drags pan the view, unless the pointer rests on text. */
  readonly isPanTool?: boolean
  /** What is selected becomes a markup of the tool in hand. */
  readonly isMarkupTool?: boolean
}

/** Selects the document's own words: by a drag, a word by a double click, a line by a triple click. */
export function TextSelect({ isPanTool = false, isMarkupTool = false, ...page }: TextSelectProps) {
  const waiting = useWaitingWork(page.pageId.pageId)
  const used = usePageTool(page, { onEscape: waiting.forget })
  const creation = useCreation(used)
  const text = usePageText(page.pageId.pageId)
  // Other words are meant now, maybe on another page; marks stay.
  useWindowEvent('onPageToolStart', () => isMarkupTool || waiting.forget())
  const [isResting, setIsResting] = useState(false)
  const isSelecting = !isPanTool || isResting
  const isOnText = useRef(false)
  const restTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(restTimer.current), [])

  const enterText = () => {
    isOnText.current = true
    restTimer.current = setTimeout(() => setIsResting(true), REST_MS)
  }
  const leaveText = () => {
    isOnText.current = false
    clearTimeout(restTimer.current)
    if (used.surface.dragAndDropInProgress === false) setIsResting(false)
  }

  const markupOf = (quads: readonly TextQuad[]): AnnotationRecord => {
    const { geometry, content } = textLinesToMarkup(quads)
    return creation.createAnnotation(geometry, { content })
  }
  const begin = (start: PlaygroundGestureEvent) => {
    if (!isSelecting) return undefined
    let read = text
    const reading = text ? undefined : readPageText(page.pageId, page.document)
    if (!text && !reading) return undefined
    const frames = createFrameScheduler()
    let marked: AnnotationRecord | null = null
    let at: PlaygroundGestureEvent | undefined
    const select = () => {
      if (!at || !read) return undefined
      const quads = textSelectionQuads(read, start, at)
      if (!isMarkupTool) return selectPageText(page.pageId, quads)
      marked = quads && markupOf(quads)
      return creation.setCreation(marked)
    }
    const keep = () => {
      frames.cancel()
      select()
      if (isMarkupTool) void creation.onAnnotationCreate(marked, { noSelect: true })
    }
    const end = () => {
      if (!isOnText.current) setIsResting(false)
    }
    let isLetGo = false
    const forget =
      reading &&
      waiting.after(reading, start, (late) => {
        read = late
        if (isLetGo) keep()
        else frames.next(select)
      })
    return {
      move(latest: PlaygroundGestureEvent) {
        // The hand has slipped as it clicked on a mark: a letter on top of it would be marked.
        if (!at && axisDistance(eventClientPoint(latest.event), eventClientPoint(start.event)) <= JITTER) return
        at = latest
        frames.next(select)
      },
      commit() {
        isLetGo = true
        if (read) keep()
        end()
      },
      cancel() {
        frames.cancel()
        forget?.()
        if (isMarkupTool) void creation.onAnnotationCreate(null)
        else setTextSelect(null)
        end()
      },
    }
  }
  useDragAndDrop(used.surface, begin, { noBounds: true })

  const countClick = useClickCount()
  const hadSelection = useRef(false)
  const click = (at: PlaygroundGestureEvent) => {
    const count = countClick(at.event as PointerEvent)
    if (count === 1) {
      const isFree = !hadSelection.current && !hasAnySelection(getState())
      if (isFree && isMultiBookDocumentKey(page.pageId)) setFocusedDocumentPageKey(page.pageId)
      if (getTextSelect(getState())) setTextSelect(null)
      return
    }
    if (isMarkupTool || count > 3) return
    const select = (read: PageTextResult) => {
      const quads = count === 2 ? wordAtPoint(read, at) : lineAtPoint(read, at)
      if (quads) selectPageText(page.pageId, quads)
    }
    const reading = text ? undefined : readPageText(page.pageId, page.document)
    if (text) select(text)
    else if (reading) waiting.after(reading, at, select)
  }
  useQuickClick(
    used.surface,
    (at) => {
      hadSelection.current = hasAnySelection(getState())
      // The click may find a markup first.
      setTimeout(() => click(at))
    },
    { button: 'left', noSilence: true },
  )
  useClickSelect(used.interaction, { noSilence: true })

  const cursor = isSelecting ? 'text' : used.glyph === 'select' ? 'pointer' : 'grab'
  return (
    <Creation
      tool={used}
      noCustomCursor={used.glyph === 'select' ? 'pointer' : cursor}
      beforeChildren={text && <TextLines text={text} isOn={isSelecting} onEnter={enterText} onLeave={leaveText} />}
    />
  )
}
