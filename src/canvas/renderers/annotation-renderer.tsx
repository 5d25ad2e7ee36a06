import { type ComponentType, memo } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { type AnnotationRecord, getAnnotationType, withoutReference } from '@/annotations/records'
import { type AnnotationType, LINK_STYLES } from '@/annotations/vocabulary'
import { type Matrix2D, rotateVectorQuarterTurns, toCssMatrix } from '@/core/geometry/matrices'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { useIsInPicture } from '../pages/pdf-page/file-markups'
import { selectCurrentToolRecord } from '../toolbox/current-tool'
import { useViewportScale } from '../viewport/viewport-scale'
import { AnnotationErrorBoundary } from './annotation-error-boundary'
import { bareOutlineStyle, type DrawShape } from './annotation-outline'
import { Image } from './image'
import { Area, Callout, Length, PolyLength } from './measurements'
import { penWidth } from './pen-width'
import type { RendererProps } from './renderer-props'
import { drawablePath, Line, Path, Shape, ShapeBase, Stroke } from './shapes'
import { Snapshot } from './snapshot'
import { inFieldFrame } from './text/field-frame'
import { TextRenderer } from './text/text-renderer'
import { useTextFonts } from './text-fonts'

/** Thin strokes of a pen are as wide as a pixel, too: what their outline lacks, a line along it adds. */
const drawInk: DrawShape = (drawing) => {
  const { annotation, outline } = drawing
  if (outline || annotation.strokeOpacity) return <Path {...drawing} />
  const { fill = annotation.fill, fillOpacity = annotation.fillOpacity } = drawing
  const width = penWidth(drawablePath(annotation))
  return <Path {...drawing} stroke={fill} strokeOpacity={fillOpacity} strokeWidth={0} filledWidth={width} />
}

/** Ink without a fill is a line; finished strokes are filled outlines. */
const Ink = (props: RendererProps<'ink'>) =>
  props.annotation.fillOpacity ? <Shape {...props} draw={drawInk} /> : <Stroke {...props} />

/** A strip with a thin, hard shadow. What lies under a peeled one is seen: only its edge is left. */
function Tape(props: RendererProps<'tape'>) {
  const scale = useViewportScale()
  const { fill, isPeeled } = props.annotation
  if (!isPeeled) {
    const { x, y } = rotateVectorQuarterTurns(props.turns ?? 0, -2 / scale, -2 / scale)
    const shadow = { fill: '#000000', fillOpacity: 0.1, strokeWidth: 0, transform: `translate(${x} ${y})` }
    const draw: DrawShape = (drawing) => (
      <>
        {!drawing.outline && <Path {...drawing} {...shadow} />}
        <Path {...drawing} />
      </>
    )
    return <Shape {...props} draw={draw} />
  }
  const edge = { fill: 'none', stroke: fill, strokeOpacity: 0.5, strokeWidth: 2 / scale }
  return <Shape {...props} draw={(drawing) => <Path {...edge} {...drawing} />} />
}

/** Also one that the user made from the catalogue's */
const isLinkToolInHand = (state: RootState) => selectCurrentToolRecord(state)?.name === 'hyperlink'
/** Of the system, for what is marked */
const LIT = { fill: 'Highlight', fillOpacity: 0.3 }

/** An underlined link draws the first edge of its area. Whoever makes links sees those that are there. */
function Hyperlink(props: RendererProps<'hyperlink'>) {
  const { annotation, maskIdPrefix } = props
  const isLit = useStoreSelector(isLinkToolInHand) && maskIdPrefix === undefined
  const path = getAnnotationGeometry(annotation).drawable()
  const { linkStyle } = annotation
  return (
    <ShapeBase
      {...props}
      fillOutline
      path={path}
      draw={(drawing) => (
        <>
          <Path
            {...drawing}
            {...(isLit && !drawing.outline && LIT)}
            strokeWidth={linkStyle === LINK_STYLES.stroke ? drawing.strokeWidth : 0}
          />
          {linkStyle === LINK_STYLES.underline && <Path {...drawing} path={path.slice(0, 2)} />}
        </>
      )}
    />
  )
}

