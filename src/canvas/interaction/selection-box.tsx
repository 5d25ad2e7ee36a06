import { memo, type ReactNode, useDeferredValue, useMemo, useState, useSyncExternalStore } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { kindOf } from '@/annotations/kinds'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { type AnnotationRecord, getAnnotationType, withoutReference } from '@/annotations/records'
import { UnexpectedError } from '@/core/errors'
import { IDENTITY_MATRIX, multiplyMatrices } from '@/core/geometry/matrices'
import type { PagePoint } from '@/core/geometry/points'
import { inflateQuadBy, quadAngle, transformQuad } from '@/core/geometry/quads'
import { Graphics } from '../graphics/graphics'
import { inFieldFrame } from '../renderers/text/field-frame'
import type { ViewportInstance } from '../viewport/viewport-instance'
import { useAside } from './aside'
import { CaptionGrippers } from './caption-grippers'
import { graspOf, isNumberInWay } from './gestures/next-markup'
import { hasText, type PageInteraction } from './gestures/page-interaction'
import { keepsAspectRatio } from './gripper-transforms'
import { frameAround, layoutFrame } from './grippers/frame-layout'
import { type GripperOptions, Grippers } from './grippers/grippers'
import { isSquare, RotationGuide, SquareScaleGuide } from './grippers/guides'
import { SelectionOutline } from './grippers/selection-outline'
import { VertexGrippers } from './grippers/vertex-grippers'
import type { PageMarkups } from './page-markups'
import { type SelectionBounds, uprightRotation } from './selection-geometry'

