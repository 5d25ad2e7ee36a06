import { filter, fromEvent, type MonoTypeOperatorFunction, type Observable, tap } from 'rxjs'
import { type KeyboardShortcut, matchesShortcut, matchesShortcutLoose } from './keys'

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

/** Further modifiers may be held. @public */
export function fromNonStrictShortcut(
  target: EventTarget,
  ...shortcuts: KeyboardShortcut[]
): Observable<KeyboardEvent> {
  return keyEvents(
    target,
    'keydown',
    (event) => !isTextEntryTarget(event) && shortcuts.some((shortcut) => matchesShortcutLoose(event, shortcut)),
  )
}

const fromKeyCodes =
  (type: KeyEventType) =>
  (target: EventTarget, ...keyCodes: number[]): Observable<KeyboardEvent> =>
    keyEvents(target, type, (event) => keyCodes.includes(event.keyCode))

export const fromKeyEvent = fromKeyCodes('keyup')
/** @public */
export const fromKeyDownEvent = fromKeyCodes('keydown')
/** @public */
export const fromKeyPressEvent = fromKeyCodes('keypress')

/** Passes every value on and prints it. @public */
export function log<T>(label: string, project: (value: T) => unknown = (value) => value): MonoTypeOperatorFunction<T> {
  return tap((value) => console.log(label, project(value)))
}
