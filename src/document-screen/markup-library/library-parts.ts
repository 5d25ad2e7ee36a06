import { lazyPart } from '@/core/async/load-part'

export const MarkupLibraryPanel = lazyPart(async () => (await import('./library-panel')).MarkupLibraryPanel)
export const MarkupLibraryErrorState = lazyPart(async () => (await import('./library-state')).MarkupLibraryErrorState)
export const loadSaving = () => import('./save-markups')

/** Markups can also be saved and placed when the connection has ended meanwhile. */
export function fetchMarkupLibrary(): void {
  for (const part of [MarkupLibraryPanel.load(), loadSaving()]) part.catch(() => undefined)
}
