/*
 * Ties a command to a component: what is shown follows the store, while `run` checks the state
 * afresh when called.
 */
import { useStoreSelector } from '@/core/store/access'
import { shallowEqualObjects } from '@/core/values/records'
import { type CommandState, type KeyCommand, readCommand, runCommand } from './command'

interface PresentCommand extends CommandState {
  readonly run: () => boolean | Promise<boolean>
}

/** What a component shows of a command, kept up to date. */
export function useCommand<Context>(command: KeyCommand<Context>, context: Context): PresentCommand {
  // `readCommand` builds a new object each time; comparing its fields avoids needless redraws.
  const state = useStoreSelector((root) => readCommand(command, root, context), shallowEqualObjects)
  return { ...state, run: () => runCommand(command, context) }
}
