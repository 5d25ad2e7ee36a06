import { useCallback, useState, useSyncExternalStore } from 'react'
import { getState } from '@/core/store/access'
import { store } from '@/core/store/store'
import type { DocumentKey } from '@/core/values/document-keys'
import { type Changeset, getChangeset } from '@/documents/annotations/collection'

// Colours and lines of hundreds of markups can't be drawn anew in one frame. While the hand drags, the markups take
// turns: each frame shows the newest look on some of them, so that all of them follow and the hand isn't held up.

/** So many are drawn anew in one frame. */
export const MOST_AT_ONCE = 20

/** Stands for the edition in progress where it reaches the markups by turns. */
export const IN_TURNS: Changeset = Object.freeze({})

/** A markup that follows the edition */
interface Follower {
  readonly documentKey: DocumentKey
  shown: Changeset
  readonly redraw: () => void
}

/** Who waited longest comes first. */
const followers = new Set<Follower>()
let frame = 0
let stopListening = () => {}

const isBehind = ({ documentKey, shown }: Follower) => shown !== getChangeset(getState(), documentKey)

function takeTurn() {
  frame = 0
  const turn = Array.from(followers)
    .filter(isBehind)
    .slice(0, Math.max(MOST_AT_ONCE, Math.ceil(followers.size / 5)))
  for (const follower of turn) {
    followers.delete(follower)
    followers.add(follower)
    follower.shown = getChangeset(getState(), follower.documentKey)
    follower.redraw()
  }
  if (turn.length > 0) scheduleTurn()
}

function scheduleTurn() {
  if (!frame) frame = requestAnimationFrame(takeTurn)
}

function follow(follower: Follower) {
  if (followers.size === 0) stopListening = store.subscribe(scheduleTurn)
  followers.add(follower)
  scheduleTurn()
  return () => {
    // The next edition begins with what is stored.
    follower.shown = IN_TURNS
    followers.delete(follower)
    if (followers.size === 0) stopListening()
  }
}

const standStill = () => () => {}

/** The edition to draw a markup with, if all of them share one */
export function useEditionInTurn(documentKey: DocumentKey, edition: Changeset): Changeset {
  const isInTurns = edition === IN_TURNS
  const [latest] = useState<{ shown: Changeset }>(() => ({ shown: IN_TURNS }))
  const subscribe = useCallback(
    (redraw: () => void) => follow(Object.assign(latest, { documentKey, redraw })),
    [latest, documentKey],
  )
  return useSyncExternalStore(isInTurns ? subscribe : standStill, () => (isInTurns ? latest.shown : edition))
}
