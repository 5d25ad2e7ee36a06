import type { AnnotationRecord } from '@/annotations/records'
import type { AnnotationType } from '@/annotations/vocabulary'
import type { QuarterTurns } from '@/core/geometry/angles'
import type { Point } from '@/core/geometry/points'
import type { OutlineKind } from './annotation-outline'

/** What every renderer understands; each uses what applies to it. */
export interface RendererProps<Type extends AnnotationType = AnnotationType> {
  readonly annotation: AnnotationRecord & { readonly type: Type }
  readonly withOutline?: OutlineKind | 0 | false
  /** The markup itself isn't drawn: the outline lies over another drawing of it. */
  readonly outlineOnly?: boolean
  /** Set for previews on dark backgrounds: outlines are white, letters get a halo of this colour. */
  readonly outlineColor?: string
  /** Letters get the halo. */
  readonly withTextOutline?: boolean
  readonly isSelected?: boolean
  /** The markup is shown in the middle of a move. */
  readonly isTransforming?: boolean
  /** Its text is being written: lines end where the field has them. */
  readonly isWritten?: boolean
  /** The point that makes the shape cross itself, while it is drawn or edited; true for its last one. */
  readonly invalidPoint?: Point | true | null
  /** Keeps the ids of masks apart when a markup is drawn twice. */
  readonly maskIdPrefix?: string
  /** How the markup's page is turned. */
  readonly turns?: QuarterTurns
}
