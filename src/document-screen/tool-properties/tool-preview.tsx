/*
 * Draws a small sample of what a tool produces. ToolPreview first caps the line width, then
 * useSample turns the capped tool into an annotation: the stamp's own for a stamp, otherwise one
 * from buildToolPreviewAnnotation, with a simplified scale if it measures. AnnotationPreview draws
 * the result; tools without a sample show their icon instead. The page in view matters only for
 * finding the measurement scale, and usePageIdInView serves other panels as well.
 */
import { useMemo } from 'react'
import { getMeasurementUnit } from '@/account/settings'
import { isMeasurementType } from '@/annotations/kinds'
import type { MeasurementScale } from '@/annotations/measurement/scales'
import { pspToUnit } from '@/annotations/measurement/units'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { getToolAnnotationStyle } from '@/annotations/tool-styles'
import { isAnnotationType } from '@/annotations/vocabulary'
import { ToolIcon } from '@/canvas/interaction/tool-icons'
import { AnnotationPreview } from '@/canvas/renderers/annotation-preview'
import { stampForTool } from '@/canvas/toolbox/stamps'
import { useCurrentPageIndex } from '@/canvas/viewport/current-page'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { resolveScale } from '@/documents/store/page-scales'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { translate } from '@/ui/messages/lookup'
import { previewShape } from './preview-geometry'

/** The widest lines of which a picture this small still tells something */
const WIDEST_LINES: Readonly<Record<string, number>> = {
  ink: 64,
  tape: 128,
  line: 7,
  length: 15,
  rectangle: 20,
  polygon: 30,
  polyLength: 8,
  rectangleArea: 64,
  callout: 40,
  polyLine: 9,
}
const WIDEST_OTHERS = 50
/**
 * A type missing from the table, or no type at all, gets 50.
 */
const widestLine = (type = '') => WIDEST_LINES[type] ?? WIDEST_OTHERS

/** They mark words, so the sample has some. */
const MARKS_WORDS: ReadonlySet<string> = new Set([
  'tape',
  'hyperlink',
  'highlighter',
  'textStrike',
  'textSquiggly',
  'textUnderline',
  'textHighlight',
])

/** A markup as the tool would draw it, to be shown on its own */
function buildToolPreviewAnnotation(
  tool: ToolDefinition,
  userUnit: Parameters<typeof getToolAnnotationStyle>[1],
): AnnotationRecord | null {
  if (!isAnnotationType(tool.type)) return null
  // Widths are compressed so that thick lines still fit: a strokeWidth of 1 is drawn as 0.5 +
  // 10/32, about 0.81, and one of 64 as 0.5 + 20 = 20.5.
  const width = (tool.strokeWidth ?? 1) / 32
  // The order of the spreads counts. The fixed fields replace what the tool's style says, and
  // previewShape comes last, so whatever it returns wins over both.
  return normalizeAnnotation({
    ...getToolAnnotationStyle(tool, userUnit),
    id: 'tool-preview',
    type: tool.type,
    zOrder: 0,
    pageId: 'stub',
    matrix: IDENTITY_MATRIX,
    strokeWidth: 0.5 + 10 * width,
    ...previewShape(width, tool),
  })
}

/** The caption tells half of the sample's length, in the page's unit and without decimals: a number of the usual size. */
const sampleScale = (scale: MeasurementScale): MeasurementScale => ({
  ...scale,
  factor: 0.5 / pspToUnit(1, scale.unit),
  pointsPerUnit: 1,
  precision: 0,
})

/** Wider than any panel */
const SAMPLE_WIDTH = 480

interface PreviewProps {
  readonly tool: ToolDefinition
  readonly documentKey: DocumentKey | null
  readonly height: number
}

/**
 * The flip turns (49, -49) into (49, 49) and mirrors the letters, which makes them upright only
 * where the surrounding drawing has its y axis upwards. Anchor and baseline centre the words on
 * that point.
 */
