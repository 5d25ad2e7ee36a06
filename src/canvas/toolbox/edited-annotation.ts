import { useSyncExternalStore } from 'react'
import type { AnnotationRecord } from '@/annotations/records'

/** One markup, or several that are made together; null without any */
export type UnfinishedMarkups = AnnotationRecord | readonly AnnotationRecord[] | null

// It changes at every frame while a markup is drawn, so it is neither saved nor mirrored to other tabs.
let edited: UnfinishedMarkups = null
const listeners = new Set<() => void>()

/** The markup whose style the tool's properties change along with the tool. */
export const getToolsAnnotation = (): UnfinishedMarkups => edited

export function setToolsAnnotation(annotation: UnfinishedMarkups): void {
  if (edited === annotation) return
  edited = annotation
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Draws the component again only when the selected value changes: every page in view has a tool. */
export const useToolsAnnotation = <Value = UnfinishedMarkups>(
  select: (annotation: UnfinishedMarkups) => Value,
): Value => useSyncExternalStore(subscribe, () => select(edited))
