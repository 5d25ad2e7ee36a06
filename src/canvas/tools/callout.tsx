import { fontSizeOf, getCalloutLineWidth } from '@/annotations/appearance'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { TEXT_FONT_BEHAVIOR } from '@/annotations/text-layout'
import { normalizeRadians, type QuarterTurns, vectorAngle } from '@/core/geometry/angles'
import { type Path, pointsToPath, roundPath } from '@/core/geometry/path-commands'
import { addPoints, type PagePoint, type Point, subtractPoints } from '@/core/geometry/points'
import {
  type EdgeRect,
  pageBoxToRect,
  rectContainsRect,
  rectDiagonal,
  rectFromCentre,
} from '@/core/geometry/rectangles'
import { useClickSelect } from '../interaction/gestures/use-page-interaction'
import { useDragAndDrop } from '../viewport/pointer-surface/playground'
import { type DragMapper, dragToCreate, MIN_DRAG, useCreation } from './creation'
import { snapDragPath } from './lines'
import { TextCreation, useNewText } from './text-creation'
import { type PageToolProps, usePageTool } from './tool-base'

type Letters = Pick<AnnotationRecord, 'strokeWidth' | 'tertiarySize'>

/** Of letters of 16 points */
const BOX_WIDTH = 80
const DISTANCE = 20

/** One line of text, as it lies on a page that may be shown turned */
function boxSize(letters: Letters, turns: QuarterTurns): Point {
  const fontSize = fontSizeOf(letters)
  const { getLineHeight, getPadding } = TEXT_FONT_BEHAVIOR
  const width = (BOX_WIDTH * fontSize) / 16
  const border = getCalloutLineWidth(fontSize, letters.tertiarySize)
  const height = getLineHeight(fontSize) + 2 * getPadding(fontSize) + border
  return turns % 2 === 0 ? { x: width, y: height } : { x: height, y: width }
}

const ABOVE = { x: 0, y: -1 }
const BELOW = { x: 0, y: 1 }
const LEFT = { x: -1, y: 0 }
const RIGHT = { x: 1, y: 0 }
/** On which side of the leader's end the box lies, by eighths of a turn from there to its start: never on the leader */
const SIDES: readonly Point[] = [ABOVE, LEFT, RIGHT, ABOVE, BELOW, RIGHT, LEFT, BELOW]

/** A leader from what is meant to the knee, and the corners of a box beside the knee */
function calloutPath(start: PagePoint, knee: PagePoint, letters: Letters, { turns, crop }: PageDimensions): Path {
  const size = boxSize(letters, turns)
  const eighth = Math.floor(normalizeRadians(vectorAngle(subtractPoints(start, knee))) / (Math.PI / 4))
  const side = SIDES[eighth % SIDES.length] ?? ABOVE
  const offset = { x: side.x * (DISTANCE + size.x), y: side.y * (DISTANCE + size.y) }
  const box = rectFromCentre(addPoints(knee, offset), size.x, size.y)
  const opposite = rectFromCentre(subtractPoints(knee, offset), size.x, size.y)
  // What is written beside the page can't be seen.
  const isSeen = (rect: EdgeRect<'page'>) => rectContainsRect(pageBoxToRect(crop), rect)
  return roundPath(pointsToPath([start, knee, ...rectDiagonal(!isSeen(box) && isSeen(opposite) ? opposite : box)]))
}

const drawCallout: DragMapper = (start, used) => {
  const { tool, page } = used
  const draw = (from: PagePoint, to: PagePoint) => calloutPath(from, to, tool, page.dimensions)
  return snapDragPath(draw, { angle: true })(start, used)
}

/** A drag leads from what is meant to a box, in which the text is written then. */
export function CalloutTool(page: PageToolProps) {
  const used = usePageTool(page)
  const creation = useCreation(used)
  const writing = useNewText(used, creation)
  useClickSelect(used.interaction)
  useDragAndDrop(
    used.surface,
    (start) => {
      if (writing.hasJustEnded()) return undefined
      let callout: AnnotationRecord | undefined
      const toMarkup = (path: Path) => {
        callout = creation.createAnnotation(path)
        return callout
      }
      return {
        ...dragToCreate(creation, drawCallout(start, used), toMarkup),
        commit: () => callout && writing.begin(callout),
      }
    },
    { minDelta: MIN_DRAG },
  )
  return <TextCreation tool={used} creation={creation} writing={writing} />
}
