import { recolorAnnotation } from '@/annotations/recolor'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { pathBounds } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { rectCenter, rectHeight, rectWidth } from '@/core/geometry/rectangles'
import { useStoreSelector } from '@/core/store/access'
import { isVisibleColor } from '@/core/values/colors'
import { getChosenSignature, type Signature } from '@/sync/signatures'
import { placeUpright } from '../interaction/placing'
import { annotationsBoundingBox } from '../renderers/annotation-bounds'
import { useDragAndDrop, useQuickClick } from '../viewport/pointer-surface/playground'
import { Creation, dragToCreate, MIN_DRAG, useCreation } from './creation'
import { useHangingMarkups } from './hanging-markups'
import { drawRectangle } from './rectangle'
import { type PageToolProps, usePageTool } from './tool-base'

declare global {
  interface WindowEventMap {
    /** There is nothing to place yet. */
    openNewSignature: CustomEvent<ToolDefinition>
  }
}

/** The larger side of a signature that is placed by a click, in points of the displayed page */
const CLICK_SIZE = 80
/** In pixels: a smaller one couldn't be found again. */
const SMALLEST_SIZE = 20

const SIGNATURE_KEYS = ['fill', 'stroke', 'matrix', 'geometry', 'strokeWidth', 'fillOpacity', 'strokeOpacity'] as const

/** How the signature is drawn belongs to it; the tool only may give it another colour. */
function lookOf({ annotation }: Signature, color: string | undefined): Partial<AnnotationRecord> {
  const look = isVisibleColor(color) ? recolorAnnotation(annotation, color) : annotation
  return Object.fromEntries(SIGNATURE_KEYS.map((key) => [key, look[key]]))
}

/** A click places the chosen signature; a drag says how large it is. */
export function SignatureTool(page: PageToolProps) {
  const used = usePageTool(page, { leaveEscape: true })
  const creation = useCreation(used)
  const { tool, surface, viewport } = used
  const { dimensions } = page
  const signature = useStoreSelector(getChosenSignature(tool))

  const place = (at: PagePoint, sizeOf: (width: number, height: number) => number): AnnotationRecord | null => {
    if (!signature || !page.canMarkup) return null
    const drawn = creation.createAnnotation(undefined, {
      ...lookOf(signature, tool.color),
      type: 'ink',
      subtype: 'signature',
    })
    const box = annotationsBoundingBox([drawn])
    if (!box) return null
    const scale = sizeOf(rectWidth(box), rectHeight(box))
    return placeUpright([drawn], { at, turns: dimensions.turns, scale, withProperties: true })?.[0] ?? null
  }
  const clickSize = (width: number, height: number) => CLICK_SIZE / (Math.max(width, height) * dimensions.pageScale)
  const hang = (at: PagePoint) => {
    const placed = place(at, clickSize)
    return placed && [placed]
  }

  /** On a turned page, the box lies on its side as well. */
  const fitInto = (path: Parameters<typeof pathBounds>[0]): AnnotationRecord => {
    const box = pathBounds(path)
    const sides = [rectWidth(box), rectHeight(box)]
    const [boxWidth = 0, boxHeight = 0] = dimensions.turns % 2 ? sides.toReversed() : sides
    const fitted = place(rectCenter(box), (width, height) => {
      const scale = Math.min(boxWidth / width, boxHeight / height)
      const shown = Math.max(width, height) * scale * dimensions.pageScale * (viewport?.getScale() ?? 1)
      return scale * Math.max(1, SMALLEST_SIZE / shown)
    })
    return fitted ?? normalizeAnnotation({ type: 'ink' })
  }
  const askForSignature = () =>
    // The press that asks must not close the dialog again.
    void setTimeout(() => window.dispatchEvent(new CustomEvent('openNewSignature', { detail: tool as ToolDefinition })))

  useHangingMarkups(used, creation, hang, [signature, tool.color].join())
  useDragAndDrop(
    surface,
    (start) =>
      signature
        ? dragToCreate(creation, drawRectangle(start, used), fitInto, { noSelect: true })
        : { move: () => undefined, commit: askForSignature, cancel: () => undefined },
    { minDelta: MIN_DRAG },
  )
  useQuickClick(
    surface,
    (point) => {
      if (!page.canMarkup) return
      if (signature) creation.onAnnotationCreate(place(point, clickSize), { noSelect: true }).catch(reportError)
      else askForSignature()
    },
    { button: 'left', minDelta: MIN_DRAG },
  )
  return <Creation tool={used} noIcon noCustomCursor={signature ? 'none' : undefined} noCursorWhileDragging />
}
