import { getMeasurementUnit } from '@/account/settings'
import { setPageLookup } from '@/annotations/measurement/page-lookup'
import {
  type Calibration,
  getPresetScale,
  IMPERIAL_IDENTITY,
  METRIC_IDENTITY,
  type MeasurementScale,
  PAGE_SCALE_STORE_KEY,
  type PageDrawings,
  scaleFactor,
} from '@/annotations/measurement/scales'
import { findMeasured, type SheetScales, scaleOfDrawing, sheetScalesOf } from '@/annotations/measurement/sheet-scales'
import {
  convertLength,
  decimalEquivalentUnit,
  depthUnits,
  isImperialUnit,
  isUnitless,
  pdfUnitFromApi,
  pdfUnitToApi,
  type UnitId,
} from '@/annotations/measurement/units'
import type { AnnotationRecord } from '@/annotations/records'
import { memoizePairs } from '@/core/async/calls'
import { registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { checked, likeStart, soundRecords } from '@/core/store/stored-values'
import { hasFields, isNumber, isText } from '@/core/values/checks'
import { type DocumentKey, isMultiBookPartKey, isPdfDocumentKey, MULTI_BOOK } from '@/core/values/document-keys'
import { roundTo } from '@/core/values/numbers'
import { isPlainObject, ownValue, withoutKeys } from '@/core/values/records'
import { isCloudDocument } from './document-records'
import {
  dropDocumentState,
  getDocumentById,
  offloadData,
  removeDocument,
  restoreData,
  takeDataFromDocument,
} from './documents-slice'
import { getPageDrawings } from './page-drawings'
import { deletePages, documentsPagesSlice, getDocumentPageIds, getPageById } from './pages-slice'

type ById<T> = Readonly<Record<string, T>>

/** A scale that was chosen by hand or from the presets, as lists of scales remember it. */
export interface ScaleChoice extends MeasurementScale {
  readonly kind?: 'preset' | 'custom'
  readonly presetScaleId?: string | null
}

export interface PageScale extends ScaleChoice {
  readonly documentId: string
  readonly pageId: string
  /** By a user, and not by the file: then the file's own measurements follow it, too. */
  readonly isChosen?: boolean
  /** On a page with several drawings */
  readonly sheet?: SheetScales | undefined
  readonly rowVersion?: unknown
}

type PageScaleFields = Omit<PageScale, 'documentId' | 'pageId'>
const isWholeScale = (change: ScaleChange): change is PageScaleFields => 'factor' in change

interface PageScalesState {
  readonly entries: ById<PageScale>
  /** Offered where nothing else applies. */
  readonly defaultScale: ScaleChoice | null
  /** Newest first. */
  readonly recentScales: readonly ScaleChoice[]
  /** Chosen for the next measurements of a document, until its page has a scale of its own. */
  readonly pendingScales: ById<ScaleChoice>
}

declare module '@/core/store/root-state' {
  interface RootState {
    [PAGE_SCALE_STORE_KEY]?: PageScalesState
    /** Scales of server documents: by book, revision and id. */
    canvasScales?: ById<ById<ById<MeasurementScale>>>
  }
}

registerStartValue('canvasScales', undefined, { persist: true, reach: 'window' })

const MAX_RECENT_SCALES = 5

const initialState: PageScalesState = { entries: {}, defaultScale: null, recentScales: [], pendingScales: {} }

const withKind = (scale: ScaleChoice): ScaleChoice => ({
  ...scale,
  kind: scale.kind ?? ('presetScaleId' in scale ? 'preset' : 'custom'),
})

const isShowable = hasFields({ precision: isNumber })
const isPageScale = hasFields({ documentId: isText, pageId: isText, factor: isNumber, unit: isText })

export const documentCalibrations = defineStore(store, {
  key: PAGE_SCALE_STORE_KEY,
  initialState,
  reach: 'windows',
  persist: {
    load(stored) {
      const { entries, defaultScale, recentScales } = likeStart(initialState, stored)
      return {
        entries: soundRecords(entries, checked<PageScale>(isPageScale)),
        // Earlier versions kept defaults that can't be shown.
        defaultScale: isShowable(defaultScale) ? withKind(defaultScale as ScaleChoice) : null,
        recentScales: recentScales.filter(isPlainObject).map(withKind),
        pendingScales: {},
      }
    },
  },
})

const getState = documentCalibrations.getState

// ---- the scale that a measurement uses ----

/** By page */
export const getPageScales = (state: RootState): ById<PageScale> => getState(state).entries

export const getPageScale = (state: RootState, pageId: string | undefined): PageScale | undefined =>
  ownValue(getState(state).entries, pageId)

export const defaultIdentityScale = (state: RootState): MeasurementScale =>
  isImperialUnit(getMeasurementUnit(state)) ? IMPERIAL_IDENTITY : METRIC_IDENTITY

interface ScalePlace {
  readonly pageId?: string
}

const inLargerUnits = new WeakMap<MeasurementScale, Map<number, MeasurementScale>>()

/** A scale as it holds on the page, whose units may be larger than points. The same one each time. */
export function inUnitsOfPage<Scale extends MeasurementScale>(
  state: RootState,
  pageId: string | undefined,
  scale: Scale,
): Scale {
  const pointsPerUnit = pageId && getPageById(pageId)(state)?.dimensions?.pointsPerUnit
  if (!pointsPerUnit) return scale
  const known = inLargerUnits.get(scale) ?? new Map<number, MeasurementScale>()
  const found = known.get(pointsPerUnit) ?? { ...scale, pointsPerUnit }
  inLargerUnits.set(scale, known.set(pointsPerUnit, found))
  return found as Scale
}

function mainScale(state: RootState, pageId: string | undefined): MeasurementScale | undefined {
  const scale = getPageScale(state, pageId)
  const onSheet = scale?.sheet?.given && getSheetScale(state, pageId)
  return (onSheet?.sheet && scaleOfDrawing(onSheet, onSheet.sheet.largest)) ?? scale
}

/** A preset that the markup names, else the page's scale, else 1:1. */
export const resolveScale = (state: RootState, place?: ScalePlace, scaleId?: string | null): MeasurementScale =>
  inUnitsOfPage(
    state,
    place?.pageId,
    getPresetScale(scaleId) ?? mainScale(state, place?.pageId) ?? defaultIdentityScale(state),
  )

const withSheet = memoizePairs((scale: PageScale, { drawings }: PageDrawings) => ({
  ...scale,
  sheet: sheetScalesOf(scale, drawings),
}))

/** The page's scale with what it means for each drawing there */
export function getSheetScale(state: RootState, pageId: string | undefined): PageScale | undefined {
  const scale = getPageScale(state, pageId)
  const drawings = getPageDrawings(state, pageId)
  return scale?.isChosen && drawings ? withSheet(scale, drawings) : scale
}

/** Depths are given as the page is measured. Where nobody has said how, or not in a unit for depths, the user's own holds. */
export function getUsualDepthUnit(state: RootState, pageId: string | undefined): UnitId {
  const scale = getPageScale(state, pageId)
  return scale && !scale.isImplicit && depthUnits.includes(scale.unit) ? scale.unit : getMeasurementUnit(state)
}

type Measurement = Pick<Partial<AnnotationRecord>, 'pageId' | 'scaleId' | 'scale'>

/**
 * What was measured in a file brings its scale along, and follows the page once a user has chosen a scale for that: on
 * a page with several drawings, as its own one does.
 */
export function scaleOfMeasurement(state: RootState, { pageId, scaleId, scale }: Measurement): MeasurementScale {
  if (!scale || (!scale.isOfDetail && getPageScale(state, pageId)?.isChosen)) {
    return resolveScale(state, { pageId }, scaleId)
  }
  if (!scale.isOfDetail) return inUnitsOfPage(state, pageId, scale)
  const { drawings } = getPageDrawings(state, pageId) ?? {}
  const sheet = drawings?.length === 0 ? getPageScale(state, pageId) : getSheetScale(state, pageId)
  // An earlier version took for details what are none. What somebody has calibrated there keeps its numbers.
  if (drawings?.length === 0 && !sheet?.sheet?.calibrated?.[scale.id]) return resolveScale(state, { pageId }, scaleId)
  const drawn = findMeasured(drawings ?? [], scale)?.scale ?? scale
  return inUnitsOfPage(state, pageId, (sheet && scaleOfDrawing(sheet, drawn)) ?? drawn)
}

export function getBookScale(
  state: RootState,
  key: DocumentKey | null | undefined,
  scaleId: string | null | undefined,
): MeasurementScale | undefined {
  if (!scaleId || !key || !('bookId' in key)) return undefined
  return state.canvasScales?.[key.bookId]?.[key.rev]?.[scaleId]
}

setPageLookup({
  getScale: (place) => scaleOfMeasurement(store.getState(), place),
  getTurns: (pageId) => (pageId ? getPageById(pageId)(store.getState())?.dimensions?.turns : undefined),
})

/** A scale as forms show it: so much on the paper is so much in the world. */
export interface ScaleSettings extends Calibration {
  readonly displayUnit: UnitId
  readonly precision: number
  readonly presetScaleId?: string | null | undefined
}

/**
 * Files and earlier versions know a factor alone, or say it of a point, in which nobody measures: then one unit of the
 * paper is said to be so much in the world.
 */
export function normalizeScaleSettings(scale: ScaleChoice): ScaleSettings {
  const { fromValue, fromUnit, toValue, toUnit, displayUnit, factor, unit, precision, presetScaleId } = scale
  if (fromValue && fromUnit && fromUnit !== 'pt' && toValue && toUnit) {
    return { fromValue, fromUnit, toValue, toUnit, displayUnit: displayUnit ?? toUnit, precision, presetScaleId }
  }
  const paperUnit = isImperialUnit(unit) ? 'in' : 'mm'
  const length = convertLength(factor, { fromUnit: paperUnit, toUnit: unit })
  return {
    fromValue: 1,
    fromUnit: paperUnit,
    // Without the noise of the conversion
    toValue: Number(length.toPrecision(12)),
    toUnit: unit,
    displayUnit: unit,
    precision,
  }
}

// ---- choosing scales ----

export const getDefaultScale = (state: RootState): ScaleChoice | null => getState(state).defaultScale
export const getRecentScales = (state: RootState): readonly ScaleChoice[] => getState(state).recentScales

/** All documents of a combined view share one pending scale. */
const pendingScaleKey = (key: DocumentKey): string => (isMultiBookPartKey(key) ? MULTI_BOOK : key.documentId)

export const getPendingScale =
  (key: DocumentKey) =>
  (state: RootState): ScaleChoice | null =>
    getState(state).pendingScales[pendingScaleKey(key)] ?? null

export const getPendingOrDefaultScale =
  (key: DocumentKey) =>
  (state: RootState): ScaleChoice | null =>
    getPendingScale(key)(state) ?? getDefaultScale(state)

const sameLength = (a: number | undefined, b: number | undefined) => roundTo(a ?? 0, 1e4) === roundTo(b ?? 0, 1e4)

export function isSameScale(a: ScaleChoice, b: ScaleChoice): boolean {
  if (a.kind === 'preset' || b.kind === 'preset') return a.kind === b.kind && a.presetScaleId === b.presetScaleId
  return (
    a.fromUnit === b.fromUnit &&
    a.toUnit === b.toUnit &&
    sameLength(a.fromValue, b.fromValue) &&
    sameLength(a.toValue, b.toValue)
  )
}

export const addRecentScale = documentCalibrations.defineSliceAction('addRecentScale', (state, scale: ScaleChoice) =>
  state.recentScales.some((recent) => isSameScale(recent, scale))
    ? state
    : { ...state, recentScales: [scale, ...state.recentScales].slice(0, MAX_RECENT_SCALES) },
)

export const setDefaultScale = documentCalibrations.defineSetterAction('setDefaultScale', 'defaultScale')

const setPendingScale = documentCalibrations.defineSliceAction(
  'setPendingScale',
  (state, documentId: string, scale: ScaleChoice) => ({
    ...state,
    pendingScales: { ...state.pendingScales, [documentId]: scale },
  }),
  { noBroadcast: true },
)

const deletePendingScale = documentCalibrations.defineSliceAction(
  'deletePendingScale',
  (state, documentId: string) => ({ ...state, pendingScales: withoutKeys(state.pendingScales, [documentId]) }),
  { noBroadcast: true },
)

export const setPendingScaleFor = (key: DocumentKey, scale: ScaleChoice) => setPendingScale(pendingScaleKey(key), scale)
export const clearPendingScaleFor = (key: DocumentKey) => deletePendingScale(pendingScaleKey(key))

const withScales = (state: PageScalesState, scales: readonly PageScale[]): PageScalesState =>
  scales.length === 0
    ? state
    : { ...state, entries: { ...state.entries, ...Object.fromEntries(scales.map((scale) => [scale.pageId, scale])) } }

/** What holds for these pages now. At once: thousands of pages get a scale together. */
export const setPageScales = documentCalibrations.defineSliceAction('set', withScales)

/** A whole scale is another one; a part changes only itself, where there is a scale. */
type ScaleChange = PageScaleFields | Partial<PageScaleFields>

/** Changes the scales of pages of this device, as the server does it for its own. */
export const changePageScales = documentCalibrations.defineSliceAction(
  'change',
  (state, documentId: string, pageIds: readonly string[], change: ScaleChange) => {
    const changed = pageIds.flatMap((pageId): PageScale[] => {
      const known = ownValue(state.entries, pageId)
      if (!isWholeScale(change)) return known ? [{ ...known, ...change }] : []
      // What nobody has chosen only fills an empty place: somebody may have given the page a scale just now.
      return known && !change.isChosen ? [] : [{ ...change, documentId, pageId }]
    })
    return withScales(state, changed)
  },
)
export const removePageScales = documentCalibrations.defineSliceAction(
  'remove',
  (state, pageIds: readonly string[]) => ({
    ...state,
    entries: withoutKeys(state.entries, pageIds),
  }),
)

// ---- documents that go ----

const withoutDocument = (state: PageScalesState, documentId: string): PageScalesState => ({
  ...state,
  entries: Object.fromEntries(Object.entries(state.entries).filter(([, scale]) => scale?.documentId !== documentId)),
})

documentCalibrations.handleExternalAction(
  offloadData,
  documentCalibrations.mapState((state, key) => withoutDocument(state, key.documentId)),
)
for (const action of [removeDocument, dropDocumentState]) {
  documentCalibrations.handleExternalAction(action, documentCalibrations.mapState(withoutDocument))
}

documentsPagesSlice.handleExternalAction(deletePages, (root, _documentId, pageIds) =>
  documentCalibrations.mapState((state) => ({ ...state, entries: withoutKeys(state.entries, pageIds) }))(root),
)

/** Those that have one */
export const scalesOfPages =
  (pageIds: readonly string[]) =>
  (state: RootState): ById<PageScale> =>
    Object.fromEntries(
      pageIds.flatMap((pageId) => {
        const scale = getPageScale(state, pageId)
        return scale ? [[pageId, scale]] : []
      }),
    )

/** The scales of a cloud document are fetched. */
const isLocal = (root: RootState, key: DocumentKey): boolean => {
  const document = isPdfDocumentKey(key) ? getDocumentById(key.documentId)(root) : null
  return document !== null && !isCloudDocument(document)
}

documentCalibrations.handleExternalAction(restoreData, (root, key, { calibrations = {} }) =>
  isLocal(root, key) ? documentCalibrations.mapState(withScales)(root, Object.values(calibrations)) : root,
)

// The pages' slice has made the records of the pages: it stands below this one and answers first.
documentCalibrations.handleExternalAction(takeDataFromDocument, (root, key, { pages }) => {
  if (!isLocal(root, key)) return root
  const { documentId } = key
  const scales = getDocumentPageIds(documentId)(root).flatMap((pageId, index) => {
    const calibrations = pages[index]?.calibrations
    return calibrations && !getPageScale(root, pageId) ? [{ ...calibrations, pageId, documentId }] : []
  })
  return documentCalibrations.mapState(withScales)(root, scales)
})

// ---- the server's form ----

/** The scale of a page as the server takes it; units have the engine's names. */
export interface CalibrationRecord {
  readonly id?: string
  readonly title?: string
  readonly precision: number
  readonly fromValue: number
  readonly fromUnit?: string
  readonly toValue: number
  readonly toUnit?: string
  readonly displayUnit?: string
  readonly isImplicit?: boolean
  readonly isChosen?: boolean
  readonly sheet?: SheetScales | undefined
}

/** The fields of a page's scale that a calibration says. */
export function fromApiCalibration(record: CalibrationRecord) {
  const unitOf = (name = 'pt') => pdfUnitFromApi(name) ?? (isUnitless(name) ? (name as UnitId) : 'pt')
  const { fromValue, toValue } = record
  const fromUnit = unitOf(record.fromUnit)
  const toUnit = unitOf(record.toUnit)
  const displayUnit = unitOf(record.displayUnit ?? record.toUnit)
  const factor = scaleFactor({ fromValue, fromUnit, toValue, toUnit })
  // Earlier versions didn't say it.
  const isChosen = record.isChosen ?? !record.isImplicit
  return { unit: displayUnit, factor, ...record, fromUnit, toUnit, displayUnit, isChosen }
}

export interface CalibrationInput {
  readonly precision: number
  readonly fromValue: number
  readonly fromUnit: UnitId
  readonly toValue: number | string
  readonly toUnit: UnitId
  readonly displayUnit?: UnitId
  readonly isImplicit?: boolean
  readonly isChosen?: boolean
  readonly sheet?: SheetScales | undefined
}

/** Files may measure without a unit. */
const unitToApi = (unit: UnitId) => (isUnitless(unit) ? unit : pdfUnitToApi(unit))

/** Lengths go out as numbers, so their unit is never a fractional one; only what is shown may be. */
export const toApiCalibration = <Scale extends CalibrationInput>(scale: Scale) => ({
  ...scale,
  fromUnit: unitToApi(scale.fromUnit),
  toValue: Number(scale.toValue),
  toUnit: unitToApi(decimalEquivalentUnit(scale.toUnit)),
  displayUnit: unitToApi(scale.displayUnit ?? scale.toUnit),
})
