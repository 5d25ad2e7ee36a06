import type { MeasurementScale } from '@/annotations/measurement/scales'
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
  documentCalibrations,
  fromApiCalibration,
  getPageScale,
  normalizeScaleSettings,
  type PageScale,
  removePageScaleAction,
  setPageScales,
  toApiCalibration,
} from '../store/page-scales'
import { getDocumentPages } from '../store/pages-slice'
import { askUndisturbed } from './cloud-documents'

type PagePlace = Pick<PageKey, 'pageId' | 'documentId'>

const toPageScale = ({ pageId, documentId }: PagePlace, record: CalibrationRecord): PageScale => ({
  id: '',
  title: '',
  ...fromApiCalibration(record),
  pageId,
  documentId,
})

const putCalibration = httpPut(calibrationPath)

/** Gives the server the scale of a page, also one that is known by its factor only, as what files bring along. */
export function putPageCalibration(
  { pageId, documentId }: PagePlace,
  scale: MeasurementScale & Pick<PageScale, 'isChosen'>,
): Promise<unknown> {
  const { isImplicit, isChosen = false } = scale
  const calibration = { ...normalizeScaleSettings(scale), isImplicit, isChosen }
  return putCalibration({ pageId, documentId }, toApiCalibration(calibration))
}

const isOnServer = ({ documentId }: PagePlace, state: RootState): boolean =>
  isCloudDocument(getDocumentById(documentId)(state))

/** Gives the pages a scale. Answers which of them could not get it, and why; all others have it. */
export const savePageCalibrations =
  (pages: readonly PagePlace[], scale: CalibrationInput): Thunk<Promise<ReadonlyMap<string, unknown>>> =>
  async (_dispatch, getState) => {
    const calibration = toApiCalibration(scale)
    const failures = new Map<string, unknown>()
    const save = async (page: PagePlace) => {
      if (isOnServer(page, getState())) await putCalibration(page, calibration)
    }
    await Promise.all(pages.map((page) => save(page).catch((failure) => failures.set(page.pageId, failure))))
    const saved = pages.filter(({ pageId }) => !failures.has(pageId))
    setPageScales(saved.map((page) => toPageScale(page, calibration)))
    return failures
  }

const getCalibrations = httpGet<{ calibrations: Readonly<Record<string, CalibrationRecord>> }>(calibrationsPath)

/** Other people may have changed the scales of a cloud document's pages. All others are known here or nowhere. */
export const ensureDocumentCalibrations =
  (documentId: string): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const known = (state: RootState) => documentCalibrations.getState(state).entries
    const { calibrations } = await askUndisturbed(known, () => getCalibrations({ documentId }))
    setPageScales(Object.entries(calibrations).map(([pageId, record]) => toPageScale({ pageId, documentId }, record)))
    for (const { id } of getDocumentPages(documentId)(getState())) {
      if (!calibrations[id] && getPageScale(getState(), id)) removePageScaleAction(id)
    }
  }
