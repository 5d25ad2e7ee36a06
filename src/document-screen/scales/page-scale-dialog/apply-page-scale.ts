import { presetToCalibration } from '@/annotations/measurement/scales'
import { BadInputError, UnexpectedError } from '@/core/errors'
import { dispatch } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { changeScalesAction } from '@/documents/operations/page-scale-requests'
import type { ScaleChoice } from '@/documents/store/page-scales'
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
  { isImplicit = false, isChosen = true }: ApplyOptions = {},
): Promise<boolean> {
  const [first] = pages
  if (!first) return true
  try {
    const calibration = { ...toCalibration(scale), isImplicit, isChosen }
    const pageIds = pages.map(({ pageId }) => pageId)
    await dispatch(changeScalesAction(first.documentId, calibration, pageIds))
    if (isChosen) await Promise.all(pages.map(clearAnnotationScales))
    return true
  } catch (failure) {
    messageCritical('setting the page scale', failure)
    return false
  }
}