function SampleWords() {
  return (
    <text
      x={49}
      y={-49}
      transform="scale(1 -1)"
      fontSize={22}
      fontWeight={600}
      fontFamily='"Inter", Helvetica, Arial, sans-serif'
      textAnchor="middle"
      dominantBaseline="central"
      fill="#8d95a3"
    >
      Sample Text
    </text>
  )
}

/** The page on which the tool will be used, as far as can be told */
export function usePageIdInView(documentKey: DocumentKey | null): string | undefined {
  const index = useCurrentPageIndex(useViewport())
  // Without a document the selector gives null, and without a page at that index undefined; the
  // fallback makes both undefined, as the return type asks.
  return (
    useStoreSelector((state) => documentKey && getPageAtIndex(documentKey.documentId, index)(state)?.id) ?? undefined
  )
}

function useSample(tool: ToolDefinition, documentKey: DocumentKey | null): AnnotationRecord | null {
  const pageId = usePageIdInView(documentKey)
  const unit = useStoreSelector(getMeasurementUnit)
  // Tools other than stamps select undefined. A stamp that isn't found does so too, and then falls
  // through to the generic sample.
  const stamp = useStoreSelector((state) => (tool.name === 'stamp' ? stampForTool(state, tool)?.annotation : undefined))
  // Null means that the sample keeps the scale it has: there is no document, or the tool doesn't
  // measure.
  const scale = useStoreSelector((state) => {
    if (!documentKey || !isMeasurementType(tool.type)) return null
    return resolveScale(state, { pageId })
  })
  return useMemo(() => {
    if (stamp) return stamp
    const sample = buildToolPreviewAnnotation(tool, unit)
    // A scale is only replaced, not added: a sample without one stays as it was built.
    return sample?.scale && scale ? { ...sample, scale: sampleScale(scale) } : sample
  }, [tool, unit, stamp, scale])
}

/** What the tool in hand will draw on paper */
export function ToolPreview({ tool, documentKey, height }: PreviewProps) {
  const limit = widestLine(tool.type)
  // Exactly the limit still counts as fitting: ink of 64 is drawn as it is, ink of 65 is drawn as
  // 64 with the notice on top. Text is exempt.
  const isTooWide = tool.type !== 'text' && (tool.strokeWidth ?? 0) > limit
  // Memoised because useSample rebuilds its annotation whenever the tool object changes; a fresh
  // copy on each render would defeat that.
  const shown = useMemo(() => (isTooWide ? { ...tool, strokeWidth: limit } : tool), [tool, isTooWide, limit])
  const sample = useSample(shown, documentKey)
  // Image and markupLibrary show their icon even if a sample could be built. The hooks above run
  // regardless, as React needs them in the same order on each render.
  const isDrawn = tool.isForAnnotation && tool.name !== 'image' && tool.name !== 'markupLibrary'
  return (
    <div
      className="pointer-events-none relative flex w-full items-center justify-center overflow-hidden rounded-md bg-white"
      style={{ height }}
    >
      {isDrawn && sample ? (
        <AnnotationPreview
          annotation={sample}
          // Samples reach beyond their square, as far as the panel is wide.
          width={SAMPLE_WIDTH}
          height={height}
          className="shrink-0"
          center={tool.name === 'stamp'}
          padding={tool.name === 'stamp' ? 12 : 0}
          prefix={MARKS_WORDS.has(tool.name) ? <SampleWords /> : undefined}
        />
      ) : (
        <ToolIcon tool={tool} size={40} />
      )}
      {isTooWide && (
        <div className="absolute inset-x-0 top-2 flex flex-col items-center text-fore-100">
          <span className="rounded-sm bg-back-100 px-1 text-sm font-bold">
            {translate('canvas.toolProp.preview.oversize.title')}
          </span>
          <span className="rounded-sm bg-back-100 px-1 text-xs text-fore-200">
            {translate('canvas.toolProp.preview.oversize.description')}
          </span>
        </div>
      )}
    </div>
  )
}
