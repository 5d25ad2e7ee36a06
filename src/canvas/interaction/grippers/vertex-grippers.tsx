import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { transformPoint } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { SELECTION_COLOR } from '../../graphics/colors'
import { Gripper, type GripperProps } from './gripper'

const VERTEX_GRIPPER_SIZE = 9

interface VertexGripperProps extends Omit<GripperProps, 'point' | 'width' | 'stroke'> {
  /** On the page, unlike that of other grippers */
  readonly vertex: PagePoint
  readonly dimensions: Pick<PageDimensions, 'matrix'>
}

const VertexGripper = ({ vertex, dimensions, ...gripper }: VertexGripperProps) => (
  <Gripper
    {...gripper}
    point={transformPoint(vertex, dimensions.matrix)}
    width={VERTEX_GRIPPER_SIZE}
    stroke={SELECTION_COLOR}
    isFading
  />
)

interface VertexGrippersProps {
  readonly annotation: AnnotationRecord
  readonly vertices: readonly PagePoint[]
  readonly dimensions: PageDimensions
  readonly scale: number
  readonly isInactive: boolean
  readonly onPress: (
    annotation: AnnotationRecord,
    vertices: readonly PagePoint[],
    index: number,
    event: PointerEvent,
  ) => void
}

export function VertexGrippers({ annotation, vertices, dimensions, scale, isInactive, onPress }: VertexGrippersProps) {
  return vertices.map((vertex, index) => (
    <VertexGripper
      // biome-ignore lint/suspicious/noArrayIndexKey: a vertex has nothing but its place in the row.
      key={index}
      label={`Vertex ${index + 1}`}
      vertex={vertex}
      dimensions={dimensions}
      scale={scale}
      isInactive={isInactive}
      onPress={(event) => onPress(annotation, vertices, index, event)}
    />
  ))
}
