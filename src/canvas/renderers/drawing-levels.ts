import { compareAnnotations } from '@/annotations/drawing-order'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import type { BlendMode } from '@/annotations/vocabulary'
import { type EdgeRect, rectsOverlap } from '@/core/geometry/rectangles'
import type { AnnotationMap } from '@/documents/annotations/collection'

/** Markups that can be drawn together, the lowest first */
export interface DrawingLevel {
  /** With which all of them blend with what lies below */
  readonly blendMode: BlendMode | undefined
  readonly ids: readonly string[]
}

interface Placed {
  readonly box: EdgeRect | null
  readonly isBlended: boolean
  readonly level: number
}

/** A markup that can't be drawn lies nowhere. */
function boxOf(annotation: AnnotationRecord): EdgeRect | null {
  try {
    return getAnnotationGeometry(annotation).boundingBox()
  } catch {
    return null
  }
}

/**
 * The markups of a page in as few levels as possible: highlights on every second one, for there is one blend mode.
 *
 * Browsers put all that blends together with the page anew at every frame, each group by itself. Hundreds of highlights
 * between other markups would make drawing stumble. So a highlight shares the level of others unless something that
 * touches it lies between them.
 */
export function drawingLevels(annotations: AnnotationMap): readonly DrawingLevel[] {
  const sorted = Object.entries(annotations).sort(compareAnnotations(([, annotation]) => annotation))
  const firstBlended = sorted.findIndex(([, { blendMode }]) => blendMode)
  if (firstBlended < 0) return [{ blendMode: undefined, ids: sorted.map(([id]) => id) }]

  const levels: { blendMode: BlendMode | undefined; ids: string[] }[] = []
  /** Those that may raise what lies over them */
  const raising: Placed[] = []
  for (const [index, [id, annotation]] of sorted.entries()) {
    const isBlended = annotation.blendMode !== undefined
    const box = index < firstBlended ? null : boxOf(annotation)
    let level = isBlended ? 1 : 0
    for (const below of raising) {
      const needed = below.isBlended === isBlended ? below.level : below.level + 1
      if (needed > level && box && below.box && rectsOverlap(box, below.box)) level = needed
    }
    if (level > 0) raising.push({ box, isBlended, level })
    while (levels.length <= level) {
      levels.push({ blendMode: levels.length % 2 === 1 ? 'multiply' : undefined, ids: [] })
    }
    levels[level]?.ids.push(id)
  }
  return levels
}
