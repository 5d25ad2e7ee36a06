import { getState } from '@/core/store/access'
import { newUpperUuid } from '@/core/values/ids'
import { uniqueValues } from '@/core/values/lists'
import { messageInfo } from '@/ui/toasts/toasts-slice'
import { syncMarkupLibraryQueue } from './library-sync'
import { withOwnFiles } from './markup-files'
import { getMarkup, getRecentMarkups, type LibraryMarkup, putMarkups, removeMarkups, setRecent } from './saved-markups'
import { withoutPage } from './server-markups'

/** They are there at once; the server gets them as soon as it can be reached. */
export function saveMarkups(markups: readonly LibraryMarkup[], changed?: readonly string[]): void {
  putMarkups(markups, changed)
  void syncMarkupLibraryQueue()
}

const newRevision = (markup: LibraryMarkup, changes: Partial<LibraryMarkup>): LibraryMarkup => ({
  ...markup,
  ...changes,
  revision: newUpperUuid(),
  lastModifiedAt: Date.now(),
})

export const newLibraryMarkup = (markup: Omit<LibraryMarkup, 'id' | 'revision' | 'lastModifiedAt'>): LibraryMarkup => ({
  ...(markup as LibraryMarkup),
  id: newUpperUuid(),
  revision: newUpperUuid(),
  lastModifiedAt: Date.now(),
})

/** The annotations as on an unturned page, in the order in which they are painted */
export async function createMarkupFromAnnotations({
  name,
  tags = [],
  annotations,
}: Pick<LibraryMarkup, 'name' | 'annotations'> & { readonly tags?: readonly string[] }): Promise<LibraryMarkup> {
  const own = await Promise.all(annotations.map(withoutPage).map(withOwnFiles))
  const markup = newLibraryMarkup({ name, tags, eTag: newUpperUuid(), annotations: own })
  saveMarkups([markup])
  messageInfo('Successfully added to your markup library')
  return markup
}

type Changes = { readonly id: string } & Partial<LibraryMarkup>

export function updateMarkups(changes: readonly Changes[]): void {
  const state = getState()
  const changed = changes.flatMap((fields) => {
    const markup = getMarkup(fields.id)(state)
    return markup ? [newRevision(markup, fields)] : []
  })
  const names = uniqueValues(changes.flatMap((fields) => Object.keys(fields)))
  if (changed.length > 0) saveMarkups(changed, names)
}

export type MarkupInfo = Pick<LibraryMarkup, 'name' | 'tags'>

/** Changes what the user has changed in a form: another device may have given the markup other tags since it was opened. */
export function editMarkupInfo(id: string, before: MarkupInfo, after: MarkupInfo): void {
  const present = getMarkup(id)(getState())?.tags ?? []
  const added = after.tags.filter((tag) => !before.tags.includes(tag))
  const removed = before.tags.filter((tag) => !after.tags.includes(tag))
  const tags = uniqueValues([...present.filter((tag) => !removed.includes(tag)), ...added]).toSorted()
  updateMarkups([
    {
      id,
      ...(after.name !== before.name && { name: after.name }),
      ...(added.length + removed.length > 0 && { tags }),
    },
  ])
}

export function duplicateMarkups(
  ids: readonly string[],
  fields: Partial<LibraryMarkup> = {},
): readonly LibraryMarkup[] {
  const state = getState()
  const copies = ids.flatMap((id) => {
    const markup = getMarkup(id)(state)
    return markup ? [newLibraryMarkup({ ...markup, ...fields })] : []
  })
  if (copies.length > 0) saveMarkups(copies)
  return copies
}

export function deleteMarkups(ids: readonly string[]): void {
  removeMarkups(ids)
  void syncMarkupLibraryQueue()
}

const MOST_RECENT = 6

export function addRecentMarkup(id: string): void {
  const state = getState()
  if (!getMarkup(id)(state)) return
  const others = getRecentMarkups(state).filter((other) => other !== id && getMarkup(other)(state))
  setRecent([...others.slice(1 - MOST_RECENT), id])
}
