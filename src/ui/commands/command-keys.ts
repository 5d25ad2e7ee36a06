import type { RefObject } from 'react'
import { useDocumentEvent } from '@/core/hooks/effects'
import { matchesShortcut } from '@/core/keyboard/keys'
import { isTextEntryTarget } from '@/core/keyboard/streams'
import { isKeyUsed, markEvent } from '@/core/messaging/event-marks'
import { getState } from '@/core/store/access'
import { isDialogFocused } from '../kit/dialog/dialog-focus'
import { type KeyCommand, runCommand } from './command'

const findTarget = <Context>(context: Context | (() => Context | null)): Context | null =>
  typeof context === 'function' ? (context as () => Context | null)() : context

/** Runs the command that has this key, if any. With null in place of a context, the key is left to others. */
export function runByKey<Context>(
  commands: readonly KeyCommand<Context>[],
  context: Context | (() => Context | null),
  event: KeyboardEvent,
): void {
  if (isKeyUsed(event)) return
  const command = commands.find(({ shortcuts }) => shortcuts?.some((shortcut) => matchesShortcut(event, shortcut)))
  if (!command || (isTextEntryTarget(event) && !command.worksInFields)) return
  const target = findTarget(context)
  if (target === null || command.hasKeys?.(getState(), target) === false) return
  event.preventDefault()
  markEvent(event, 'preventViewportScroll')
  if (!event.repeat || !(command.isToggle || command.isOn)) void runCommand(command, target)
}

/**
 * Lets the keys of these commands work while the component is there. Most rest while somebody writes, and all while
 * somebody answers a dialog or menu. A key does one thing: whoever else hears of it afterwards finds it marked, and the
 * browser leaves it alone. With `capture`, they come before all others that have the same keys.
 */
export function useCommandKeys<Context>(
  commands: readonly KeyCommand<Context>[],
  /** A function is asked when a key is pressed; with null, the key is left to others. */
  context: Context | (() => Context | null),
  options?: {
    readonly capture: boolean
    /** For what may itself stand in a dialog: an element there */
    readonly home?: RefObject<Element | null>
  },
): void {
  const listen = (event: KeyboardEvent) => {
    if (!isDialogFocused(options?.home?.current)) runByKey(commands, context, event)
  }
  useDocumentEvent('keydown', listen, options)
}
