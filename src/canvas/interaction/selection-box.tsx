import { type ReactNode, useMemo, useState, useSyncExternalStore } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { type AnnotationRecord, getAnnotationType } from '@/annotations/records'
import type { AnnotationType } from '@/annotations/vocabulary'
import { UnexpectedError } from '@/core/errors'
import { IDENTITY_MATRIX, multiplyMatrices } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { inflateQuadBy, quadAngle, transformQuad } from '@/core/geometry/quads'
import { Graphics } from '../pages/graphics/graphics'
import type { ViewportInstance } from '../viewport/viewport-instance'
import type { PageInteraction } from './gestures/page-interaction'
import { keepsAspectRatio } from './gripper-transforms'
import { growThinFrame, layoutFrame } from './grippers/frame-layout'
import { type GripperOptions, Grippers } from './grippers/grippers'
import { isSquare, RotationGuide, SquareScaleGuide } from './grippers/guides'
import { SelectionOutline } from './grippers/selection-outline'
import { VertexGrippers } from './grippers/vertex-grippers'
import { InteractionPortal } from './interaction-portal'

type Types = readonly (AnnotationType | undefined)[]

/** They are reshaped by their vertices rather than scaled. */
const VERTEX_TYPES: Types = ['polyLine', 'polyLength', 'polygon', 'area', 'line', 'length']
const TYPES_WITHOUT_VERTICES: Types = ['cloud', 'hyperlink', 'text']
/** Scaling them would be of no use to anybody who measures. */
const VERTICES_ONLY: Types = ['length', 'polyLength']

function verticesOf(annotation: AnnotationRecord): readonly PagePoint[] {
  if (TYPES_WITHOUT_VERTICES.includes(annotation.type)) return []
  try {
    return getAnnotationGeometry(annotation).vertices?.() ?? []
  } catch (failure) {
    throw new UnexpectedError('SelectionBox: Could not get annotation vertices')
      .withCause(failure)
      .withData({ annotation })
  }
}

const never = () => () => {}

/** Handles must keep their size in the very frame in which the view zooms. */
function useLiveScale(viewport: ViewportInstance | null): number {
  return useSyncExternalStore(viewport?.onTransform ?? never, () => viewport?.getScale() || 1)
}

interface SelectionFrameProps extends GripperOptions {
  readonly interaction: PageInteraction
}

/** The frame with its handles, and guides while it is turned or scaled */
function SelectionFrame({ interaction, ...options }: SelectionFrameProps) {
  const { transform, state } = interaction
  const { markups, viewport, dimensions, editedTextId } = state
  const { selectedAnnotations, changedSelectedAnnotations, canEdit, isLockedSelection } = markups
  const scale = useLiveScale(viewport)
  const { preview } = transform
  const { name } = preview.transformation
  const isIdle = !transform.isTransforming
  const [first, ...others] = changedSelectedAnnotations
  const only = others.length === 0 ? first : undefined

  const vertices = useMemo(
    () => (only && canEdit && !options.withoutVertices ? verticesOf(only) : []),
    [only, canEdit, options.withoutVertices],
  )
  const hasVertices = vertices.length > 0
  const startsWithVertices = VERTEX_TYPES.includes(first && getAnnotationType(first))
  // Chosen for one kind of markup, it means nothing for the next one.
  const [chosen, setChosen] = useState({ for: startsWithVertices, isOn: startsWithVertices })
  const isChosen = chosen.for === startsWithVertices ? chosen.isOn : startsWithVertices
  const isMeasuredByVertices = VERTICES_ONLY.includes(only?.type)
  const isVerticesOn = hasVertices && (isChosen || isMeasuredByVertices || !interaction.canTransform('scale'))

  const bounds = preview.bounds ?? transform.bounds
  const matrix = preview.bounds
    ? multiplyMatrices(preview.transformation.matrix, preview.snapping?.matrix ?? IDENTITY_MATRIX)
    : IDENTITY_MATRIX
  const { before, shape, layout } = useMemo(() => {
    const flush = transformQuad<'page', 'page'>(bounds, matrix)
    const frame = growThinFrame(inflateQuadBy(flush, ...bounds.offset), scale)
    return {
      before: layoutFrame(bounds, dimensions, scale),
      shape: flush,
      layout: layoutFrame(frame, dimensions, scale),
    }
  }, [bounds, matrix, dimensions, scale])

  const isRatioKept = name.startsWith('scale') && keepsAspectRatio(selectedAnnotations, preview.transformation)
  const isWriting = selectedAnnotations.some(({ id }) => id === editedTextId)
  return (
    <>
      <SelectionOutline
        quad={layout.quad}
        scale={scale}
        isActive={isIdle && !isWriting}
        isHidden={isVerticesOn}
        isLocked={isLockedSelection}
        isLink={selectedAnnotations.some((annotation) => getAnnotationType(annotation) === 'hyperlink')}
        canMove={interaction.canTransform('translate')}
        onPress={interaction.pressFrame}
      />
      {name === 'rotate' && <RotationGuide before={before} layout={layout} scale={scale} rotation={quadAngle(shape)} />}
      {name.startsWith('scale') && (isRatioKept || isSquare(shape)) && (
        <SquareScaleGuide quad={layoutFrame(shape, dimensions, scale).quad} scale={scale} name={name} />
      )}
      <Grippers
        {...options}
        key={first?.id}
        interaction={interaction}
        layout={layout}
        scale={scale}
        isIdle={isIdle}
        isVerticesOn={isVerticesOn}
        hasVertexButton={hasVertices && !isMeasuredByVertices}
        toggleVertices={() => setChosen({ for: startsWithVertices, isOn: !isChosen })}
      />
      {only && hasVertices && (
        <VertexGrippers
          annotation={only}
          vertices={vertices}
          dimensions={dimensions}
          scale={scale}
          isInactive={!isIdle || !isVerticesOn}
          onPress={interaction.pressVertex}
        />
      )}
    </>
  )
}

interface SelectionBoxProps extends SelectionFrameProps {
  /** Drawn between the frame's line and its handles */
  readonly children?: ReactNode
}

/** What is selected on a page, with all that one can do to it */
export function SelectionBox({ interaction, children, ...options }: SelectionBoxProps) {
  const count = interaction.state.markups.selectedAnnotations.length
  return (
    <g
      data-selection-box
      aria-label={`Selection box for ${count} annotation${count === 1 ? '' : 's'}`}
      onPointerUp={(event) => interaction.releaseSelection(event.nativeEvent)}
    >
      {children}
      <InteractionPortal.Renderer />
      {count > 0 && (
        <Graphics.Absolute>
          <SelectionFrame {...options} interaction={interaction} />
        </Graphics.Absolute>
      )}
    </g>
  )
}
