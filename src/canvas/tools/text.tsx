import { useMemo, useRef, useState } from 'react'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { eventClientPoint } from '@/core/geometry/event-points'
import { composeMatrices, quarterTurnMatrix, transformPoint, translationMatrix } from '@/core/geometry/matrices'
import { ORIGIN, type PagePoint, type Point } from '@/core/geometry/points'
import { rectFromPoints } from '@/core/geometry/rectangles'
import { hasModifiers } from '@/core/keyboard/keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { getState, useStoreSelector } from '@/core/store/access'
import { clamp } from '@/core/values/numbers'
import { getPageSelection } from '@/documents/annotations/selection'
import { isLastDrawn, isPutAside } from '../interaction/aside'
import { hasText } from '../interaction/gestures/page-interaction'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { AnnotationRenderer } from '../renderers/annotation-renderer'
import { type PlaygroundGestureEvent, pageIndexAt } from '../viewport/pointer-surface/gesture-events'
import { useDragAndDrop, useQuickClick, useStream } from '../viewport/pointer-surface/playground'
import { axisDistance } from '../viewport/pointer-surface/pointer-surface'
import { type MarkupCreation, MIN_DRAG, useCreation } from './creation'
import { TextCreation, useNewText } from './text-creation'
import { type PageTool, type PageToolProps, usePageTool } from './tool-base'

/** Of the letters' size */
const CLICKED_WIDTH = 6.66
const LEAST_WIDTH = 0.75
/** Pixels that a hand slips as it clicks. More is meant: numbers get narrow boxes, so that they leave the next column free. */
const SLIP = 16
const LINE_HEIGHT = 1.12

/** How far a drag went along the lines, as they are read on a page that may be shown turned */
function dragWidth(from: Point, to: Point, { turns }: Pick<PageDimensions, 'turns'>): number {
  const [x, y] = [to.x - from.x, to.y - from.y]
  return [x, y, -x, -y][turns] ?? x
}

const lineHeight = (fontSize: number) => LINE_HEIGHT * fontSize + 1

/** Near the right or lower edge, the box that a click places moves back until it lies on the page. */
function placeWithRoom(at: PagePoint, { tool, page }: PageTool): PagePoint {
  const { matrix, inverseMatrix, width, height } = page.dimensions
  const fontSize = tool.strokeWidth ?? 0
  const seen = transformPoint(at, matrix)
  const x = clamp(seen.x, 0, Math.max(0, width - CLICKED_WIDTH * fontSize))
  const y = clamp(seen.y, 0, Math.max(0, height - lineHeight(fontSize)))
  return transformPoint({ x, y }, inverseMatrix)
}

/** The place of one line of text: its upper left corner, as it is read, lies at the point. */
function textBoxAt(
  at: Point,
  fontSize: number,
  { turns }: Pick<PageDimensions, 'turns'>,
  width = CLICKED_WIDTH * fontSize,
): Pick<AnnotationRecord, 'bounds' | 'matrix'> {
  const height = lineHeight(fontSize)
  const side = Math.abs(width) < LEAST_WIDTH * fontSize ? CLICKED_WIDTH * fontSize : width
  return {
    bounds: rectFromPoints(at, { x: at.x + side, y: at.y + height }),
    matrix: composeMatrices(translationMatrix(0, -height), quarterTurnMatrix(turns, at)),
  }
}

function createTextBox({ tool, page }: PageTool, creation: MarkupCreation, at: Point, width?: number) {
  const place = textBoxAt(at, tool.strokeWidth ?? 0, page.dimensions, width)
  return creation.createAnnotation(undefined, { ...place, content: 'Place text box' })
}

