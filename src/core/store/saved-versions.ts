import { isPlainObject, mapValues } from '../values/records'
import { parseStored } from './stored-values'

type Fields = Record<string, unknown>
/** By root key: makes the next version's stored value of this one's, empty for none. It changes nothing in place. */
type Step = Readonly<Record<string, (stored: Fields, saved: Fields) => unknown>>

/** Once, every page was stored by itself; now one record holds those of a document. */
function pagesByDocument({ collection, ...stored }: Fields): Fields {
  if (!isPlainObject(collection) || !isPlainObject(stored.byDocument)) return stored
  const pagesOf = (ids: unknown) =>
    Object.fromEntries(
      (Array.isArray(ids) ? ids : []).flatMap((id) => (id in collection ? [[id, collection[id]]] : [])),
    )
  const older = mapValues(stored.byDocument, pagesOf)
  return { ...stored, pages: { ...older, ...(stored.pages as Fields | undefined) } }
}

/** Once, the steps of a document were a list, which was stored anew with every step. */
const stepsById = (stored: Fields): Fields =>
  mapValues(stored, (stacks) =>
    isPlainObject(stacks)
      ? mapValues(stacks, (steps) =>
          Array.isArray(steps) ? Object.fromEntries(steps.map((step, index) => [step?.entryId ?? index, step])) : steps,
        )
      : stacks,
  )

/** Once, each device had its own choice of toolbars; now it is a setting, and counts as one that isn't sent yet. */
function toolbarSettings(unsent: Fields, { ui, userSettings }: Fields): Fields {
  const settings = isPlainObject(userSettings) ? userSettings : {}
  const chosen = ['showStandardToolbar', 'showFavoriteToolbar'].flatMap((name) => {
    const isShown = isPlainObject(ui) ? ui[name] : undefined
    return typeof isShown === 'boolean' && !(name in settings) ? [[name, isShown]] : []
  })
  return { ...Object.fromEntries(chosen), ...unsent }
}

/** Once, a document that was put away had a list of its first pages, which looked like that of all. */
function firstPagesApart(stored: Fields, { documents }: Fields): Fields {
  const entries = isPlainObject(documents) && isPlainObject(documents.entries) ? documents.entries : {}
  const lists = Object.entries(isPlainObject(stored.byDocument) ? stored.byDocument : {})
  const isAway = ([id]: [string, unknown]) => isPlainObject(entries[id]) && entries[id].dataOffloaded === true
  if (!lists.some(isAway)) return stored
  return {
    ...stored,
    byDocument: Object.fromEntries(lists.filter((list) => !isAway(list))),
    firstPages: Object.fromEntries(lists.filter(isAway)),
  }
}

/** Once, there was one table of all bookmarks, and a list for each document. */
function bookmarksByDocument({ entries, byDocument, ...stored }: Fields): Fields {
  if (!isPlainObject(entries) || !isPlainObject(byDocument)) return stored
  const bookmarksOf = (ids: unknown) =>
    Object.fromEntries((Array.isArray(ids) ? ids : []).flatMap((id) => (id in entries ? [[id, entries[id]]] : [])))
  return { ...stored, collection: mapValues(byDocument, bookmarksOf) }
}

/** Once, an upload that had lost its connection waited for the next start, which knew it by this status. */
const uploadsThatGoOn = ({ entries, ...stored }: Fields): Fields => {
  const isCutOff = (document: unknown) => isPlainObject(document) && document.status === 6 && !document.isCloud
  return isPlainObject(entries)
    ? {
        ...stored,
        entries: mapValues(entries, (document) =>
          isCutOff(document) ? { ...(document as Fields), isUploading: true } : document,
        ),
      }
    : stored
}

/** What was on its way to an account, or is put together of pages, has an owner. */
const isOfAccount = (document: unknown): boolean =>
  !isPlainObject(document) ||
  ['isCloud', 'isVirtual', 'isUploading', 'sentPageIds', 'lostSince'].some((field) => document[field])

/**
 * Once, whoever signed in took over all documents of the device, and signing out put them aside. Nobody can tell which of
 * them were made without an account: so they are the device's again.
 */
function documentsOfDevice(stored: Fields, { waitingDocuments }: Fields): Fields {
  const entries = stored.entries as Fields | undefined
  const ofDevice = Object.entries({ ...(waitingDocuments as Fields), ...entries }).filter(
    ([, document]) => !isOfAccount(document),
  )
  if (ofDevice.length === 0) return stored
  const given = ofDevice.map(([id, document]) => [id, { ...(document as Fields), ownerId: 'guest', owner: 'Guest' }])
  return { ...stored, entries: { ...entries, ...Object.fromEntries(given) } }
}

const onlyOfAccounts = (stored: Fields): Fields =>
  Object.fromEntries(Object.entries(stored).filter(([, document]) => isOfAccount(document)))

/** Windows with an earlier version keep bookmarks by another name. What they have saved there comes over, and goes there. */
function withOlderBookmarks(own: Fields, { documentBookmarks }: Fields): Fields {
  if (!isPlainObject(documentBookmarks) || Object.keys(documentBookmarks).length === 0) return own
  const { collection, byDocumentStatus } = bookmarksByDocument(documentBookmarks) as Record<string, Fields | undefined>
  const known = (own.collection ?? {}) as Record<string, Fields | undefined>
  const older = mapValues(collection ?? {}, (bookmarks, id) => ({ ...(bookmarks as Fields), ...known[id] }))
  return {
    collection: { ...known, ...older },
    byDocumentStatus: { ...byDocumentStatus, ...(own.byDocumentStatus as Fields | undefined) },
  }
}

/**
 * What is stored has a version; each step leads from one to the next. When the stored form of a root key changes, add a
 * step at the end, and never change one that users have. Steps know no other code, for that goes on changing. A window
 * with the version before may still be open and save: what gets another meaning needs another name, too.
 */
const STEPS: readonly Step[] = [
  { documentsPages: pagesByDocument, canvasHistory: stepsById },
  { earlyUserSettings: toolbarSettings },
  { documentsPages: firstPagesApart, documents: uploadsThatGoOn },
  { documents: documentsOfDevice, waitingDocuments: onlyOfAccounts },
]

/** These are taken at every start: an older window may have saved since the last one. */
const FROM_OLDER_WINDOWS: Step = { bookmarks: withOlderBookmarks, documentBookmarks: () => ({}) }

export const STATE_VERSION = STEPS.length

export const versionOf = (saved: Fields): number => {
  const version = isPlainObject(saved._persist) ? saved._persist.version : 0
  return Number.isInteger(version) ? Math.max(version as number, 0) : 0
}

/** The stored values as this version of the application stores them. */
export function bringUpToDate(saved: Fields): Fields {
  const current = { ...saved }
  for (const step of [...STEPS.slice(versionOf(saved)), FROM_OLDER_WINDOWS]) {
    for (const [key, change] of Object.entries(step)) {
      const stored = current[key] ?? {}
      if (!isPlainObject(stored)) continue
      // What can't be brought up to date is damaged; loading it leaves out what makes no sense.
      const next = parseStored(() => change(stored, saved), stored).value ?? stored
      if (key in current || Object.keys(next).length > 0) current[key] = next
    }
  }
  return current
}
