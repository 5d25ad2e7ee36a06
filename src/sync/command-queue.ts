import type { PageKey } from '@/core/document-keys'
import { newId } from '@/core/ids'
import type { AnnotationCommand } from '@/documents/annotations/change-intents'

/** What the user did to a markup of a server document, until the server has answered. */
export interface QueuedCommand {
  /** Stays the same when the command is sent again, so that the server can tell. */
  readonly id: string
  readonly pageKey: PageKey
  readonly command: AnnotationCommand
}

const unanswered: QueuedCommand[] = []

export const getUnansweredCommands = (): readonly QueuedCommand[] => unanswered

export function enqueueCommand(pageKey: PageKey, command: AnnotationCommand): void {
  unanswered.push({ id: newId(), pageKey, command })
}
