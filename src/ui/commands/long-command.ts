import { getState } from '@/core/store/access'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import { messageInfo } from '../toasts/toasts-slice'
import { type Command, readCommand } from './command'

declare module '@/core/store/ui-state' {
  interface UiState {
    /** What is being done and takes a while: the command, and what it works on */
    commandsUnderWay: readonly string[]
  }
}

registerUiValue('commandsUnderWay', [], { persist: false, reach: 'window' })

const underWay = selectUiValue('commandsUnderWay')

/** Whoever sees nothing happen for longer presses once more. */
const PATIENCE_MS = 700

/**
 * A command that may take half a minute, as with a large file. The user sees that it is under way, and a second press
 * until then is no second one. `nameOf` tells what it works on from all else.
 */
export function longCommand<Context>(
  command: Command<Context>,
  nameOf: (context: Context) => string,
): Command<Context> {
  const workOn = (context: Context) => `${command.id} ${nameOf(context)}`
  return {
    ...command,
    whyNot: (state, context) =>
      command.whyNot?.(state, context) ?? (underWay(state).includes(workOn(context)) ? '!It is being done' : undefined),
    async run(context) {
      const work = workOn(context)
      const { label } = readCommand(command, getState(), context)
      uiSet('commandsUnderWay', [...underWay(getState()), work])
      // It goes by its name when the command has ended, and whatever failed takes its place.
      const show = () => messageInfo(`${label}: this takes a moment…`, { messageId: command.id, timeout: 'none' })
      const timer = setTimeout(show, PATIENCE_MS)
      try {
        await command.run(context)
      } finally {
        clearTimeout(timer)
        uiSet(
          'commandsUnderWay',
          underWay(getState()).filter((other) => other !== work),
        )
      }
    },
  }
}
