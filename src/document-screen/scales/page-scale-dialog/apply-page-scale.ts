import { presetToCalibration } from '@/annotations/measurement/scales'
import { spreadScale } from '@/annotations/measurement/sheet-scales'
import { BadInputError, UnexpectedError } from '@/core/errors'
import type { Point } from '@/core/geometry/points'
import { dispatch, getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { groupedBy } from '@/core/values/lists'
import { changeScalesAction } from '@/documents/operations/page-scale-requests'
import { getPageDrawings } from '@/documents/store/page-drawings'
import { fromApiCalibration, getSheetScale, type ScaleChoice, toApiCalibration } from '@/documents/store/page-scales'
import { clearAnnotationScales } from '@/sync/annotation-intents/page-intents'
import { messageCritical } from '@/ui/toasts/toasts-slice'

function toCalibration({ kind, presetScaleId, precision, ...scale }: ScaleChoice) {
  if (kind === 'preset') {
    const preset = presetToCalibration(presetScaleId ?? '', precision)
    if (!preset) throw new BadInputError('UNKNOWN_SCALE', `Unknown preset scale: ${presetScaleId}`)
    return { ...preset, presetScaleId }
  }
  const { fromValue, fromUnit, toValue, toUnit } = scale
  UnexpectedError.assert(fromValue && fromUnit && toValue && toUnit, 'Incomplete scale', { scale })
  return { fromValue, fromUnit, toValue, toUnit, precision }
}

interface ApplyOptions {
  /** The page counts as unscaled. */
  readonly isImplicit?: boolean
  /** False where nobody has asked for a scale: then what the file has measured keeps its own. */
  readonly isChosen?: boolean
  /** The middle of a length by which the user has calibrated */
  readonly traced?: { readonly pageId: string; readonly place: Point } | undefined
}

/** How exactly lengths are shown, whatever the scale is by now. False when the user has heard that it failed. */
export async function changePrecision({ documentId, pageId }: PageKey, precision: number): Promise<boolean> {
  try {
    await dispatch(changeScalesAction(documentId, { precision }, [pageId]))
    return true
  } catch (failure) {
    messageCritical('setting the page scale', failure)
    return false
  }
}

/** Gives a scale to pages of one document; what was measured there follows it. False when the user has heard that it failed. */
export async function applyPageScale(
  scale: ScaleChoice,
  pages: readonly PageKey[],
  { isImplicit = false, isChosen = true, traced }: ApplyOptions = {},
): Promise<boolean> {
  const [first] = pages
  if (!first) return true
  try {
    const calibration = { ...toCalibration(scale), isImplicit, isChosen }
    const { factor, unit, precision } = fromApiCalibration(toApiCalibration(calibration))
    const sheetOf = ({ pageId }: PageKey) => {
      const { drawings } = getPageDrawings(getState(), pageId) ?? {}
      const before = getSheetScale(getState(), pageId)?.sheet
      const place = traced?.pageId === pageId ? traced.place : undefined
      if (!isChosen) return undefined
      // What others have calibrated stays, also on pages whose drawings aren't read yet.
      if (!drawings) return before && { ...before, given: undefined }
      return spreadScale(drawings, { scale: { factor, unit, precision }, before, place })
    }
    // Hardly any page has several drawings: all others get their scale at once.
    const alike = groupedBy(pages, (page) => JSON.stringify(sheetOf(page)))
    for (const group of alike.values()) {
      const sheet = group[0] && sheetOf(group[0])
      const pageIds = group.map(({ pageId }) => pageId)
      await dispatch(changeScalesAction(first.documentId, { ...calibration, ...(sheet && { sheet }) }, pageIds))
    }
    if (isChosen) await Promise.all(pages.map(clearAnnotationScales))
    return true
  } catch (failure) {
    messageCritical('setting the page scale', failure)
    return false
  }
}