/** The parts of a stamp keep their own look; only the frame around them shows that the stamp is meant. */
function Stamp({ annotation, withOutline, outlineOnly, isSelected, ...shared }: RendererProps<'stamp'>) {
  const scale = useViewportScale()
  const box = withOutline && getAnnotationGeometry(annotation).boundingBox()
  return (
    <g opacity={annotation.opacity}>
      {box && withOutline && (
        <rect
          {...bareOutlineStyle(withOutline, scale)}
          x={box.left - 2 / scale}
          y={box.top - 2 / scale}
          width={box.right - box.left + 4 / scale}
          height={box.bottom - box.top + 4 / scale}
          fill="none"
          strokeLinejoin="round"
          data-hide-on-viewport-transform
        />
      )}
      {annotation.childAnnotations.map((child) => (
        <AnnotationRenderer key={child.id} {...shared} annotation={child} />
      ))}
    </g>
  )
}

/** Most links of files can't be seen: whoever makes links sees where they are. */
function FileLink({ annotation }: Pick<RendererProps, 'annotation'>) {
  const isLit = useStoreSelector(isLinkToolInHand)
  return isLit && <Path annotation={annotation} {...LIT} stroke="none" strokeWidth={0} />
}

/** The page's own drawing shows a markup of the PDF file; here it gets its outline. */
function DocumentReference(props: RendererProps<'documentReference'>) {
  const { annotation, withOutline, maskIdPrefix, isWritten } = props
  const isLink = getAnnotationType(annotation) === 'hyperlink' && maskIdPrefix === undefined
  const isInPicture = useIsInPicture(annotation)
  const plain = withoutReference(annotation)
  return (
    <>
      {!isInPicture && plain !== annotation && (
        <AnnotationRenderer annotation={plain} isWritten={isWritten} withOutline={isWritten && withOutline} />
      )}
      {isInPicture && isLink && <FileLink annotation={annotation} />}
      {withOutline && !isWritten && (
        <Shape {...props} outlineOnly fill="none" stroke="none" strokeWidth={0} strokeOpacity={1} fillOutline={false} />
      )}
    </>
  )
}

const Nothing = () => null

const ANNOTATION_RENDERERS: { readonly [Type in AnnotationType]: ComponentType<RendererProps<Type>> } = {
  ink: Ink,
  ellipse: Shape,
  rectangle: Shape,
  polygon: Shape,
  cloud: Shape,
  note: Shape,
  line: Line,
  polyLine: Stroke,
  text: TextRenderer,
  callout: Callout,
  length: Length,
  polyLength: PolyLength,
  area: Area,
  rectangleArea: Area,
  textStrike: Shape,
  textSquiggly: Shape,
  textUnderline: Shape,
  textHighlight: Shape,
  stamp: Stamp,
  hyperlink: Hyperlink,
  image: Image,
  snapshot: Snapshot,
  tape: Tape,
  documentReference: DocumentReference,
  documentDereference: Nothing,
}

const rendererOf = (type: AnnotationType): ComponentType<RendererProps> =>
  Object.hasOwn(ANNOTATION_RENDERERS, type) ? (ANNOTATION_RENDERERS[type] as ComponentType<RendererProps>) : Shape

interface AnnotationRendererProps extends Omit<RendererProps, 'annotation'> {
  readonly annotation?: AnnotationRecord | null
  readonly transform?: Matrix2D
}

/** Draws a markup as its type asks for. What was flattened is part of the page already. */
export const AnnotationRenderer = memo(function AnnotationRenderer({
  annotation,
  transform,
  ...shared
}: AnnotationRendererProps) {
  useTextFonts()
  if (!annotation?.type || annotation.isFlattened) return null
  const Renderer = rendererOf(annotation.type)
  // A new text has its placeholder until all is written.
  const { isWritten = annotation.placeholder !== undefined } = shared
  const drawing = (
    <AnnotationErrorBoundary subject={annotation}>
      <Renderer {...shared} isWritten={isWritten} annotation={isWritten ? inFieldFrame(annotation) : annotation} />
    </AnnotationErrorBoundary>
  )
  return transform ? <g transform={toCssMatrix(transform)}>{drawing}</g> : drawing
})
