import { useSyncExternalStore } from 'react'
import { type AnnotationRecord, isReferenceAnnotation } from '@/annotations/records'
import { IDENTITY_MATRIX, type Matrix2D } from '@/core/geometry/matrices'
import { Listeners } from '@/core/messaging/listeners'

/** By the file's names for its markups; null for those that are left out. All others lie where the file has them. */
type Places = ReadonlyMap<string, Matrix2D | null>

const AS_IN_FILE: Places = new Map()
const placesOnPages = new Map<string, Places>()
const listeners = new Listeners()

function placesOf(records: readonly AnnotationRecord[]): Places {
  const places = new Map<string, Matrix2D | null>()
  for (const record of records) {
    if (!isReferenceAnnotation(record)) continue
    const isSeen = record.type === 'documentReference' && !record.isHidden
    // Its new place counts, and not the record that takes it away from the old one.
    if (isSeen) places.set(record.referenceId, record.matrix)
    else if (!places.has(record.referenceId)) places.set(record.referenceId, null)
  }
  return places
}

/** With which markups the picture of a page was drawn that is seen now; null for those of the file, as they are there */
export function tellPictureShown(pageId: string, records: readonly AnnotationRecord[] | null): void {
  placesOnPages.set(pageId, records ? placesOf(records) : AS_IN_FILE)
  listeners.trigger()
}

export function forgetPicture(pageId: string): void {
  placesOnPages.delete(pageId)
}

function isInPicture(annotation: AnnotationRecord): boolean {
  const places = placesOnPages.get(annotation.pageId ?? '')
  if (!places || !isReferenceAnnotation(annotation)) return true
  const place = places.get(annotation.referenceId)
  if (place === null) return false
  return (place ?? IDENTITY_MATRIX).every((value, index) => value === annotation.matrix[index])
}

/** A markup of the file that was just moved has to be drawn by somebody else until there is a new picture. */
export const useIsInPicture = (annotation: AnnotationRecord): boolean =>
  useSyncExternalStore(listeners.add, () => isInPicture(annotation))
