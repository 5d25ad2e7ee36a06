import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { addRecentScale, defaultIdentityScale, getDefaultScale, getPendingScale } from '@/documents/store/page-scales'
import { customChoice } from '../scale-picker/scale-options'
import { applyPageScale } from './apply-page-scale'

/**
 * The first measurement of a page gives it the scale that the user has chosen for the next ones, or 1:1. Somebody may have
 * given the page one just now: unless the user has chosen theirs for this document, it stays.
 */
export async function applyDefaultScaleToPage(pageKey: PageKey): Promise<void> {
  const state = getState()
  const pending = getPendingScale(pageKey)(state)
  const chosen = pending ?? getDefaultScale(state)
  const { unit, precision } = defaultIdentityScale(state)
  const scale = chosen ?? customChoice({ fromValue: 1, fromUnit: unit, toValue: 1, toUnit: unit, precision })
  const isApplied = await applyPageScale(scale, [pageKey], { isImplicit: !chosen, isChosen: pending !== null })
  if (isApplied && pending) addRecentScale(pending)
}
