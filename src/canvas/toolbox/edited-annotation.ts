import { useSyncExternalStore } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { Listeners } from '@/core/messaging/listeners'
import type { PageKey } from '@/core/values/document-keys'
import { toArray } from '@/core/values/lists'

/** One markup, or several that are made together; null without any */
export type UnfinishedMarkups = AnnotationRecord | readonly AnnotationRecord[] | null

export const isOnPage = (unfinished: UnfinishedMarkups, { pageId }: PageKey): boolean =>
  toArray(unfinished ?? [])[0]?.pageId === pageId

// It changes at every frame while a markup is drawn, so it is neither saved nor mirrored to other tabs.
let edited: UnfinishedMarkups = null
const listeners = new Listeners()

/** The markup whose style the tool's properties change along with the tool. */
export const getToolsAnnotation = (): UnfinishedMarkups => edited

export function setToolsAnnotation(annotation: UnfinishedMarkups): void {
  if (edited === annotation) return
  edited = annotation
  listeners.trigger()
}

/** Draws the component again only when the selected value changes: every page in view has a tool. */
export const useToolsAnnotation = <Value = UnfinishedMarkups>(
  select: (annotation: UnfinishedMarkups) => Value,
): Value => useSyncExternalStore(listeners.add, () => select(edited))