function verticesOf(annotation: AnnotationRecord): readonly PagePoint[] {
  if (!kindOf(annotation.type)?.vertices) return []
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
export function useLiveScale(viewport: ViewportInstance | null): number {
  return useSyncExternalStore(viewport?.onTransform ?? never, () => viewport?.getScale() || 1)
}

interface SelectionFrameProps extends GripperOptions {
  readonly interaction: PageInteraction
  readonly markups: PageMarkups
  readonly bounds: SelectionBounds
  readonly dimensions: PageDimensions
  readonly scale: number
  /** Nothing is done to the selection now. */
  readonly isIdle: boolean
  /** Its buttons are out of the way. */
  readonly isAside: boolean
  readonly editedTextId: string | null
}

/**
 * The frame with its handles. While the selection is moved, the frame isn't seen and stays where it was: a frame of a
 * drag then costs the same for one markup and for hundreds.
 */
const SelectionFrame = memo(function SelectionFrame(props: SelectionFrameProps) {
  const { interaction, markups, bounds, dimensions, scale, isIdle, isAside, editedTextId, ...options } = props
  const { selectedAnnotations, changedSelectedAnnotations, canEdit, isLockedSelection } = markups
  const [first, ...others] = changedSelectedAnnotations
  const only = first && others.length === 0 ? withoutReference(first) : undefined
  const isWriting = selectedAnnotations.some(({ id }) => id === editedTextId)

  const vertices = only && canEdit && !options.withoutVertices ? verticesOf(only) : []
  const hasVertices = vertices.length > 0
  const handles = kindOf(first && getAnnotationType(first))?.handles
  const startsWithVertices = handles === 'vertices' || handles === 'verticesOrFrame'
  // Chosen for one kind of markup, it means nothing for the next one.
  const [chosen, setChosen] = useState({ for: startsWithVertices, isOn: startsWithVertices })
  const isChosen = chosen.for === startsWithVertices ? chosen.isOn : startsWithVertices
  const hasNoFrame = handles === 'vertices'
  const isVerticesOn = hasVertices && (isChosen || hasNoFrame || !interaction.canTransform('scale'))

  const layout = useMemo(
    () => layoutFrame(frameAround(inflateQuadBy(bounds, ...bounds.offset), scale), dimensions, scale),
    [bounds, dimensions, scale],
  )
  return (
    <>
      <SelectionOutline
        quad={layout.quad}
        grasp={graspOf(interaction, layout.quad, vertices, scale)}
        scale={scale}
        isActive={isIdle && !isWriting}
        isHidden={isVerticesOn}
        isLocked={isLockedSelection}
        isLink={selectedAnnotations.some((annotation) => getAnnotationType(annotation) === 'hyperlink')}
        canMove={interaction.canTransform('translate')}
        onPress={interaction.pressFrame}
      />
      <CaptionGrippers
        {...{ interaction, markups, dimensions, scale }}
        isInactive={!isIdle || (isAside && isNumberInWay(interaction))}
      />
      <Grippers
        {...options}
        key={first?.id}
        interaction={interaction}
        layout={layout}
        scale={scale}
        isIdle={isIdle}
        isAside={isAside}
        isVerticesOn={isVerticesOn}
        hasVertexButton={hasVertices && !hasNoFrame}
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
})

interface TransformGuidesProps {
  readonly interaction: PageInteraction
  readonly scale: number
}

/** While the selection is turned or scaled: how far, and whether it lies or grows just as it should */
function TransformGuides({ interaction, scale }: TransformGuidesProps) {
  const { transform, state } = interaction
  const { transformation, bounds, snapping } = transform.preview
  const { name } = transformation
  if (!bounds || name === 'translate') return null
  const quad = transformQuad(bounds, multiplyMatrices(transformation.matrix, snapping?.matrix ?? IDENTITY_MATRIX))
  const layout = layoutFrame(quad, state.dimensions, scale)
  const { selectedAnnotations } = state.markups
  if (name === 'rotate') {
    const before = layoutFrame(bounds, state.dimensions, scale)
    const rotation = quadAngle(quad) - uprightRotation(selectedAnnotations, state.dimensions)
    return <RotationGuide before={before} layout={layout} scale={scale} rotation={rotation} />
  }
  const isRatioKept = keepsAspectRatio(selectedAnnotations, transformation)
  // Nobody wants a text box to be square.
  const isMadeSquare = isSquare(quad) && !selectedAnnotations.some(hasText)
  return isRatioKept || isMadeSquare ? <SquareScaleGuide quad={layout.quad} scale={scale} name={name} /> : null
}

/** While colours and lines are being edited, the frame may come a little later than the markups. */
function useFrameMarkups(markups: PageMarkups): PageMarkups {
  const later = useDeferredValue(markups)
  return markups.selectedAnnotations === markups.changedSelectedAnnotations ? markups : later
}

interface SelectionBoxProps extends GripperOptions {
  readonly interaction: PageInteraction
  /** Drawn below the frame */
  readonly children?: ReactNode
}

/** What is selected on a page, with all that one can do to it */
export function SelectionBox({ interaction, children, ...options }: SelectionBoxProps) {
  const { transform, state } = interaction
  const { dimensions, viewport, editedTextId } = state
  const markups = useFrameMarkups(state.markups)
  const scale = useLiveScale(viewport)
  const isIdle = !transform.isTransforming
  const isAside = useAside(interaction)
  const count = markups.selectedAnnotations.length
  const shown = useMemo(() => {
    const { changedSelectedAnnotations: selected } = markups
    if (editedTextId === null) return selected
    return selected.map((each) => (each.id === editedTextId ? inFieldFrame(withoutReference(each)) : each))
  }, [markups, editedTextId])
  return (
    <g
      data-selection-box
      data-drawing={interaction.isDrawing || undefined}
      {...(count > 0 && {
        role: 'group',
        'aria-label': `Selection box for ${count} annotation${count === 1 ? '' : 's'}`,
      })}
      onPointerUp={(event) => interaction.releaseSelection(event.nativeEvent)}
    >
      {children}
      <Graphics.Absolute>
        {count === 0 ? (
          <CaptionGrippers {...{ interaction, markups, dimensions, scale }} isInactive={!isIdle} />
        ) : (
          <SelectionFrame
            {...options}
            {...{ interaction, markups, dimensions, scale, isIdle, isAside, editedTextId }}
            bounds={transform.preview.bounds ?? transform.boundsOf(shown)}
          />
        )}
        <TransformGuides interaction={interaction} scale={scale} />
      </Graphics.Absolute>
    </g>
  )
}
