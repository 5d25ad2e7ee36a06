import type { MeasurementScale } from '@/annotations/measurement/scales'
import { pspToUnit } from '@/annotations/measurement/units'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { PageKey } from '@/core/values/document-keys'
import { calibrationPath, calibrationsPath } from '@/services/endpoints'
import { httpGet, httpPut } from '@/services/http-client'
import { isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import {
  type CalibrationInput,
  type CalibrationRecord,
  fromApiCalibration,
  getPageScale,
  type PageScale,
  removePageScaleAction,
  setPageScaleAction,
  setPageScales,
  toApiCalibration,
} from '../store/page-scales'
import { getDocumentPages } from '../store/pages-slice'

type PagePlace = Pick<PageKey, 'pageId' | 'documentId'>

const toPageScale = (
  { pageId, documentId }: PagePlace,
  record: CalibrationRecord,
  isChosen = !record.isImplicit,
): PageScale => ({
  id: '',
  title: '',
  ...fromApiCalibration(record),
  pageId,
  documentId,
  isChosen,
})

/** The server answered, and the page has no scale. */
export const NO_CALIBRATION = Symbol('no calibration')

const getCalibration = httpGet<{ calibration?: CalibrationRecord | null } | null>(calibrationPath)
const putCalibration = httpPut(calibrationPath)

export async function fetchPageCalibration({ pageId, documentId }: PagePlace) {
  const answer = await getCalibration({ pageId, documentId })
  if (!answer) return null
  // An empty record stands for none.
  return answer.calibration?.toUnit ? toPageScale({ pageId, documentId }, answer.calibration) : NO_CALIBRATION
}

/** Gives the server the scale of a page, also one that is known by its factor only. */
export function putPageCalibration({ pageId, documentId }: PagePlace, scale: MeasurementScale): Promise<unknown> {
  const { precision, factor, unit, isImplicit, fromValue = 1, fromUnit = 'pt', displayUnit = unit } = scale
  const { toValue = pspToUnit(factor, unit), toUnit = unit } = scale
  const calibration = { precision, fromValue, fromUnit, toValue, toUnit, displayUnit, isImplicit }
  return putCalibration({ pageId, documentId }, toApiCalibration(calibration))
}

const isOnServer = ({ documentId }: PagePlace, state: RootState): boolean =>
  isCloudDocument(getDocumentById(documentId)(state))

/** Gives the pages a scale. Answers which of them could not get it, and why; all others have it. */
export const savePageCalibrations =
  (
    pages: readonly PagePlace[],
    scale: CalibrationInput,
    isChosen?: boolean,
  ): Thunk<Promise<ReadonlyMap<string, unknown>>> =>
  async (_dispatch, getState) => {
    const calibration = toApiCalibration(scale)
    const failures = new Map<string, unknown>()
    const save = async (page: PagePlace) => {
      if (isOnServer(page, getState())) await putCalibration(page, calibration)
    }
    await Promise.all(pages.map((page) => save(page).catch((failure) => failures.set(page.pageId, failure))))
    const saved = pages.filter(({ pageId }) => !failures.has(pageId))
    setPageScales(saved.map((page) => toPageScale(page, calibration, isChosen)))
    return failures
  }

/** Other people may have changed the scale of a cloud document's page. All others are known here or nowhere. */
export const ensurePageCalibration =
  (place: PagePlace): Thunk<Promise<PageScale | undefined>> =>
  async (_dispatch, getState) => {
    if (isOnServer(place, getState())) {
      const scale = await fetchPageCalibration(place)
      if (scale === NO_CALIBRATION) removePageScaleAction(place.pageId)
      else if (scale) setPageScaleAction(scale)
    }
    return getPageScale(getState(), place.pageId)
  }

const getCalibrations = httpGet<{ calibrations: Readonly<Record<string, CalibrationRecord>> }>(calibrationsPath)

/** The same for all pages of a cloud document: it may have thousands. */
export const ensureDocumentCalibrations =
  (documentId: string): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const { calibrations } = await getCalibrations({ documentId })
    setPageScales(Object.entries(calibrations).map(([pageId, record]) => toPageScale({ pageId, documentId }, record)))
    for (const { id } of getDocumentPages(documentId)(getState())) {
      if (!calibrations[id] && getPageScale(getState(), id)) removePageScaleAction(id)
    }
  }
