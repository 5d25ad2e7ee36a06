import { createContext, useContext } from 'react'
import { UnexpectedError } from '@/core/errors'

/** Where the properties and commands of a selection are shown, for each of its items */
interface SelectionMenuContextValue {
  /** The properties stand in the panel at the side, not in the bar. */
  readonly isExpanded: boolean
  /** The bar lies at the bottom instead of beside the selection. */
  readonly isDocked: boolean
  /** On a narrow screen */
  readonly isCompact: boolean
  /** To which the bar's windows open */
  readonly side: 'top' | 'bottom'
  /** Called when an action is done */
  readonly onDone: () => void
}

const SelectionMenuContext = createContext<SelectionMenuContextValue | null>(null)

export const SelectionMenuProvider = SelectionMenuContext.Provider

export function useSelectionMenu(): SelectionMenuContextValue {
  const value = useContext(SelectionMenuContext)
  if (!value) {
    throw new UnexpectedError('useSelectionMenu() used outside of <SelectionMenu />')
  }
  return value
}
