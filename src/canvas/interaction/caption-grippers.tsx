import { memo, useState } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { firstTwoPoints } from '@/annotations/geometry/lines'
import type { CaptionHelpers } from '@/annotations/measurement/caption-placement'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { type AnnotationRecord, isMeasurementAnnotation, withoutReference } from '@/annotations/records'
import { degreesToRadians, normalizeDegrees, radiansToDegrees } from '@/core/geometry/angles'
import { transformPoint } from '@/core/geometry/matrices'
import {
  addPoints,
  normalizeVector,
  type Point,
  pointDistance,
  scalePoint,
  subtractPoints,
} from '@/core/geometry/points'
import { type Quad, quadToPoints, transformQuad } from '@/core/geometry/quads'
import { useKeyHeld } from '@/core/keyboard/held-keys'
import { roundTo } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { SELECTION_COLOR } from '../graphics/colors'
import { captionsOf, dragCaptionAngle, dragCaptionOffset, dragLeaderLength, dragSegmentOffset } from './caption-drags'
import type { PageInteraction } from './gestures/page-interaction'
import type { DisplayPoint } from './grippers/frame-layout'
import { Gripper } from './grippers/gripper'
import { AngleInput } from './grippers/rotation-input'
import { toPolygonPoints } from './grippers/selection-outline'
import type { PageMarkups } from './page-markups'
import { isTransformableAnnotation } from './selection-geometry'

interface GripperPlaceProps {
  readonly annotation: AnnotationRecord
  readonly interaction: PageInteraction
  readonly dimensions: PageDimensions
  readonly scale: number
  readonly isInactive: boolean
}

// ---- captions that are dragged themselves ----

interface CaptionOffsetGripperProps extends Omit<GripperPlaceProps, 'scale'> {
  readonly caption: CaptionHelpers | undefined
  /** Of the caption beside one piece of a polyline */
  readonly segmentIndex?: number
}

/** Lies over a caption, which is drawn with its markup. */
function CaptionOffsetGripper({ caption, segmentIndex, ...props }: CaptionOffsetGripperProps) {
  const { annotation, interaction, dimensions, isInactive } = props
  // A hidden caption has its place all the same.
  if (!caption?.backgroundDimensions.y) return null
  const quad: Quad<'display'> = transformQuad(caption.backgroundQuad, dimensions.matrix)
  return (
    <polygon
      data-gripper
      aria-label="Caption Gripper"
      points={toPolygonPoints(quadToPoints(quad))}
      fill="transparent"
      style={{ cursor: isInactive ? 'grabbing' : 'grab', pointerEvents: isInactive ? 'none' : 'all' }}
      onPointerDown={(event) => {
        event.stopPropagation()
        if (event.button !== 0) return
        event.currentTarget.setPointerCapture(event.pointerId)
        const move = segmentIndex === undefined ? dragCaptionOffset : dragSegmentOffset
        interaction.pressCaption(move, annotation, event.nativeEvent, { segmentIndex, selects: true })
      }}
    />
  )
}

/** There may be hundreds, and they stay as they are while the view zooms. */
const CaptionOffsetGrippers = memo(function CaptionOffsetGrippers(props: Omit<GripperPlaceProps, 'scale'>) {
  const { main, segments = [] } = captionsOf(props.annotation)
  return (
    <>
      <CaptionOffsetGripper {...props} caption={main} />
      {segments.map((caption, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: pieces are known by their place.
        <CaptionOffsetGripper key={index} {...props} caption={caption} segmentIndex={index} />
      ))}
    </>
  )
})

// ---- the distance of a length's line from what it measures ----

const LEADER_GRIPPER = { width: 20, height: 8 }
/** In widths of the gripper: a shorter piece of the line has no room for it. */
const LEAST_PIECE = 1.5

/** Parts of a piece: the handle by which the caption is turned may lie on its middle. */
const PLACES_ON_PIECE = [0.5, 0.25, 0.75]

/** On the line beside the caption, the left part first; where there is no room, beyond the line's left end */
function leaderGripperPlace(annotation: AnnotationRecord, { matrix }: PageDimensions, scale: number) {
  const { line, captionLinePieces } = getAnnotationGeometry({ ...annotation, type: 'length' }).drawable()
  const toDisplay = (point: Point): DisplayPoint => transformPoint(point, matrix)
  const turning = captionsOf(annotation).main?.stem(scale)
  const isFree = (point: DisplayPoint) =>
    !turning || pointDistance(point, toDisplay(turning.end)) * scale > LEADER_GRIPPER.width
  const [start, end] = firstTwoPoints(line).map(toDisplay)
  if (!start || !end) return null
  const along = normalizeVector(subtractPoints(end, start))
  const isForward = along.x > 0
  const room = (LEAST_PIECE * LEADER_GRIPPER.width) / scale
  const pieces = isForward ? captionLinePieces : captionLinePieces.toReversed()
  for (const piece of [pieces[0], pieces.at(-1)]) {
    const [from, to] = piece?.map(toDisplay) ?? []
    if (!from || !to || pointDistance(from, to) <= room) continue
    const length = subtractPoints(to, from)
    const point = PLACES_ON_PIECE.map((part) => addPoints(from, scalePoint(length, part))).find(isFree)
    if (point) return { point, along }
  }
  const beyond = scalePoint(along, isForward ? -room : room)
  return { point: addPoints(isForward ? start : end, beyond), along }
}

