import type { KeyboardEvent } from 'react'
import { HISTORY_COMMANDS } from '@/canvas/viewer/viewer-commands'
import { runByKey } from '@/ui/commands/command-keys'
import { useSelectionData } from './selection-data'

const HISTORY = Object.values(HISTORY_COMMANDS)

/**
 * For what edits the selection: a change can be taken back at once, with its window still open. React also passes on the
 * keys of windows that open from there, such as that with all colours.
 */
export function useHistoryKeys() {
  const { containerDocumentKey: documentKey } = useSelectionData().data
  return ({ nativeEvent }: KeyboardEvent) => runByKey(HISTORY, { documentKey }, nativeEvent)
}
