import { createContext, use } from 'react'

/** What is chosen in the list, asked when it is needed: folders aren't drawn anew for each choice. */
export const SelectedIds = createContext<() => ReadonlySet<string>>(() => new Set())
export const useSelectedIds = () => use(SelectedIds)
