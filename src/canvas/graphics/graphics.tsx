import {
  type ComponentProps,
  createContext,
  type ReactNode,
  type SVGProps,
  useContext,
  useMemo,
  useRef,
  useState,
} from 'react'
import { createPortal } from 'react-dom'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { BlendMode } from '@/annotations/vocabulary'
import { composeMatrices, invertMatrix, type Matrix2D, multiplyMatrices, toCssMatrix } from '@/core/geometry/matrices'
import { isFirefox, isWebKit } from '@/core/platform/platform'
import { cx } from '@/ui/style/class-names'
import { ClipLayer, type ClipLayerProps } from './clip-layer'
import { moveInCompositor } from './compositor-moves'
import { ForeignObject, HtmlLayersContext } from './foreign-object'

/** The surface on which one page is drawn */
export interface GraphicsSurface {
  /** The page's SVG element covers the page as it is displayed. */
  readonly getNode: () => SVGSVGElement | null
  readonly dimensions: PageDimensions
  readonly pageIndex: number | undefined
  /** From page space to that of the SVG element */
  readonly transform: Matrix2D<'page'>
}

const GraphicsContext = createContext<GraphicsSurface | null>(null)

/** The surface of the page around the component */
export const useGraphics = () => useContext(GraphicsContext)

export interface GraphicsProps extends Omit<ComponentProps<'svg'>, 'transform' | 'ref'> {
  readonly dimensions: PageDimensions
  /** Applied after the page's own matrix */
  readonly transform?: Matrix2D
  readonly pageIndex?: number
  readonly children?: ReactNode
}

/** Draws its children in page space, and what they give to `Graphics.ForeignObject` in a layer of HTML. */
function PageGraphics({ dimensions, transform, pageIndex, className, style, children, ...rest }: GraphicsProps) {
  const node = useRef<SVGSVGElement>(null)
  const [front, setFront] = useState<HTMLElement | null>(null)
  const [markups, setMarkups] = useState<HTMLElement | null>(null)
  const [words, setWords] = useState<HTMLElement | null>(null)
  const [moving, setMoving] = useState<HTMLElement | null>(null)
  const [tools, setTools] = useState<HTMLElement | null>(null)
  const matrix = useMemo<Matrix2D<'page'>>(
    () => (transform ? multiplyMatrices(dimensions.matrix, transform) : dimensions.matrix),
    [dimensions, transform],
  )
  const surface = useMemo(
    () => ({ getNode: () => node.current, dimensions, pageIndex, transform: matrix }),
    [dimensions, pageIndex, matrix],
  )
  const layers = useMemo(() => ({ front, markups, words, moving, tools }), [front, markups, words, moving, tools])
  const { width, height } = dimensions

  return (
    <GraphicsContext value={surface}>
      <HtmlLayersContext value={layers}>
        <div data-page={pageIndex} className={cx('relative flex', className)} style={style}>
          {/* No "z-index": it would keep highlighters from blending with the page below. */}
          <svg
            ref={node}
            aria-hidden
            width={width}
            height={height}
            viewBox={`0 0 ${width} ${height}`}
            className="relative block flex-none overflow-hidden"
            {...rest}
          >
            <g transform={toCssMatrix(matrix)}>{children}</g>
          </svg>
          <div ref={setMarkups} className="pointer-events-none absolute top-0 left-0" />
          <div ref={setWords} className="pointer-events-none absolute top-0 left-0" />
          <div ref={setMoving} className="pointer-events-none absolute top-0 left-0" />
          <div ref={setTools} className="pointer-events-none absolute top-0 left-0" />
          <div
            ref={setFront}
            className="absolute top-0 left-0"
            style={{ transform: toCssMatrix(matrix), transformOrigin: '0 0' }}
          />
        </div>
      </HtmlLayersContext>
    </GraphicsContext>
  )
}

interface OverlayProps {
  /** Moves the overlay as a whole, in page space; nothing of it is painted again for that. It lies below the others. */
  readonly move?: Matrix2D<'page', 'page'>
  /** Of the overlay as a whole with what lies below it */
  readonly blendMode?: BlendMode | undefined
  readonly children?: ReactNode
}

/**
 * Draws over the page, in page space. The browser keeps it apart from the page's own drawings: a tool that draws at every
 * frame doesn't make it paint thousands of markups again.
 */
function Overlay({ move, blendMode, children }: OverlayProps) {
  const surface = useGraphics()
  const { moving, tools } = useContext(HtmlLayersContext)
  const layer = move ? moving : tools
  if (!surface || !layer) return null
  const { dimensions, transform } = surface
  const { width, height } = dimensions
  const moved = move && {
    transform: toCssMatrix(composeMatrices(invertMatrix(transform), move, transform)),
    transformOrigin: '0 0',
  }
  // With "transform", what stays would be blurred after a zoom; in WebKit with any layer, and the page below it as well.
  const willChange = isWebKit() ? undefined : move ? 'transform' : 'opacity'
  return createPortal(
    <svg
      ref={move && moveInCompositor}
      role="presentation"
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
      className="absolute top-0 left-0 overflow-visible"
      style={{ mixBlendMode: blendMode, willChange, ...moved }}
    >
      <g transform={toCssMatrix(transform)} pointerEvents={move ? 'none' : 'auto'}>
        {children}
      </g>
    </svg>,
    layer,
  )
}

interface LevelProps extends ClipLayerProps {
  /** Those of the page's words lie above all of its markups. */
  readonly of: 'markups' | 'words'
  /** Of the level as a whole with what lies below it */
  readonly blendMode: BlendMode | undefined
}

/** Draws on the page, in page space. Levels of one kind lie over each other in their order. */
function Level({ of, blendMode, children, ...props }: LevelProps) {
  const surface = useGraphics()
  const { [of]: layer } = useContext(HtmlLayersContext)
  const drawings = (
    <ClipLayer {...props}>
      <g style={{ mixBlendMode: blendMode }}>{children}</g>
    </ClipLayer>
  )
  // There, nothing in an SVG element blends with what lies below that: each level is an element of its own.
  if (!isFirefox()) return drawings
  if (!surface || !layer) return null
  const { width, height } = surface.dimensions
  return createPortal(
    <svg
      aria-hidden
      width={width}
      height={height}
      viewBox={`0 0 ${width} ${height}`}
      className="absolute top-0 left-0 overflow-hidden"
      style={{ mixBlendMode: blendMode }}
    >
      <g transform={toCssMatrix(surface.transform)}>{drawings}</g>
    </svg>,
    layer,
  )
}

/** For what stands upright on the displayed page, in the space of the surface instead of the page's own */
function Absolute(props: SVGProps<SVGGElement>) {
  const surface = useGraphics()
  return <g transform={surface ? toCssMatrix(invertMatrix(surface.transform)) : undefined} {...props} />
}

interface LayerProps extends SVGProps<SVGGElement> {
  readonly dimensions: Pick<PageDimensions, 'width' | 'height'>
  readonly pageIndex?: number | undefined
}

/** Hears the pointer everywhere on the page. */
function Layer({ dimensions: { width, height }, pageIndex, children, ...rest }: LayerProps) {
  return (
    <g data-page={pageIndex} {...rest}>
      <Absolute>
        <rect width={width} height={height} fill="transparent" />
      </Absolute>
      {children}
    </g>
  )
}

export const Graphics = Object.assign(PageGraphics, { Absolute, Layer, Overlay, Level, ForeignObject })
