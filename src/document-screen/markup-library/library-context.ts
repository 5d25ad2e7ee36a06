import {
  createContext,
  type Dispatch,
  type SetStateAction,
  use,
  useDeferredValue,
  useEffect,
  useMemo,
  useState,
} from 'react'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import type { MenuPlace } from '@/canvas/interaction/context-menu/point-menu'
import { canvasToolUpdate } from '@/canvas/toolbox/current-tool'
import { closeToolMenu } from '@/canvas/toolbox/tool-menu'
import { UnexpectedError } from '@/core/errors'
import { type SetSetter, useSetState } from '@/core/hooks/state'
import { useStoreSelector } from '@/core/store/access'
import { getMarkups } from '@/sync/markup-library/saved-markups'
import { type FoundMarkups, findMarkups, sortByName } from './library-groups'
import { type LibraryView, selectLibraryView } from './library-view'

/** A small window or menu beside what it is about */
interface LibraryWindow {
  readonly kind: 'menu' | 'tags' | 'color'
  readonly ids: readonly string[]
  readonly at: MenuPlace
}

interface Library extends FoundMarkups {
  readonly view: LibraryView
  /** What the tool places */
  readonly activeId: string | undefined
  readonly pick: (id: string) => void
  readonly isSelecting: boolean
  readonly selection: ReadonlySet<string>
  readonly setSelection: SetSetter<string>
  /** Also begins or ends the selecting. */
  readonly setIsSelecting: (isSelecting: boolean) => void
  readonly window: LibraryWindow | null
  readonly openWindow: Dispatch<SetStateAction<LibraryWindow | null>>
}

/** What the commands of the library work on */
export interface LibraryTarget {
  readonly library: Library
  readonly ids: readonly string[]
  readonly at?: MenuPlace
}

const LibraryContext = createContext<Library | null>(null)
export const LibraryProvider = LibraryContext.Provider

export function useLibrary(): Library {
  const library = use(LibraryContext)
  UnexpectedError.assert(library, 'There is no library around this')
  return library
}

/** The state of one library panel: what it shows, and what is selected in it */
export function useLibraryState(tool: ToolDefinition, typed: string): Library {
  // Many pictures take long to draw; the page goes on answering meanwhile.
  const present = useStoreSelector(getMarkups)
  const collection = useDeferredValue(present)
  const search = useDeferredValue(typed)
  const stored = useStoreSelector(selectLibraryView)
  const view = useMemo(() => ({ ...stored, search }), [stored, search])
  const { grouping } = view
  const sorted = useMemo(() => sortByName(Object.values(collection)), [collection])
  const found = useMemo(() => findMarkups(sorted, { search, grouping }), [sorted, search, grouping])
  const [isSelecting, setMode] = useState(false)
  const [selection, setSelection] = useSetState<string>()
  const [window, openWindow] = useState<LibraryWindow | null>(null)

  // What was deleted, here or elsewhere, is selected no more.
  useEffect(() => {
    const gone = [...selection].filter((id) => !present[id])
    if (gone.length === 0) return
    setSelection.removeAll(gone)
    if (gone.length === selection.size) setMode(false)
  }, [present, selection, setSelection])

  const { id: toolId, markupId } = tool
  return useMemo(
    () => ({
      ...found,
      view,
      activeId: markupId,
      pick(id: string) {
        canvasToolUpdate({ id: toolId }, { markupId: id })
        // The next press on a page places it, and doesn't only close the library.
        closeToolMenu()
      },
      isSelecting,
      selection,
      setSelection,
      setIsSelecting(next: boolean) {
        setMode(next)
        if (!next) setSelection.clear()
      },
      window,
      openWindow,
    }),
    [found, view, markupId, toolId, isSelecting, selection, setSelection, window],
  )
}
