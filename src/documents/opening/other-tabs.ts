import { delayResolve } from '@/core/async/calls'
import { createTabChannel } from '@/core/messaging/tab-channel'

interface Messages {
  /** A new tab asks what the others work on. */
  hello: null
  opened: string
  alsoOpen: string
  saved: string
}

/**
 * Each tab has its own copy of a document's markups; only what they save is joined. So the tabs tell each other what they
 * open and have saved: whoever opens a document after another tab did, or has it open beside one, takes it from there.
 */
const channel = typeof document === 'object' ? createTabChannel<Messages>('openDocuments') : undefined

/** On the screen of this tab. */
const openHere = new Set<string>()
/** All that is known of their pages is in this tab's memory, whatever another tab's copy of their record says. */
const loadedHere = new Set<string>()
/** Other tabs may have changed these since this one last read them. */
const openedElsewhere = new Set<string>()

channel?.on('hello', () => {
  for (const id of openHere) channel.emit('alsoOpen', id)
})
channel?.on('opened', ({ value = '' }) => {
  openedElsewhere.add(value)
  if (openHere.has(value)) channel.emit('alsoOpen', value)
})
channel?.on('alsoOpen', ({ value = '' }) => openedElsewhere.add(value))
// Its record is newer than what this tab knows.
channel?.on('saved', ({ value = '' }) => openedElsewhere.add(value))
/** Also what was open there before it was here */
export function onOpenedElsewhere(listener: (documentId: string) => void): void {
  for (const event of ['opened', 'alsoOpen'] as const) channel?.on(event, ({ value = '' }) => listener(value))
}
export function onSavedElsewhere(listener: (documentId: string) => void): void {
  channel?.on('saved', ({ value = '' }) => listener(value))
}
channel?.emit('hello')

export const isOpenHere = (documentId: string): boolean => openHere.has(documentId)
export const documentsOfSeveralTabs = (): string[] => [...openHere].filter(isOpenedElsewhere)
export const isLoadedHere = (documentId: string): boolean => loadedHere.has(documentId)
export const isOpenedElsewhere = (documentId: string): boolean => openedElsewhere.has(documentId)

export function noteOpened(documentId: string): void {
  openHere.add(documentId)
}

/** To be called before its data is read. Tells whether another tab may know more of the document than this one. */
export function noteWanted(documentId: string): boolean {
  // Whoever still has it open answers, and so it is marked again.
  const isStale = openedElsewhere.delete(documentId)
  channel?.emit('opened', documentId)
  return isStale
}

/** What another tab may know could not be read: this one must not take its own copy for complete. */
export function noteUnread(documentId: string): void {
  openedElsewhere.add(documentId)
}

export function noteLoaded(documentId: string): void {
  loadedHere.add(documentId)
}

export function noteLeft(documentId: string): void {
  openHere.delete(documentId)
}

export function noteOffloaded(documentId: string): void {
  loadedHere.delete(documentId)
}

/** A window that is busy answers late; one that the browser has put to sleep doesn't. */
const ANSWERS_MS = 500

/** The documents on the screens of other windows at this moment */
export async function findOpenElsewhere(): Promise<ReadonlySet<string>> {
  const found = new Set<string>()
  const stop = channel?.on('alsoOpen', ({ value = '' }) => void found.add(value))
  channel?.emit('hello')
  await delayResolve(undefined, ANSWERS_MS)
  stop?.()
  return found
}

/** To be called when the saved state says so, too. */
export const tellSaved = (documentId: string): void => void channel?.emit('saved', documentId)
