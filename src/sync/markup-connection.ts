import { followCommandAnswers } from './command-answers'
import { forgetUnsentCommands, readUnsentCommands } from './command-queue'
import { startCommandSender } from './command-sender'

/** From here on, what this user does to markups of cloud documents reaches the server. Returns how to end it. */
export function connectMarkups(userId: string): () => void {
  readUnsentCommands(userId)
  const endings = [followCommandAnswers(), startCommandSender(userId)]
  return () => {
    for (const end of endings) end()
    forgetUnsentCommands()
  }
}
