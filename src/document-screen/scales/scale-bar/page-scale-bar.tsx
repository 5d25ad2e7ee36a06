import {
  formatScaleRatioLabel,
  getPresetScale,
  type MeasurementScale,
  SCALE_MAX_PRECISION,
} from '@/annotations/measurement/scales'
import { scaleOfDrawing, withoutSheet } from '@/annotations/measurement/sheet-scales'
import { isFractionalUnit } from '@/annotations/measurement/units'
import { useThrottledViewportScale } from '@/canvas/viewport/current-page'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { DocumentKey, PageKey } from '@/core/values/document-keys'
import { uniqueValues } from '@/core/values/lists'
import { roundTo } from '@/core/values/numbers'
import { getPageDrawings } from '@/documents/store/page-drawings'
import { getSheetScale, type PageScale } from '@/documents/store/page-scales'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { translate } from '@/ui/messages/lookup'
import { scaleBarLength } from './scale-length'
import { SetPageScale } from './set-page-scale'
import { useVisibleScale } from './visible-scale'

const ratioOf = ({ factor, unit, precision }: MeasurementScale): string =>
  formatScaleRatioLabel({ factor, displayUnit: unit, precision }) ?? ''

/** As few as tell it: 1:3.15, 1:12.5, and 1:100 also where somebody has traced 1:99.9. */
function decimalsOfRatio(factor: number): number {
  const larger = Math.max(factor, 1 / factor)
  return [0, 1].find((decimals) => Math.abs(roundTo(larger, 10 ** decimals) / larger - 1) < 2e-3) ?? 2
}

/** 1:12.5 isn't 1:13, however exactly lengths are shown. */
function exactRatioOf(scale: MeasurementScale): string {
  const digits = isFractionalUnit(scale.unit) ? SCALE_MAX_PRECISION : decimalsOfRatio(scale.factor)
  return ratioOf({ ...scale, precision: Math.max(scale.precision, digits) })
}

function pageScaleLabel(scale: PageScale): string {
  const { isImplicit, presetScaleId } = scale
  const ratio = isFractionalUnit(scale.unit) ? ratioOf(scale) : exactRatioOf(scale)
  if (isImplicit) return `${ratio} ${translate('canvas.pageScale.unscaledSuffix')}`
  return getPresetScale(presetScaleId)?.title ?? ratio
}

/** Drawings beside the page's main one may have scales of their own. */
const selectOtherRatios =
  (pageKey: PageKey | undefined) =>
  (state: RootState): string => {
    const scale = getSheetScale(state, pageKey?.pageId)
    if (!scale) return ''
    const { drawings = [] } = getPageDrawings(state, pageKey?.pageId) ?? {}
    const own = exactRatioOf(scale)
    const others = withoutSheet(drawings).map((drawing) => scaleOfDrawing(scale, drawing.scale) ?? drawing.scale)
    return uniqueValues(others.map(exactRatioOf))
      .filter((ratio) => ratio && ratio !== own)
      .join(', ')
  }

const LINE = 1.5
const TICK = 6

/** As on a map */
function MapBar({ scale }: { readonly scale: PageScale }) {
  const bar = scaleBarLength(scale, useThrottledViewportScale(useViewport()))
  if (!bar) return null
  const right = bar.width + LINE / 2
  const bottom = TICK + LINE / 2
  return (
    <span className="hidden items-center gap-2 @min-[280px]:flex">
      <span className="h-4 w-px bg-fore-400" />
      {bar.text}
      <svg aria-hidden width={bar.width + LINE} height={TICK + LINE} className="text-ink-300">
        <path d={`M${LINE / 2} 0V${bottom}H${right}V0`} fill="none" stroke="currentColor" strokeWidth={LINE} />
      </svg>
    </span>
  )
}

const BAR =
  'elevation-sm pointer-events-auto flex h-8 w-fit items-center gap-2 rounded-md bg-back-100 px-2 text-sm whitespace-nowrap text-fore-100 tabular-nums'

/** The scale of the page that the user works on. It shows as much as there is room for; who only reads can't change it. */
export function PageScaleBar({ documentKey }: { readonly documentKey: DocumentKey }) {
  const { pageKey, scale } = useVisibleScale(useViewport(), documentKey)
  const canMarkup = can('document/markup', useStoreSelector(getDocumentRole(documentKey)))
  const others = useStoreSelector(selectOtherRatios(pageKey))
  if (!pageKey || !scale) return null
  const label = pageScaleLabel(scale)
  const warning = others && `Other parts of the page have ${others}`
  const icon = <QlIcon icon={ICON_DEFINITIONS.calibration} width={16} />
  const tooltip = (
    <>
      Set page scale
      <span className="block font-normal text-fore-200">{label}</span>
      {warning && <span className="block font-normal text-fore-200">{warning}</span>}
    </>
  )
  const elsewhere = others && (
    <span className="inline-block max-w-40 truncate align-bottom text-fore-200">(elsewhere {others})</span>
  )
  return (
    <div className="pointer-events-none @container min-w-10 flex-1">
      {canMarkup ? (
        <SetPageScale
          pageKey={pageKey}
          tooltip={tooltip}
          aria-label={['Set page scale', [label, warning].filter(Boolean).join('. ')].filter(Boolean).join(': ')}
          className={BAR}
        >
          {icon}
          <span className="hidden @min-[230px]:inline">
            {label} {elsewhere}
          </span>
          <MapBar scale={scale} />
        </SetPageScale>
      ) : (
        <div className={BAR} title={warning}>
          {icon}
          {label} {elsewhere}
          <MapBar scale={scale} />
        </div>
      )}
    </div>
  )
}
