import { Children, cloneElement, type ReactElement, type SVGProps } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import type { Path as PathCommands } from '@/core/geometry/path-commands'
import { isVisibleColor } from '@/core/values/colors'
import { useLineLook } from '../viewport/thin-lines'
import { AnnotationOutlineMask, type DrawingProps, type DrawShape, type OutlineKind } from './annotation-outline'
import { annotationSvgAttributes, pathData } from './svg-attributes'

const NO_PATH: PathCommands = []

/** The path of a markup's geometry, also where that is one part of several. */
export function drawablePath(annotation: AnnotationRecord): PathCommands {
  const drawable = getAnnotationGeometry(annotation).drawable()
  if (!drawable) return NO_PATH
  if ('path' in drawable) return drawable.path
  return Array.isArray(drawable) ? drawable : NO_PATH
}

type SvgPathProps = Pick<SVGProps<SVGPathElement>, 'className' | 'transform' | 'clipPath'>

interface PathProps extends DrawingProps, SvgPathProps {
  /** Fill and stroke may lie over each other. */
  readonly isRegularStroke?: boolean
  /** A filled outline that is as wide as this line */
  readonly filledWidth?: number
}

/** One path with the look of its markup. */
export function Path({
  annotation,
  path,
  className,
  transform,
  clipPath,
  isRegularStroke,
  filledWidth,
  ...drawing
}: PathProps) {
  const data = pathData(path ?? drawablePath(annotation))
  const attributes = annotationSvgAttributes(annotation, drawing)
  const { fillOpacity, stroke, strokeOpacity = 1, strokeWidth } = attributes
  const line = useLineLook({
    width: filledWidth ?? strokeWidth,
    dashes: attributes.strokeDasharray,
    isFilled: filledWidth !== undefined,
  })
  const svgProps = { ...attributes, ...line, className, clipPath, d: data }
  // An opaque stroke covers the fill, and the fill is seen between its dashes.
  const isTranslucent = isVisibleColor(stroke) && strokeWidth && strokeOpacity > 0 && strokeOpacity < 1
  return fillOpacity && isTranslucent && !isRegularStroke ? (
    <XorPath {...svgProps} transform={transform} maskIdPrefix={drawing.maskIdPrefix} />
  ) : (
    <path {...svgProps} transform={transform} />
  )
}

type XorPathProps = SVGProps<SVGPathElement> & Pick<DrawingProps, 'maskIdPrefix'> & { readonly 'data-line'?: number }

/** Half of the stroke lies inside the shape; where both are translucent, the fill would darken that half. */
function XorPath({ maskIdPrefix, transform, id, ...props }: XorPathProps) {
  const maskId = `${maskIdPrefix ? `${maskIdPrefix}-` : ''}fill-mask-${id}`
  const { d, strokeWidth, strokeLinecap, strokeLinejoin, strokeMiterlimit, 'data-line': line, ref } = props
  const stroke = { strokeWidth, strokeLinecap, strokeLinejoin, strokeMiterlimit, 'data-line': line, ref }
  return (
    <g transform={transform}>
      <mask id={maskId}>
        <path d={d} fill="white" stroke="black" fillOpacity={1} strokeOpacity={1} {...stroke} />
      </mask>
      <path {...props} id={id} fill="none" />
      <path {...props} strokeWidth={0} strokeOpacity={0} mask={`url(#${maskId})`} />
    </g>
  )
}

export interface ShapeBaseProps extends DrawingProps {
  /** One path, unless the markup consists of more. */
  readonly draw?: DrawShape
  readonly withOutline?: OutlineKind | 0 | false
  readonly outlineOnly?: boolean
  readonly outlinePath?: PathCommands
  readonly outlineColor?: string
  readonly fillOutline?: boolean
}

const drawPath: DrawShape = (drawing) => <Path {...drawing} />

/** What all renderers stand on: the markup with its outline below it. */
export function ShapeBase({
  draw = drawPath,
  withOutline,
  outlineOnly,
  outlinePath,
  outlineColor,
  fillOutline,
  ...drawing
}: ShapeBaseProps) {
  if (!withOutline) return <g>{draw(drawing)}</g>
  // Outline and markup blend with the page together, or the outline would colour the markup.
  const blendMode = drawing.blendMode ?? drawing.annotation.blendMode
  const outline = { draw, outline: withOutline, only: outlineOnly, outlinePath, outlineColor, fillOutline }
  return (
    <g style={blendMode ? { mixBlendMode: blendMode } : undefined}>
      <AnnotationOutlineMask {...drawing} {...outline} />
      {!outlineOnly && draw({ ...drawing, blendMode: '' })}
    </g>
  )
}

export const Shape = (props: ShapeBaseProps) => <ShapeBase fillOutline {...props} />

/** For what has no inside. */
export const Stroke = (props: ShapeBaseProps) => <ShapeBase {...props} fillOutline={false} />

interface GroupedStrokeOpacityProps {
  readonly strokeOpacity: number
  readonly children: (ReactElement<{ strokeOpacity?: number }> | false | undefined)[]
}

/** Draws overlapping strokes as one, so that a translucent arrow isn't darker where its head meets its line. */
export function GroupedStrokeOpacity({ strokeOpacity, children }: GroupedStrokeOpacityProps) {
  const parts = children.filter((child) => typeof child === 'object')
  if (parts.length <= 1 || strokeOpacity === 1) {
    return Children.map(parts, (part) => cloneElement(part, { strokeOpacity }))
  }
  return <g opacity={strokeOpacity}>{Children.map(parts, (part) => cloneElement(part, { strokeOpacity: 1 }))}</g>
}

interface LineParts {
  readonly line: PathCommands
  readonly ends: PathCommands
}

/** A line and its ends, which are never dashed. In an outline they are one path. */
function LinePath({ line, ends, ...drawing }: DrawingProps & LineParts) {
  if (drawing.outline) return <Path {...drawing} />
  return (
    <GroupedStrokeOpacity strokeOpacity={drawing.strokeOpacity ?? drawing.annotation.strokeOpacity}>
      {[
        <Path key="line" {...drawing} path={line} />,
        ends.length > 0 && <Path key="ends" {...drawing} path={ends} strokeStyle={false} />,
      ]}
    </GroupedStrokeOpacity>
  )
}

interface LineProps extends ShapeBaseProps {
  readonly annotation: AnnotationRecord & { readonly type: 'line' }
  readonly drawable?: LineParts
}

export function Line({ drawable, ...props }: LineProps) {
  const { line, ends } = drawable ?? getAnnotationGeometry(props.annotation).drawable()
  return (
    <ShapeBase
      {...props}
      outlinePath={[...line, ...ends]}
      draw={(drawing) => <LinePath {...drawing} line={line} ends={ends} />}
    />
  )
}
