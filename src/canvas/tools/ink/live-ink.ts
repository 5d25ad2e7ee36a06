import { createCanvasBrush } from '@/annotations/geometry/ink-canvas'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { ToolSettings } from '@/annotations/tool-styles'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { composeMatrices, type Matrix2D, uniformScaleMatrix } from '@/core/geometry/matrices'
import type { Polygons } from '@/core/geometry/polygons'
import { tellSuccess, tellUser } from '@/core/storage/tell-user'
import { strokeAsFill } from '../../interaction/new-annotations'
import type { DragGesture } from '../../viewport/pointer-surface/gestures'
import type { PointerSurface } from '../../viewport/pointer-surface/pointer-surface'
import { screenPixel } from '../../viewport/thin-lines'
import type { ViewportInstance } from '../../viewport/viewport-instance'
import { type InkSheet, inkSheets } from './ink-sheet'
import { LiveStroke, type StrokeBrushes } from './live-stroke'
import { inkStrokeShape, type PenShape } from './pen-shape'
import { addPendingInkStroke } from './pending-strokes'

/** A line along the stroke's edge */
export interface InkBorder {
  readonly side: 'inside' | 'center' | 'outside'
  readonly color: string
  readonly width: number
}

export interface InkHost {
  readonly tool: ToolSettings
  readonly dimensions: PageDimensions
  readonly viewport: ViewportInstance | null
  readonly getPage: () => Element | null | undefined
  readonly inkType?: 'tape' | undefined
  readonly inkStroke?: InkBorder | undefined
  /** The pen is as wide at every zoom, like an eraser. */
  readonly inkScaleOff?: boolean | undefined
  /** Where the page isn't shown at the scale of its element */
  readonly getScale?: (() => number) | undefined
  /** After every event that was drawn */
  readonly onInkUpdate?: ((stroke: LiveStroke) => void) | undefined
  /** With the outline in page space. The drawing stays in view until it resolves. */
  readonly onInkEnd: (outline: Polygons) => unknown
}

/** Pixels along either axis, wider than a hand slips */
const LONG_STROKE = 48

const NO_BORDER = { body: 0, border: 0 }

/** By how much the brushes are wider than the pen */
function borderWidths({ side, width }: InkBorder): typeof NO_BORDER {
  switch (side) {
    case 'center':
      return { body: -width / 2, border: width / 2 }
    case 'outside':
      return { body: 0, border: width }
    case 'inside':
      return { body: -width, border: 0 }
    default:
      throw new UnexpectedError('Unreachable').withData({ side: side satisfies never })
  }
}

/** As the finished stroke, it is as wide as a pixel at least. */
function seenShape(shape: PenShape): PenShape {
  if (shape.type !== 'ellipse') return shape
  const radius = screenPixel(1) / 2
  return { ...shape, radiusX: Math.max(shape.radiusX, radius), radiusY: Math.max(shape.radiusY, radius) }
}

function takeBrushes(sheet: InkSheet, page: DOMRect, shape: PenShape, color: string, host: InkHost): StrokeBrushes {
  const { inkStroke, viewport } = host
  const widths = inkStroke ? borderWidths(inkStroke) : NO_BORDER
  const takeBrush = (name: string, fill: string, inflate: number) => {
    const context = sheet.nextLayer(page, viewport)
    UnexpectedError.assert(context, `Could not get ${name} canvas`)
    return Object.assign(createCanvasBrush(context, seenShape(shape), fill), { inflate })
  }
  // The lowest first
  const border = inkStroke && takeBrush('back stroke', inkStroke.color, widths.border)
  return { border, body: takeBrush('back', color, widths.body), tail: takeBrush('front', color, widths.body) }
}

/** The drawing stays in view, and whoever closes the page is warned, until the stroke is kept for good. */
async function commitLiveStroke(stroke: LiveStroke, drawn: InkSheet, page: Element, toPage: Matrix2D, host: InkHost) {
  const stopWaiting = addPendingInkStroke()
  const sheet = inkSheets.whileWaiting(drawn, stroke.box)
  const stopFollowing = sheet.followViewportWhileInking(page, host.viewport)
  try {
    await host.onInkEnd(await stroke.finish(toPage))
    tellSuccess('ink')
  } catch (failure) {
    reportError(failure)
    tellUser('Your last stroke could not be kept. Please draw it again.', 'ink')
  } finally {
    stopWaiting()
    stopFollowing()
    inkSheets.giveBack(sheet)
  }
}

/** Puts the pen down. */
export function beginLiveStroke(surface: PointerSurface, press: PointerEvent, host: InkHost): DragGesture {
  const { dimensions, viewport, inkType, inkScaleOff } = host
  const page = host.getPage()
  UnexpectedError.assert(page, 'Failed to start ink stroke')
  const place = page.getBoundingClientRect()
  const scale = host.getScale?.() ?? (place.width / dimensions.width || 1)
  const { fill, fillOpacity } = strokeAsFill(host.tool, true)
  UnexpectedError.assert(fill, 'No fill color')

  const shape = inkStrokeShape(host.tool, inkScaleOff ? 1 : scale, inkType)
  const sheet = inkSheets.take()
  sheet.prepare({ blendMode: host.tool.blendMode, opacity: fillOpacity ?? 1 })
  const stroke = new LiveStroke(press, place, shape, takeBrushes(sheet, place, shape, fill, host))
  // A finger may be the first of two, and a press on a tape may be a click.
  sheet.isVisible = press.pointerType !== 'touch' && !inkType
  const releaseViewport = viewport?.blockTransform()

  // Browsers that also tell of every single sample place it wrongly in a scaled frame; the moves hold all of them.
  const draw = (event: PointerEvent) => {
    if (event.pointerId !== press.pointerId) return
    stroke.continueLiveStroke(event)
    if (surface.dragAndDropBeyondThreshold) sheet.isVisible = true
    host.onInkUpdate?.(stroke)
  }
  const commit = (release?: PointerEvent) => {
    releaseViewport?.()
    stroke.lift(release)
    const toPage = composeMatrices<string, 'page'>(uniformScaleMatrix(1 / scale), dimensions.inverseMatrix)
    void commitLiveStroke(stroke, sheet, page, toPage, host)
  }
  const cancel = () => {
    releaseViewport?.()
    stroke.cancel()
    inkSheets.giveBack(sheet)
  }
  return {
    move: ({ event }) => event instanceof PointerEvent && draw(event),
    commit: () => commit(surface.lastUpEvent),
    cancel,
    // Whatever takes the pen away, what it has drawn stays. A second finger wants to zoom instead, and a hand that lies down
    // before its pen draws nothing but a short line.
    interrupt(why) {
      const { left, top, right, bottom } = stroke.box
      const isLong = Math.max(right - left, bottom - top) > LONG_STROKE
      if (press.pointerType !== 'touch' || (why === 'taken' && isLong)) commit()
      else cancel()
    },
  }
}
