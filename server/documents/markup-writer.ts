import { uniqueValues } from '@/core/values/lists'
import { isAtLeast } from '../access/access'
import { changeAlone } from '../database/change-alone'
import { type Database, isUnstorable, type Queries } from '../database/database'
import { toJson } from '../database/json'
import { findForeign } from '../files/file-rights'
import { ApiFailure, forbidden } from '../http/failures'
import { lockDocument } from './changes'
import { recordDocumentEvents } from './events'
import { type Command, referencesOf, type StoredMarkup } from './markup-records'
import { type Changed, commandKey, readSituation, type SentCommand, writeMarkups, writeUses } from './markup-rows'
import { type CommandResult, carryOut, eventsOf, markupKey } from './markup-rules'
import type { ModifiedNews } from './modified-news'

export interface PageCommands {
  readonly pageId: string
  readonly commands: readonly Command[]
}

interface Post {
  readonly userId: string
  readonly pages: readonly PageCommands[]
  readonly answer: (results: CommandResult[][]) => void
  readonly fail: (failure: unknown) => void
}

const MOST_COMMANDS = 1000

const commandsOf = (posts: readonly Post[]): SentCommand[] =>
  posts.flatMap(({ userId, pages }) =>
    pages.flatMap(({ pageId, commands }) => commands.map((command) => ({ userId, pageId, command }))),
  )

/** Private markups leave no trace in what others see. */
const peopleSeenIn = (changes: readonly Changed[]): string[] => {
  const open = changes.filter(({ change: { before, after } }) =>
    [before, after].some((markup) => markup?.privateTo === null),
  )
  return uniqueValues(open.map(({ userId }) => userId))
}

/**
 * Writes markups. What arrives for a document while its last transaction runs goes together into the next one:
 * a document takes as many people as its disk takes transactions, each for all of them.
 */
export function createMarkupWriter(db: Database, modifiedNews: ModifiedNews) {
  const waiting = new Map<string, Post[]>()

  async function write(documentId: string, posts: readonly Post[]): Promise<(CommandResult[][] | ApiFailure)[]> {
    const commands = commandsOf(posts)
    const users = uniqueValues(posts.map(({ userId }) => userId))
    return changeAlone(db, documentId, async (transaction) => {
      await lockDocument(transaction, documentId)
      const situation = await readSituation(transaction, documentId, commands)
      const answers = new Map(situation.answers)
      const foreignFor = new Map<string, ReadonlySet<string>>()
      for (const userId of users) {
        const own = commands.filter((entry) => entry.userId === userId)
        const files = own.flatMap(({ command }) => (command.annotation ? referencesOf(command.annotation) : []))
        foreignFor.set(userId, await findForeign(transaction, userId, uniqueValues(files)))
      }

      const changes: Changed[] = []
      const settled: { id: string; user_id: string; answer: string; document_id: string }[] = []
      const results = posts.map(({ userId, pages }) => {
        const role = situation.roles.get(userId)
        // It was taken away just now.
        if (!role || !isAtLeast(role, 'Collaborator')) return forbidden()
        const sender = { userId, role, foreignFiles: foreignFor.get(userId) ?? new Set<string>() }
        return pages.map((page) =>
          page.commands.map((command) => {
            const key = commandKey(userId, command)
            const known = answers.get(key)
            if (known) return known
            const { result, change } = carryOut(situation, sender, page.pageId, command)
            if (change) changes.push({ userId, change })
            if (result.isSuccess) {
              answers.set(key, result)
              settled.push({ id: command.id, user_id: userId, answer: toJson(result), document_id: documentId })
            }
            return result
          }),
        )
      })
      if (settled.length > 0) await transaction.insertInto('commands').values(settled).execute()
      if (changes.length > 0) await writeChanges(transaction, documentId, changes)
      return results
    })
  }

  async function writeChanges(transaction: Queries, documentId: string, changes: readonly Changed[]): Promise<void> {
    const touched = new Map(
      changes.map(({ change: { before, after } }) => {
        const { pageId, id } = (after ?? before) as StoredMarkup
        return [markupKey(pageId, id), after]
      }),
    )
    await writeMarkups(transaction, documentId, touched)
    await writeUses(transaction, documentId, changes)
    await recordDocumentEvents(transaction, documentId, [
      ...changes.flatMap(({ change }) => eventsOf(documentId, change)),
      ...(await modifiedNews.note(transaction, documentId, peopleSeenIn(changes))),
    ])
  }

  async function carryOutAll(documentId: string, posts: readonly Post[]): Promise<void> {
    try {
      const results = await write(documentId, posts)
      for (const [place, post] of posts.entries()) {
        const result = results[place] ?? []
        if (result instanceof ApiFailure) post.fail(result)
        else post.answer(result)
      }
    } catch (failure) {
      // Only one of them is at fault, and the others are somebody else's.
      if (isUnstorable(failure) && posts.length > 1) for (const post of posts) await carryOutAll(documentId, [post])
      else for (const post of posts) post.fail(failure)
    }
  }

  async function run(documentId: string): Promise<void> {
    for (let posts = waiting.get(documentId); posts?.length; posts = waiting.get(documentId)) {
      let count = 0
      const fitting = posts.findIndex((post) => {
        count += commandsOf([post]).length
        return count > MOST_COMMANDS
      })
      await carryOutAll(documentId, posts.splice(0, fitting < 0 ? posts.length : Math.max(1, fitting)))
    }
    waiting.delete(documentId)
  }

  /** Results in the order of the commands, page by page */
  return (documentId: string, userId: string, pages: readonly PageCommands[]) =>
    new Promise<CommandResult[][]>((answer, fail) => {
      const post = { userId, pages, answer, fail }
      const others = waiting.get(documentId)
      if (others) others.push(post)
      else {
        waiting.set(documentId, [post])
        void run(documentId)
      }
    })
}

export type MarkupWriter = ReturnType<typeof createMarkupWriter>
