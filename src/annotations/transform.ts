import { UnexpectedError } from '@/core/errors'
import { IDENTITY_MATRIX, type Matrix2D, matrixScaleX, matrixScaleY, multiplyMatrices } from '@/core/geometry/matrices'
import { isShortcutHeld } from '@/core/keyboard/held-keys'
import { keyboardShortcuts } from '@/core/keyboard/shortcuts'
import { clamp } from '@/core/values/numbers'
import { strokeWidthRange } from './appearance'
import { isTextType } from './kinds'
import type { PageDimensions } from './page-dimensions'
import { type AnnotationRecord, flattenReferenceAnnotation, isReferenceAnnotation } from './records'
import { autosizeTextAnnotation } from './text-box-fitting'

export interface TransformOptions {
  /** Scales the lines, too. */
  readonly withProperties?: boolean
  /** Takes a markup out of the file even if it is only moved. */
  readonly forceConvertReferences?: boolean
  /** Fits text boxes to their text again. */
  readonly autoResize?: boolean
  /** Of the page; text boxes grow no further than its edge. */
  readonly dimensions?: Pick<PageDimensions, 'box' | 'inverseMatrix'> | undefined
}

function isTranslation([a, b, c, d, e, f]: Matrix2D): boolean {
  return a === 1 && b === 0 && c === 0 && d === 1 && (e !== 0 || f !== 0)
}

function scaleStroke<Annotation extends AnnotationRecord>(annotation: Annotation, matrix: Matrix2D): Annotation {
  const { strokeWidth } = annotation
  if (!strokeWidth) return annotation
  const [min, max] = strokeWidthRange(annotation)
  const scale = Math.min(matrixScaleX(matrix), matrixScaleY(matrix))
  // A thin line outside the range stays as thin when it is only moved.
  if (scale === 1) return annotation
  return { ...annotation, strokeWidth: clamp(strokeWidth * scale, min, max) }
}

function place(annotation: AnnotationRecord, matrix: Matrix2D, options: TransformOptions): AnnotationRecord {
  const sized = options.withProperties ? scaleStroke(annotation, matrix) : annotation
  const placed = { ...sized, matrix: multiplyMatrices(annotation.matrix ?? IDENTITY_MATRIX, matrix) }
  if (!options.autoResize || !options.dimensions) return placed
  // Whoever made a callout's box larger than its text wants it so.
  const growOnly = annotation.type === 'callout'
  return autosizeTextAnnotation(placed, options.dimensions, { heightOnly: true, growOnly })
}

function transform(annotation: AnnotationRecord, matrix: Matrix2D, options: TransformOptions): AnnotationRecord {
  if (isReferenceAnnotation(annotation)) {
    // The file's own markups can be moved there, and nothing else.
    if (isTranslation(matrix) && !options.forceConvertReferences) return place(annotation, matrix, options)
    return annotation.annotation ? transform(flattenReferenceAnnotation(annotation), matrix, options) : annotation
  }
  if (annotation.childAnnotations?.length) {
    const withLines = { ...options, withProperties: true }
    return {
      ...annotation,
      childAnnotations: annotation.childAnnotations.map((child) => transform(child, matrix, withLines)),
    }
  }
  return place(annotation, matrix, options)
}

/** Moves, scales or turns a markup on its page. */
export function transformAnnotation(
  annotation: AnnotationRecord,
  matrix: Matrix2D,
  options: TransformOptions = {},
): AnnotationRecord {
  try {
    return transform(annotation, matrix, options)
  } catch (failure) {
    new UnexpectedError('Error transforming annotation')
      .withCause(failure)
      .withData({ annotation, matrix, options })
      .captureInSentry()
    throw failure
  }
}

/** These grippers and commands change how wide a text box is, and not how large its letters are. */
const KEEPS_FONT_SIZE = new Set(['translate', 'scaleLC', 'scaleRC'])

/** Whether a gesture scales the lines of a markup, too: letters and handwriting would look wrong otherwise. */
export const transformsWithProperties = (
  { groupId, type, subtype }: Pick<AnnotationRecord, 'groupId' | 'type' | 'subtype'>,
  transformName: string,
): boolean =>
  Boolean(groupId) ||
  (isTextType(type) && !KEEPS_FONT_SIZE.has(transformName)) ||
  subtype === 'signature' ||
  isShortcutHeld(keyboardShortcuts.transformWithProperties)
