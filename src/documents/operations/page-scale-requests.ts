import type { MeasurementScale } from '@/annotations/measurement/scales'
import type { Thunk } from '@/core/store/access'
import { askForRecords } from '@/core/store/server-answers'
import type { PageKey } from '@/core/values/document-keys'
import { calibrationPath, calibrationsPath } from '@/services/endpoints'
import { httpGet, httpPut } from '@/services/http-client'
import { isCloudDocument } from '../store/document-records'
import { getDocumentById } from '../store/documents-slice'
import {
  type CalibrationInput,
  type CalibrationRecord,
  changePageScales,
  fromApiCalibration,
  normalizeScaleSettings,
  type PageScale,
  removePageScales,
  scalesOfPages,
  setPageScales,
  toApiCalibration,
} from '../store/page-scales'
import { getDocumentPageIds } from '../store/pages-slice'

type PagePlace = Pick<PageKey, 'pageId' | 'documentId'>

const toScale = (record: CalibrationRecord) => ({ id: '', title: '', ...fromApiCalibration(record) })
const toPageScale = ({ pageId, documentId }: PagePlace, record: CalibrationRecord): PageScale => ({
  ...toScale(record),
  pageId,
  documentId,
})

interface Calibrations {
  readonly calibrations: Readonly<Record<string, CalibrationRecord>>
}

export const putCalibration = httpPut(calibrationPath)

type AnyScale = MeasurementScale & Pick<PageScale, 'isChosen' | 'sheet'>

/** Also of a scale that is known by its factor only, as what files bring along. */
export function calibrationOf(scale: AnyScale): CalibrationRecord {
  const { isImplicit, isChosen = false, sheet } = scale
  return toApiCalibration({ ...normalizeScaleSettings(scale), isImplicit, isChosen, ...(sheet && { sheet }) })
}

/** Gives the server the scale of a page. */
export const putPageCalibration = ({ pageId, documentId }: PagePlace, scale: AnyScale): Promise<unknown> =>
  putCalibration({ pageId, documentId }, calibrationOf(scale))

const putCalibrations = httpPut<Calibrations>(calibrationsPath)
export const getCalibrations = httpGet<Calibrations>(calibrationsPath)

/** What holds for these pages now, whatever comes of the question: somebody else may have given them a scale meanwhile. */
async function takeScales(
  documentId: string,
  read: () => Readonly<Record<string, PageScale>>,
  ask: () => Promise<Calibrations>,
): Promise<void> {
  const before = read()
  const scales = await askForRecords(`scales ${documentId}`, read, async () => {
    const { calibrations } = await ask()
    const given = Object.entries(calibrations).filter(([, record]) => Object.keys(record).length > 0)
    return Object.fromEntries(given.map(([pageId, record]) => [pageId, toPageScale({ pageId, documentId }, record)]))
  })
  removePageScales(Object.keys(before).filter((pageId) => !scales[pageId]))
  setPageScales(Object.values(scales))
}

/**
 * Gives the pages a scale, all at once; without a list, all pages of the document. One that nobody has chosen only fills
 * empty places. Of a scale that is there, some fields may change alone.
 */
export const changeScalesAction =
  (
    documentId: string,
    change: CalibrationInput | Pick<CalibrationInput, 'precision'>,
    pageIds?: readonly string[],
  ): Thunk<Promise<void>> =>
  async (_dispatch, getState) => {
    const whole = 'fromValue' in change ? toApiCalibration(change) : undefined
    const pages = pageIds ?? getDocumentPageIds(documentId)(getState())
    if (isCloudDocument(getDocumentById(documentId)(getState()))) {
      const read = () => scalesOfPages(pages)(getState())
      await takeScales(documentId, read, () =>
        putCalibrations({ documentId }, { calibration: whole ?? change, pageIds }),
      )
    } else {
      changePageScales(documentId, pages, whole ? toScale(whole) : change)
    }
  }

/** Other people may have changed the scales of a cloud document's pages. All others are known here or nowhere. */
export const ensureDocumentCalibrations =
  (documentId: string): Thunk<Promise<void>> =>
  (_dispatch, getState) => {
    const read = () => scalesOfPages(getDocumentPageIds(documentId)(getState()))(getState())
    return takeScales(documentId, read, () => getCalibrations({ documentId }))
  }
