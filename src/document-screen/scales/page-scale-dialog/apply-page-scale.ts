import { presetToCalibration } from '@/annotations/measurement/scales'
import { BadInputError, UnexpectedError } from '@/core/errors'
import { dispatch } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { savePageCalibrations } from '@/documents/operations/page-scale-requests'
import type { ScaleChoice } from '@/documents/store/page-scales'
import { clearAnnotationScales } from '@/sync/annotation-intents/page-intents'
import { messageCritical } from '@/ui/toasts/toasts-slice'

/** "1-4, 7": a message has room for a few. */
function describePages(pages: readonly PageKey[]): string {
  const ranges: [number, number][] = []
  for (const { page } of pages) {
    const last = ranges.at(-1)
    if (last?.[1] === page - 1) last[1] = page
    else ranges.push([page, page])
  }
  const shown = ranges.slice(0, 5).map(([first, last]) => (first === last ? `${first}` : `${first}-${last}`))
  return shown.join(', ') + (ranges.length > shown.length ? ' …' : '')
}

function reportFailures(failures: ReadonlyMap<string, unknown>, pages: readonly PageKey[]): void {
  const failed = pages.filter(({ pageId }) => failures.has(pageId))
  const where =
    failed.length < pages.length ? ` on ${failed.length} of ${pages.length} pages (${describePages(failed)})` : ''
  const causes = [...failures.values()]
  // A lost connection is told by the cause.
  const error = new AggregateError(causes, 'Page scale apply failed', { cause: causes[0] })
  messageCritical(`setting the page scale${where}`, error)
}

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

/** Gives a scale to pages; what was measured there follows it. True when all have it: else the user knows which don't. */
export async function applyPageScale(
  scale: ScaleChoice,
  pages: readonly PageKey[],
  { isImplicit = false, isChosen = true }: ApplyOptions = {},
): Promise<boolean> {
  try {
    const calibration = { ...toCalibration(scale), isImplicit, isChosen }
    const failures = new Map(await dispatch(savePageCalibrations(pages, calibration)))
    const follow = (key: PageKey) => clearAnnotationScales(key).catch((failure) => failures.set(key.pageId, failure))
    if (isChosen) await Promise.all(pages.filter(({ pageId }) => !failures.has(pageId)).map(follow))
    if (failures.size > 0) reportFailures(failures, pages)
    return failures.size === 0
  } catch (failure) {
    messageCritical('setting page scale', failure)
    return false
  }
}