function LengthOffsetGripper({ annotation, interaction, dimensions, scale, isInactive }: GripperPlaceProps) {
  const place = leaderGripperPlace(annotation, dimensions, scale)
  return (
    place && (
      <Gripper
        {...place}
        {...LEADER_GRIPPER}
        label="Leader Length Gripper"
        scale={scale}
        stroke={SELECTION_COLOR}
        cursor="move"
        isInactive={isInactive}
        isFading
        onPress={(event) => interaction.pressCaption(dragLeaderLength, annotation, event)}
      />
    )
  )
}

// ---- turning the main caption ----

const ROTATION_GRIPPER_SIZE = 9

interface CaptionRotationGripperProps extends GripperPlaceProps {
  readonly isTypingAngle: boolean
  readonly setIsTypingAngle: (isTyping: boolean) => void
}

/** At the end of a stem: turns the caption when it is dragged, and takes a typed angle after a click. */
function CaptionRotationGripper({ isTypingAngle, setIsTypingAngle, ...props }: CaptionRotationGripperProps) {
  const { annotation, interaction, dimensions, scale, isInactive } = props
  const stem = captionsOf(annotation).main?.stem(scale)
  if (!stem) return null
  const [start, end] = [stem.start, stem.end].map((point): DisplayPoint => transformPoint(point, dimensions.matrix))
  if (!start || !end) return null
  const angle = normalizeDegrees(roundTo(radiansToDegrees(annotation.captionAngle ?? 0)))
  const finish = (turnTo?: number | null) => {
    if (turnTo !== undefined) interaction.transform.turnCaption(annotation, turnTo)
    setIsTypingAngle(false)
  }
  return (
    <>
      <line
        x1={start.x}
        y1={start.y}
        x2={end.x}
        y2={end.y}
        stroke={SELECTION_COLOR}
        strokeOpacity={isInactive ? 0 : 0.75}
        strokeWidth={1.5 / scale}
        pointerEvents="none"
      />
      <Gripper
        label="Caption Rotation Gripper"
        point={end}
        scale={scale}
        width={ROTATION_GRIPPER_SIZE}
        stroke={SELECTION_COLOR}
        isInactive={isInactive || isTypingAngle}
        isFading
        onPress={(event) => interaction.pressCaption(dragCaptionAngle, annotation, event)}
        onRelease={() => {
          if (!interaction.surface.dragAndDropBeyondThreshold) setIsTypingAngle(true)
        }}
      />
      {isTypingAngle && (
        <AngleInput
          name="captionAngle"
          label="Caption angle"
          angle={angle}
          dimensions={dimensions}
          point={end}
          scale={scale}
          onKeep={(text) => {
            const typed = Number.parseFloat(text)
            const isNew = Number.isFinite(typed) && normalizeDegrees(roundTo(typed)) !== angle
            finish(isNew ? degreesToRadians(typed) : undefined)
          }}
          button={{ label: 'Reset caption angle', icon: ICON_DEFINITIONS.delete, onClick: () => finish(null) }}
        />
      )}
    </>
  )
}

// ---- all of them ----

interface CaptionGrippersProps extends Omit<GripperPlaceProps, 'annotation'> {
  readonly markups: PageMarkups
}

/** The captions of selected measurements can be dragged, and with Shift those of all others, too. */
export const CaptionGrippers = memo(function CaptionGrippers({ markups, scale, ...props }: CaptionGrippersProps) {
  const { interaction, isInactive } = props
  const [isShiftHeld] = useKeyHeld('Shift')
  const [isTypingAngle, setIsTypingAngle] = useState(false)
  const { changedSelectedAnnotations: selected, visibleAnnotations, isEditable } = markups
  const isDraggable = (annotation: AnnotationRecord) =>
    isMeasurementAnnotation(annotation) && isEditable(annotation) && isTransformableAnnotation(annotation)
  const measurements = (isShiftHeld ? visibleAnnotations() : selected).filter(isDraggable).map(withoutReference)
  const [only, ...others] = selected
  const isSingle = only && others.length === 0 && isDraggable(only) && interaction.canTransform('translate')
  const single = isSingle && withoutReference(only)
  return (
    <>
      {single && single.type === 'length' && <LengthOffsetGripper {...props} scale={scale} annotation={single} />}
      {single && (
        <CaptionRotationGripper {...props} annotation={single} {...{ scale, isTypingAngle, setIsTypingAngle }} />
      )}
      {measurements.map((annotation) => (
        <CaptionOffsetGrippers
          key={annotation.id}
          {...props}
          annotation={annotation}
          isInactive={isInactive || isTypingAngle}
        />
      ))}
    </>
  )
})
