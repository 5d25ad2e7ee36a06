import { delayResolve } from '@/core/async/calls'
import { tellLeaving } from '@/core/messaging/leaving'
import { createTabChannel } from '@/core/messaging/tab-channel'
import { getPersistor } from '@/core/store/access'

const PRESS_MS = 20

/** Whoever is drawing finishes the line, and whoever is typing keeps the words. */
export async function finishWork(): Promise<void> {
  // After a tap, this still holds for a moment.
  while (document.querySelector('body:active')) await delayResolve(undefined, PRESS_MS)
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  tellLeaving()
  await getPersistor()?.flush()
}

const channel = createTabChannel<Record<'finish', undefined>>('signing out')
/** So long, a window may take to hear of it and to hand on what is done there. */
const HEARING_MS = 300

/** Somebody signs out, in whatever window: what they were doing in the others must be known, too. */
export async function finishWorkEverywhere(): Promise<void> {
  channel.emit('finish')
  await Promise.all([finishWork(), delayResolve(undefined, HEARING_MS)])
}

export const finishWorkWhenAsked = (): void =>
  void channel.on('finish', () => {
    finishWork().catch((failure) => console.warn('Saving before somebody signs out failed', failure))
  })
