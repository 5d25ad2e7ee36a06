import { filter, fromEvent, type Observable } from 'rxjs'
import { type KeyboardShortcut, matchesShortcut } from './keys'

type KeyEventType = 'keydown' | 'keyup' | 'keypress'

/** A file input takes no text, so shortcuts work there. */
export function isTextEntryTarget({ target }: Pick<Event, 'target'>): boolean {
  if (target instanceof HTMLInputElement) return target.type !== 'file'
  return target instanceof HTMLTextAreaElement || target instanceof HTMLSelectElement
}

function keyEvents(
  target: EventTarget,
  type: KeyEventType,
  matches: (event: KeyboardEvent) => boolean,
): Observable<KeyboardEvent> {
  return fromEvent<KeyboardEvent>(target, type).pipe(filter(matches))
}

/** Also what is typed into text fields. */
export function fromShortcutAll(target: EventTarget, ...shortcuts: KeyboardShortcut[]): Observable<KeyboardEvent> {
  return keyEvents(target, 'keydown', (event) => shortcuts.some((shortcut) => matchesShortcut(event, shortcut)))
}

function fromShortcutEvent(
  target: EventTarget,
  type: KeyEventType,
  ...shortcuts: KeyboardShortcut[]
): Observable<KeyboardEvent> {
  return keyEvents(
    target,
    type,
    (event) => !isTextEntryTarget(event) && shortcuts.some((shortcut) => matchesShortcut(event, shortcut)),
  )
}

export function fromShortcut(target: EventTarget, ...shortcuts: KeyboardShortcut[]): Observable<KeyboardEvent> {
  return fromShortcutEvent(target, 'keydown', ...shortcuts)
}

const fromKeyCodes =
  (type: KeyEventType) =>
  (target: EventTarget, ...keyCodes: number[]): Observable<KeyboardEvent> =>
    keyEvents(target, type, (event) => keyCodes.includes(event.keyCode))

export const fromKeyEvent = fromKeyCodes('keyup')
/** @public */
export const fromKeyDownEvent = fromKeyCodes('keydown')
