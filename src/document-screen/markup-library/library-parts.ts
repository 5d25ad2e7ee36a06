import { lazyPart } from '@/core/async/load-part'

export const MarkupLibraryPanel = lazyPart(async () => (await import('./library-panel')).MarkupLibraryPanel)
export const MarkupLibraryErrorState = lazyPart(async () => (await import('./library-state')).MarkupLibraryErrorState)
export const loadSaving = () => import('./save-markups')

/** All that it takes to save markups, and to place them */
export const fetchMarkupLibrary = () => [MarkupLibraryPanel.load(), loadSaving()]
