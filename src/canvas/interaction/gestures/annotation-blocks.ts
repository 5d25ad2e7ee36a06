import { createBlockerSet, useBlocker } from '@/core/hooks/blockers'

/** While somebody holds a key here, such as an open menu, no tool starts on any page. */
export const annotationBlocks = createBlockerSet()

export const useAnnotationBlock = (key: string, isActive: boolean): void => useBlocker(key, isActive, annotationBlocks)
