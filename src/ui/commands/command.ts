import type { ComponentType } from 'react'
import { isConnectionFailure } from '@/core/errors'
import { isPromise } from '@/core/hooks/callbacks'
import type { KeyboardShortcut } from '@/core/keyboard/keys'
import { getState } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { IconDefinition } from '../icons/icon-definitions'
import { type LiteralText, type MessageKey, messageText } from '../messages/lookup'
import { forgetMessage, messageError } from '../toasts/toasts-slice'

/** Draws the icon of a command that looks different while it is on. */
export type CommandPicture = ComponentType<{ readonly isOn: boolean }>

/** Answers from the store and from what the command works on; whatever shows the command follows the store. */
export type Answer<Context, Value> = (state: RootState, context: Context) => Value

/**
 * Something the user can do, told once. Buttons, menus and tooltips read it here. The context is what the command works on:
 * a document, a selection. One with keys is a `KeyCommand`.
 */
export interface Command<Context = unknown> extends CommandBase<Context> {
  /** Nobody would hear them. */
  readonly shortcuts?: never
}

interface CommandBase<Context> {
  /** Unique: messages about the command go by it. */
  readonly id: string
  readonly label: MessageKey | LiteralText | Answer<Context, MessageKey | LiteralText>
  readonly icon?: IconDefinition | CommandPicture
  /** Why it can't be done now, in words; nothing when it can. */
  readonly whyNot?: Answer<Context, MessageKey | LiteralText | undefined>
  /** For what is switched on and off, or chosen among others */
  readonly isOn?: Answer<Context, boolean>
  /** A menu stays open for what comes next. */
  readonly keepsMenuOpen?: boolean
  /** Destroys something: a menu shows it in red. */
  readonly isDanger?: boolean
  /** What fails, fails with an error: the user is told. */
  readonly run: (context: Context) => unknown
  /** Says what failed and what can be done, where the general sentence wouldn't help. */
  readonly explainFailure?: (context: Context, failure: unknown) => string | undefined
}

/**
 * A command of a table that somebody gives to `useCommandKeys`. No other can have keys: menus would show them, and nobody
 * would hear them.
 */
export interface KeyCommand<Context = unknown> extends CommandBase<Context> {
  /** The first one is shown to the user. */
  readonly shortcuts?: readonly KeyboardShortcut[]
  /** While it says no, the keys are left to others: arrows turn pages, unless they move what is selected. */
  readonly hasKeys?: Answer<Context, boolean>
  /** Done again, it undoes itself: keys that are held do it once. So it is with whatever is on or off. */
  readonly isToggle?: boolean
  /** Its keys also work while somebody writes: they type nothing. */
  readonly worksInFields?: boolean
}

/** What a command looks like just now */
export interface CommandState {
  readonly label: string
  /** Why it can't be run */
  readonly whyNot: string | undefined
  /** Undefined for what can't be on or off */
  readonly isOn: boolean | undefined
}

export function readCommand<Context>(command: KeyCommand<Context>, state: RootState, context: Context): CommandState {
  const { label, whyNot, isOn } = command
  const reason = whyNot?.(state, context)
  return {
    label: messageText(typeof label === 'function' ? label(state, context) : label),
    whyNot: reason && messageText(reason),
    isOn: isOn?.(state, context),
  }
}

/** Does it, if it can be done now, and tells whether it has worked. A promise settles when all is over; it never rejects. */
export function runCommand<Context>(command: KeyCommand<Context>, context: Context): boolean | Promise<boolean> {
  const { label, whyNot } = readCommand(command, getState(), context)
  if (whyNot) return false
  const succeed = () => {
    forgetMessage(command.id)
    return true
  }
  const fail = (failure: unknown) => {
    console.error(`"${label}" failed`, failure)
    const general = isConnectionFailure(failure)
      ? `"${label}" needs a connection. Try again when you are online.`
      : `"${label}" did not work. Please try again.`
    messageError(command.explainFailure?.(context, failure) ?? general, { messageId: command.id })
    return false
  }
  try {
    const result = command.run(context)
    return isPromise(result) ? result.then(succeed, fail) : succeed()
  } catch (failure) {
    return fail(failure)
  }
}
