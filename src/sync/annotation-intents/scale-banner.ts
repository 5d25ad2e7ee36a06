import { useSyncExternalStore } from 'react'
import type { UnitId } from '@/annotations/measurement/units'
import { type AnnotationRecord, isMeasurementAnnotation, unwrapReference } from '@/annotations/records'
import { UnexpectedError } from '@/core/errors'
import type { Point } from '@/core/geometry/points'
import { Listeners } from '@/core/messaging/listeners'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { getPageScale } from '@/documents/store/page-scales'
import { getPageById } from '@/documents/store/pages-slice'

// A page's first measurement asks for a scale before it is drawn: without one its numbers would mean nothing.

interface PendingCreations {
  readonly pageKey: PageKey
  readonly annotations: readonly AnnotationRecord[]
  readonly userId: string | undefined
}

interface ScaleBannerFields {
  /** The page in view when absent */
  readonly pageId?: string
  /** Measurements that wait for the scale. */
  readonly pendingCreations?: PendingCreations
  /** A length on the paper that the user has traced, and its middle. */
  readonly prefill?: { readonly value: number; readonly unit: UnitId; readonly place?: Point }
  /** The tool to go on with once the scale is set. */
  readonly changeToolAfterSubmit?: string
}

export interface ScaleBanner extends ScaleBannerFields {
  readonly open: boolean
}

const CLOSED: ScaleBanner = { open: false }

let banner = CLOSED
const listeners = new Listeners()

function setBanner(next: ScaleBanner): void {
  banner = next
  listeners.trigger()
}

export const getScaleBanner = (): ScaleBanner => banner
export const useScaleBanner = (): ScaleBanner => useSyncExternalStore(listeners.add, getScaleBanner)
export const openScaleBanner = (fields: ScaleBannerFields = {}): void => setBanner({ open: true, ...fields })
export const closeScaleBanner = (): void => setBanner(CLOSED)

/** @public */
export function clearPendingCreations(): void {
  const { pendingCreations: _done, ...rest } = banner
  setBanner(rest)
}

/** The page whose view asks for a scale already; that view writes it. */
export const scaleBannerPage: { bannerPageKey: PageKey | null } = { bannerPageKey: null }

type ScaleBannerHandler = (pageKey: PageKey) => unknown

let handler: ScaleBannerHandler | undefined

/**
 * Belongs to whoever shows the banner; without it, no measurement waits. Called when a page that asks for a scale gets a
 * measurement all the same.
 */
export const setScaleBannerHandler = (next: ScaleBannerHandler | undefined): void => {
  handler = next
}

export async function runScaleBannerHandler(pageKey: PageKey): Promise<void> {
  await handler?.(pageKey)
}

type ScaledPage = PageKey & { readonly isScaleless?: boolean }

/** A copy of what was measured on a sheet with several drawings */
function bringsScale(record: AnnotationRecord): boolean {
  const { isOfDetail = false, isBrought = false } = unwrapReference(record)?.scale ?? {}
  return isOfDetail || isBrought
}

export function needsScaleFirst(
  page: ScaledPage | string | null | undefined,
  annotations: readonly AnnotationRecord[],
): boolean {
  // With nobody to ask for a scale, measurements are drawn at 1:1 instead of waiting for ever.
  if (!handler || !page || (typeof page === 'object' && page.isScaleless)) return false
  if (!annotations.some((record) => isMeasurementAnnotation(record) && !bringsScale(record))) return false
  const pageId = typeof page === 'object' ? page.pageId : page
  if (!getPageById(pageId)(getState())) {
    new UnexpectedError('Could not resolve a document to a scale').withData({ page }).captureInSentry()
    return false
  }
  return !getPageScale(getState(), pageId)
}
