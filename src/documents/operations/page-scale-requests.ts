import type { MeasurementScale } from '@/annotations/measurement/scales'
import { pspToUnit } from '@/annotations/measurement/units'
import type { Thunk } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { PageKey } from '@/core/values/document-keys'
import { calibrationPath } from '@/services/endpoints'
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
  toApiCalibration,
} from '../store/page-scales'

type PagePlace = Pick<PageKey, 'pageId' | 'documentId'>

const toPageScale = ({ pageId, documentId }: PagePlace, record: CalibrationRecord): PageScale => ({
  id: '',
  title: '',
  ...fromApiCalibration(record),
  pageId,
  documentId,
})

/** The server answered, and the page has no scale. */
export const NO_CALIBRATION = Symbol('no calibration')

const getCalibration = httpGet<{ calibration?: CalibrationRecord | null } | null>(calibrationPath)
const putCalibration = httpPut(calibrationPath)

export async function fetchPageCalibration({ pageId, documentId }: PagePlace) {
  const answer = await getCalibration({ pageId, documentId })
  if (!answer) return null
  return answer.calibration ? toPageScale({ pageId, documentId }, answer.calibration) : NO_CALIBRATION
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

export const savePageCalibration =
  ({ pageId, documentId }: PagePlace, scale: CalibrationInput): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const place = { pageId, documentId }
    const calibration = toApiCalibration(scale)
    if (isOnServer(place, getState())) await putCalibration(place, calibration)
    setPageScaleAction(toPageScale(place, calibration))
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
