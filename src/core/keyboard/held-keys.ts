import { useEffect, useState } from 'react'
import { createEventEmitter } from '../messaging/event-emitter'
import { hasModifiers, type KeyboardShortcut, type ModifierEvent, type ModifierShortcut } from './keys'

/** Whether the key is down, and its latest event. */
type KeyState = [isHeld: boolean, event: KeyboardEvent | null]

const NO_MODIFIERS: ModifierEvent = { altKey: false, ctrlKey: false, metaKey: false, shiftKey: false }
const RELEASED: KeyState = [false, null]

const held = new Map<string, KeyboardEvent>()
const changes = createEventEmitter<Record<string, KeyState>>()
let modifiers = NO_MODIFIERS

/** From a key's value ("Shift", "a") to its last keydown event while it is down. */
export const HELD_KEYS: ReadonlyMap<string, KeyboardEvent> = held

/** Alt alone opens the menu of the window when it comes up, but not after it was held during a drag. */
let isAltUsed = false

function press(event: KeyboardEvent) {
  if (event.key === 'Alt' && !event.repeat) isAltUsed = false
  modifiers = event
  held.set(event.key, event)
  changes.emit(event.key, [true, event])
}

function drag({ altKey, buttons }: PointerEvent) {
  if (altKey && buttons !== 0) isAltUsed = true
}

function release(event: KeyboardEvent) {
  if (event.key === 'Alt' && isAltUsed) event.preventDefault()
  modifiers = event
  for (const [key, { keyCode }] of held) {
    // With Shift pressed meanwhile, "a" comes up as "A". And while Command is down, macOS reports no other key's release.
    if (keyCode !== event.keyCode && event.key !== 'Meta') continue
    held.delete(key)
    changes.emit(key, [false, event])
  }
}

/** Keys that are released in another window are never reported here. */
function releaseAll() {
  modifiers = NO_MODIFIERS
  const keys = [...held.keys()]
  held.clear()
  for (const key of keys) changes.emit(key, RELEASED)
}

// Always on, so that a gesture or component that begins with a key already down knows of it.
if (globalThis.document) {
  document.addEventListener('keydown', press, true)
  document.addEventListener('keyup', release, true)
  document.addEventListener('pointermove', drag, true)
  window.addEventListener('blur', releaseAll)
  document.addEventListener('visibilitychange', () => document.hidden && releaseAll())
}

/** Whether the shortcut's key is down, whatever its modifiers; for modifiers alone, whether all of them are. */
export function isShortcutHeld(shortcut: KeyboardShortcut | ModifierShortcut): boolean {
  if (!('keyCode' in shortcut)) return hasModifiers(modifiers, shortcut)
  return [...held.values()].some((event) => event.keyCode === shortcut.keyCode)
}

function stateOf(key: string): KeyState {
  const event = held.get(key)
  return event ? [true, event] : RELEASED
}

/** Follows one key, named by its value as in `HELD_KEYS`. */
export function useKeyHeld(key: string): KeyState {
  const [state, setState] = useState(() => stateOf(key))
  useEffect(() => {
    setState(stateOf(key))
    return changes.on(key, setState)
  }, [key])
  return state
}
