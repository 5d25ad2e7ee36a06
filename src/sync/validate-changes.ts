import type { AnnotationRecord } from '@/annotations/records'
import { BadInputError, UnexpectedError } from '@/core/errors'
import type { Path, PathCommand } from '@/core/geometry/path-commands'
import { isFinitePoint } from '@/core/geometry/points'
import type { AnnotationChange } from '@/documents/annotations/history'

function isFiniteCommand(command: PathCommand): boolean {
  if (command.type === 'Z') return true
  if (!isFinitePoint(command)) return false
  return command.type !== 'C' || [command.x1, command.y1, command.x2, command.y2].every(Number.isFinite)
}

function validateCaptionStyle({ captionAngle, captionOffset, segmentCaptionOffsets }: AnnotationRecord): void {
  const refuse = (name: string, data: object) => {
    throw new BadInputError('BAD_INPUT_CAPTION_STYLE', `.${name} is NaN`).withData(data)
  }
  if (captionAngle !== undefined && captionAngle !== null && !Number.isFinite(captionAngle)) {
    refuse('captionAngle', { captionAngle })
  }
  if (captionOffset && !isFinitePoint(captionOffset)) refuse('captionOffset', { captionOffset })
  if (segmentCaptionOffsets && !Object.values(segmentCaptionOffsets).every(isFinitePoint)) {
    refuse('segmentCaptionOffsets', { segmentCaptionOffsets })
  }
}

/** Most edits leave the path as it is: strokes have thousands of points. */
const validPaths = new WeakSet<Path>()

function validatePath(geometry: Path): void {
  if (validPaths.has(geometry)) return
  const pathCmd = geometry.find((command) => !isFiniteCommand(command))
  if (pathCmd) {
    throw new BadInputError('BAD_INPUT_ANNOTATION_GEOMETRY', '.geometry contains NaN.').withData({ pathCmd })
  }
  validPaths.add(geometry)
}

function validateShape({ geometry, matrix }: AnnotationRecord): void {
  if (geometry) validatePath(geometry)
  // A markup without a place can neither be seen nor selected, so nobody could mend it.
  if (matrix && !matrix.every(Number.isFinite)) {
    throw new BadInputError('BAD_INPUT_ANNOTATION_GEOMETRY', '.matrix contains NaN.').withData({ matrix })
  }
}

/** Undoing brings back records that were looked at before. */
const validRecords = new WeakSet<AnnotationRecord>()

function validateAnnotation(annotation: AnnotationRecord): void {
  if (validRecords.has(annotation)) return
  try {
    if (!annotation.id) throw new BadInputError('BAD_INPUT_ANNOTATION_ID', 'Missing ID')
    validateShape(annotation)
    validateCaptionStyle(annotation)
    annotation.childAnnotations?.forEach(validateShape)
  } catch (failure) {
    if (!BadInputError.is(failure)) throw new UnexpectedError('Impossible').withCause(failure)
    throw new BadInputError('BAD_INPUT_ANNOTATION', 'Invalid annotation').withData({ annotation }).withCause(failure)
  }
  validRecords.add(annotation)
}

export function validateChanges(changes: readonly AnnotationChange[]): void {
  try {
    for (const { after } of changes) if (after) validateAnnotation(after.annotation)
  } catch (failure) {
    throw new UnexpectedError('Changes were about to create an invalid annotation').withCause(failure)
  }
}
