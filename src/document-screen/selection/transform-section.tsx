import { isTextType } from '@/annotations/kinds'
import { readPoints } from '@/annotations/measurement/typed-length'
import { getAnnotationType } from '@/annotations/records'
import {
  canTransformAll,
  MIN_SELECTION_SIZE,
  moveSelectionTransform,
  perAnnotationRotations,
  resizeSelectionTransform,
  rotateSelectionTransform,
  type SelectionGeometry,
  selectionGeometry,
} from '@/canvas/interaction/selection-geometry'
import { memoizeLast } from '@/core/async/calls'
import type { EditionTransform } from '@/documents/annotations/collection'
import { translate } from '@/ui/messages/lookup'
import { editSelection } from './edit-selection'
import { NumberField } from './number-field'
import { type SelectionData, useSelectionData } from './selection-data'

/** Those of the page that the menu is about */
export const markupsOfPage = ({ selectedByPage, pageKey }: SelectionData) => selectedByPage[pageKey?.pageId ?? ''] ?? []

/** Whether the place, the size or the rotation of the selection can be typed */
export function canTransformSelection(data: SelectionData): boolean {
  const annotations = markupsOfPage(data)
  const kinds = ['translate', 'scale', 'rotate'] as const
  return data.canEditAll && kinds.some((kind) => canTransformAll(annotations, kind))
}

interface TransformField {
  readonly label: 'x' | 'y' | 'width' | 'height' | 'rotation'
  readonly isEnabled: boolean
  readonly min?: number
  readonly build: (geometry: SelectionGeometry, value: number) => EditionTransform | null
}

/** The panel is opened and closed over the same selection. */
const geometryOf = memoizeLast(selectionGeometry)

/** Where the selection lies on its page, how large it is and how it is turned, in points and degrees */
export function TransformFields() {
  const { data } = useSelectionData()
  const { page, pageKey, canEditAll } = data
  const annotations = markupsOfPage(data)
  const dimensions = page?.dimensions
  const geometry = dimensions ? geometryOf(annotations, dimensions) : null
  if (!geometry || !dimensions || !pageKey) return null
  const can = (kind: 'translate' | 'scale' | 'rotate') => canEditAll && canTransformAll(annotations, kind)
  // The height of a text follows its words.
  const isAllText = annotations.every((annotation) => isTextType(getAnnotationType(annotation)))

  const move = (axis: 'x' | 'y'): TransformField => ({
    label: axis,
    isEnabled: can('translate'),
    build: (from, value) => moveSelectionTransform(from, dimensions, axis, value),
  })
  const resize = (side: 'width' | 'height'): TransformField => ({
    label: side,
    isEnabled: can('scale') && !(side === 'height' && isAllText),
    min: MIN_SELECTION_SIZE,
    build: (from, value) => resizeSelectionTransform(from, side, value),
  })
  const rotate: TransformField = {
    label: 'rotation',
    isEnabled: can('rotate'),
    build: (from, value) =>
      rotateSelectionTransform(
        from,
        from.rotation === null ? perAnnotationRotations(annotations, dimensions) : [],
        value,
      ),
  }

  function edit({ build }: TransformField, value: number | null, isFinal: boolean) {
    const transform = value === null || !geometry ? null : build(geometry, value)
    editSelection(data, transform && { transform: { ...transform, pageId: pageKey?.pageId ?? '' } }, isFinal)
  }
  return (
    <div className="grid grid-cols-2 gap-2">
      {[move('x'), move('y'), resize('width'), resize('height'), rotate].map((field) => (
        <NumberField
          key={field.label}
          label={translate(`selectionMenu.transform.${field.label}`)}
          value={geometry[field.label]}
          {...(field.min !== undefined && { min: field.min })}
          {...(field.label !== 'rotation' && { read: readPoints })}
          disabled={!field.isEnabled}
          onPreview={(value) => edit(field, value, false)}
          onCommit={(value) => edit(field, value, true)}
        />
      ))}
    </div>
  )
}
