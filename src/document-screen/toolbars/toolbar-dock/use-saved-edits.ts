import { useEffect } from 'react'
import { favoriteToolbarsStore } from '@/canvas/toolbox/favorite-toolbars'
import { sendEditedTools } from '@/canvas/toolbox/toolbar-changes'
import type { FavoriteToolbarRecord } from '@/canvas/toolbox/toolbar-records'
import { useStoreSelector } from '@/core/store/access'

/** The hand rests: a slider that is dragged changes the tool many times a second. */
const REST_MS = 600

/** Sends new colours and widths of the toolbar's tools. */
export function useSavedEdits(toolbar: FavoriteToolbarRecord | null): void {
  const hasEdits = toolbar?.sentTools !== undefined
  const toolbarId = toolbar?.id ?? ''
  const tools = useStoreSelector((state) => favoriteToolbarsStore.getState(state).tools)
  // biome-ignore lint/correctness/useExhaustiveDependencies: every further change of the tools begins the rest anew.
  useEffect(() => {
    if (!hasEdits) return
    // A failure has been told.
    const timer = setTimeout(() => sendEditedTools(toolbarId).catch(() => undefined), REST_MS)
    return () => clearTimeout(timer)
  }, [hasEdits, toolbarId, tools])
}