/** Follows the mouse: what a click would place */
function TextPreview({ tool: used, creation }: { readonly tool: PageTool; readonly creation: MarkupCreation }) {
  const { surface, page, tool } = used
  const group = useRef<SVGGElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it looks as the tool does.
  const box = useMemo(() => createTextBox(used, creation, ORIGIN), [tool, page.dimensions, creation])
  useStream(surface.move$, (event) => {
    const { current } = group
    if (!current) return
    const isHere = event.pointerType !== 'touch' && pageIndexAt(event.target) === page.pageIndex
    current.style.display = isHere && surface.dragAndDropInProgress === false ? '' : 'none'
    if (!isHere) return
    const { x, y } = placeWithRoom(surface.mapMouse(event), used)
    current.setAttribute('transform', `translate(${x} ${y})`)
  })
  return (
    <g ref={group} className="pointer-events-none" style={{ display: 'none' }}>
      <AnnotationRenderer annotation={box} />
    </g>
  )
}

function SelectByClick({ tool }: { readonly tool: PageTool }) {
  useClickSelect(tool.interaction, { withTextEdit: true })
  return null
}

/**
 * Places a text box by a click or a drag, and writes in it. With something selected, a click selects instead. But the last
 * text gives way: the next line of a form is close below it.
 */
export function TextTool(page: PageToolProps) {
  const isSelectMode = useStoreSelector((state) => Boolean(getPageSelection(state, page.pageId)?.length))
  const used = usePageTool(page, { isSelectMode })
  const creation = useCreation(used)
  const writing = useNewText(used, creation)
  const [isDragging, setIsDragging] = useState(false)
  useStream(used.surface.isDragging$, setIsDragging)
  const canPlace = (clicked?: PlaygroundGestureEvent) => {
    if (writing.hasJustEnded()) return false
    if (!isSelectMode) return true
    const { interaction } = used
    const [selected] = interaction.state.markups.selection
    // With the bar in sight, a tap takes that away, and a swipe does nothing. The next text would open a phone's keyboard.
    const press = used.surface.currentMouse?.event
    const isTap = press instanceof PointerEvent && press.pointerType !== 'mouse'
    const isNext = interaction.givesWay && (!isTap || isPutAside(selected)(getState()))
    if (!isNext || !clicked) return isNext
    // Rooms, boxes and pictures are written on, unless Shift adds them to the selection. An older text is opened.
    const isAdding = hasModifiers(clicked, keyboardShortcuts.toggleFromSelectionModifiers)
    const annotations = interaction.state.markups.selectableAnnotations().filter((each) => isAdding || hasText(each))
    // A single point also touches a text close beside it, as fingers need. There, a mouse begins the next line.
    return interaction.find(isTap ? [clicked] : [clicked, clicked], { annotations }).every(isLastDrawn)
  }

  useDragAndDrop(
    used.surface,
    (start) => {
      if (!canPlace()) return undefined
      const boxTo = (at: PlaygroundGestureEvent) => {
        const hasSlipped = axisDistance(eventClientPoint(at.event), eventClientPoint(start.event)) < SLIP
        return createTextBox(used, creation, start, hasSlipped ? undefined : dragWidth(start, at, page.dimensions))
      }
      return {
        move: (at: PlaygroundGestureEvent) => creation.setCreation(boxTo(at)),
        commit: (at) => (at ? writing.begin(boxTo(at)) : creation.setCreationNow(null)),
        cancel: () => creation.setCreationNow(null),
      }
    },
    { minDelta: MIN_DRAG },
  )
  // After the drag, which hears first that it was none
  useQuickClick(
    used.surface,
    (at) => {
      if (canPlace(at)) writing.begin(createTextBox(used, creation, placeWithRoom(at, used)))
    },
    { button: 'left', minDelta: MIN_DRAG },
  )
  const isIdle = !isSelectMode && !writing.isWriting && !isDragging
  return (
    <TextCreation tool={used} creation={creation} writing={writing} noIcon withOutline={isDragging ? 1 : undefined}>
      {isIdle && <TextPreview tool={used} creation={creation} />}
      {isSelectMode && <SelectByClick tool={used} />}
    </TextCreation>
  )
}
