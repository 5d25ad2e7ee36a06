import { useSyncExternalStore } from 'react'
import type { AnnotationRecord } from '@/annotations/records'

// It changes at every frame while a markup is drawn, so it is neither saved nor mirrored to other tabs.
let edited: AnnotationRecord | null = null
const listeners = new Set<() => void>()

/** The markup whose style the tool's properties change along with the tool. */
export const getToolsAnnotation = (): AnnotationRecord | null => edited

export function setToolsAnnotation(annotation: AnnotationRecord | null): void {
  if (edited === annotation) return
  edited = annotation
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const useToolsAnnotation = () => useSyncExternalStore(subscribe, getToolsAnnotation)
