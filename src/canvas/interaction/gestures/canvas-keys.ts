import { filter, fromEvent, type Observable } from 'rxjs'
import { type KeyboardShortcut, keyCodeMatches } from '@/core/keyboard/keys'
import { fromShortcut, isTextEntryTarget } from '@/core/keyboard/streams'
import { isDialogFocused, isDialogOpen } from '@/ui/kit/dialog/dialog-focus'

const MIDDLE_BUTTON = 1

const isWriting = () => isTextEntryTarget({ target: document.activeElement })

/** Nobody is writing or answering a dialog. */
export const isForCanvas = () => !isDialogFocused() && !isWriting()

/**
 * Whether the clipboard's events belong to the canvas: also while a window with properties of the selection has the focus.
 * They name the field where something was typed last, even after that was left.
 */
export const isClipboardForCanvas = () => !isDialogOpen() && !isWriting()

/** Escape that leaves a text field or a dialog must not do anything on the page as well: there, it is the release that counts. */
let wasPressedElsewhere = false

/**
 * On Linux, a middle click also pastes the words that were last selected anywhere. Here, it moves the pages or closes a tab:
 * only a field takes them, and a link is opened.
 */
function keepFromPasting(event: MouseEvent): void {
  const isOnLink = event.target instanceof Element && event.target.closest('a[href]')
  if (event.button === MIDDLE_BUTTON && !isTextEntryTarget(event) && !isOnLink) event.preventDefault()
}

if (globalThis.document) {
  // Chromium pastes after the one, Firefox after the other.
  document.addEventListener('mouseup', keepFromPasting)
  document.addEventListener('auxclick', keepFromPasting)
  const rememberFocus = () => {
    wasPressedElsewhere = !isForCanvas()
  }
  document.addEventListener('keydown', rememberFocus, true)
  // A dialog closes also when the focus has left it.
  window.addEventListener('keydown', (event) => {
    wasPressedElsewhere ||= event.defaultPrevented
  })
  window.addEventListener('blur', () => {
    wasPressedElsewhere = false
  })
}

/** Shortcuts, while the keys belong to the canvas. */
export const fromCanvasShortcut = (...shortcuts: KeyboardShortcut[]): Observable<KeyboardEvent> =>
  fromShortcut(document, ...shortcuts).pipe(filter(isForCanvas))

/** Some keyboards have no Escape key where others have it. */
export const fromCanvasEscape = (): Observable<KeyboardEvent> =>
  fromEvent<KeyboardEvent>(document, 'keyup').pipe(
    filter(({ keyCode }) => keyCodeMatches(keyCode, 'escape') || keyCodeMatches(keyCode, 'backquote')),
    filter(() => !wasPressedElsewhere && !isDialogFocused()),
  )
