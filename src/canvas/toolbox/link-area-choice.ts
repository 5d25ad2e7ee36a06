import { useSyncExternalStore } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { Listeners } from '@/core/messaging/listeners'
import type { PageKey } from '@/core/values/document-keys'

/** A link waits until the user has drawn the area, on any page, to which it is to lead. */
export interface LinkAreaChoice {
  readonly link: AnnotationRecord
  /** Where the link itself lies */
  readonly pageKey: PageKey
  /** Takes away what the user is told meanwhile. */
  readonly closeMessage: () => void
  /** For a link that exists already; a new one is added to its page. Without an address, the user has thought better of it. */
  readonly onEnd?: (uri?: string) => void
}

let choice: LinkAreaChoice | null = null
const listeners = new Listeners()

export const getLinkAreaChoice = (): LinkAreaChoice | null => choice

export function setLinkAreaChoice(next: LinkAreaChoice | null): void {
  if (next === choice) return
  choice?.closeMessage()
  choice = next
  listeners.trigger()
}

export const useLinkAreaChoice = (): LinkAreaChoice | null => useSyncExternalStore(listeners.add, getLinkAreaChoice)
