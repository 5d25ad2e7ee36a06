import { translationMatrix } from '@/core/geometry/matrices'
import { pathCommands } from '@/core/geometry/path-commands'
import { type AnnotationRecord, normalizeAnnotation } from './records'

export interface StampPreset {
  readonly id: string
  readonly annotation: AnnotationRecord
}

const STAMP_COLOR = '#ff4f68'
const { M, L, Z } = pathCommands

/** A framed stamp of one or two lines. Leading spaces centre the words, and belong to the stamp's id. */
function makeTextStamp(lines: readonly string[]): StampPreset {
  const frame = normalizeAnnotation({
    type: 'rectangle',
    zOrder: 0,
    strokeWidth: 2,
    stroke: STAMP_COLOR,
    fill: STAMP_COLOR,
    bounds: { left: 0, top: 0, right: 120, bottom: 60 },
    geometry: [M(0, 0), L(0, 60), L(120, 60), L(120, 0), Z()],
  })
  const shifts = lines.length === 1 ? [0] : [10, -8]
  const texts = lines.map((content, index) =>
    normalizeAnnotation({
      type: 'text',
      zOrder: 0,
      strokeWidth: 11,
      stroke: STAMP_COLOR,
      bounds: { left: 0, top: 0, right: 120, bottom: 20 },
      content,
      matrix: translationMatrix(0, 16 + (shifts[index] ?? 0)),
    }),
  )
  return {
    id: `stamp-preset-text-${lines.join(' ')}`,
    annotation: normalizeAnnotation({ type: 'stamp', zOrder: 0, childAnnotations: [frame, ...texts] }),
  }
}

const indented = (spaces: number, text: string) => ' '.repeat(spaces) + text

/** By id, in the order in which they are offered. */
export const STAMP_PRESETS: Readonly<Record<string, StampPreset>> = Object.fromEntries(
  [
    [indented(9, 'DRAFT ISSUE')],
    [indented(10, 'FOR REVIEW')],
    [indented(8, 'CHECK PRINT')],
    [indented(8, 'PRELIMINARY'), indented(16, 'ISSUE')],
    [indented(11, 'APPROVED')],
    [indented(3, 'FOR INFORMATION'), indented(18, 'ONLY')],
    [indented(15, 'REVISE'), indented(7, 'AND RESUBMIT')],
    [indented(14, 'REVISED')],
    [indented(12, 'REJECTED')],
    [indented(13, 'NOT FOR'), indented(6, 'CONSTRUCTION')],
    [indented(18, 'FOR'), indented(6, 'CONSTRUCTION')],
    [indented(13, 'AS-BUILT')],
  ].map((lines) => {
    const preset = makeTextStamp(lines)
    return [preset.id, preset]
  }),
)
