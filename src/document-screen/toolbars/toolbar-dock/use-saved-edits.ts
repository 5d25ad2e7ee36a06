import { useEffect } from 'react'
import { favoriteToolbarsStore } from '@/canvas/toolbox/favorite-toolbars'
import { sendEditedTools } from '@/canvas/toolbox/tool-changes'

/** The hand rests: a slider that is dragged changes the tool many times a second. */
const REST_MS = 600

/** Sends new colours and widths of the user's own tools. */
export function useSavedEdits(): void {
  const tools = favoriteToolbarsStore.useSelector((state) => state.tools)
  const editedId = favoriteToolbarsStore.useSelector(
    ({ toolbars }) => Object.values(toolbars).find(({ sentTools }) => sentTools)?.id,
  )
  // biome-ignore lint/correctness/useExhaustiveDependencies: every further change of the tools begins the rest anew.
  useEffect(() => {
    if (editedId === undefined) return
    // A failure has been told.
    const timer = setTimeout(() => sendEditedTools(editedId).catch(() => undefined), REST_MS)
    return () => clearTimeout(timer)
  }, [editedId, tools])
}
