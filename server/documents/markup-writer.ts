/*
 * Queues the commands of many people by document and writes them in shared transactions, one after
 * another for each document. The returned function cuts a request into portions and hands them to
 * `add`; `run` empties the queue, and `write` has each command decided in memory before it stores
 * answers, markups and events together. All share the `waiting` map, where an entry means that a
 * `run` is at work on that document. Results keep the order of the commands throughout, because
 * they are matched by place alone.
 */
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
import { type Changed, commandKey, readSituation, writeMarkups, writeUses } from './markup-rows'
import { type CommandResult, carryOut, eventsOf, markupKey, type SentCommand } from './markup-rules'
import type { ModifiedNews } from './modified-news'

export interface PageCommands {
  readonly pageId: string
  readonly commands: readonly Command[]
}

/** Commands of one person, with one answer */
interface Post {
  readonly userId: string
  readonly commands: readonly SentCommand[]
  /**
   * Settles the promise that `add` gave out; a post gets either this or `fail`.
   */
  readonly answer: (results: CommandResult[]) => void
  readonly fail: (failure: unknown) => void
}

/** In characters of JSON. While more than this is written down, everybody else would wait. */
const MOST_TOGETHER = 4 * 2 ** 20
/** An empty command takes as long as so many. */
const LEAST_LENGTH = 2 ** 12

/** How many of the first, by their lengths, go into one transaction; at least one */
function countTogether(lengths: readonly number[]): number {
  let sum = 0
  const tooMany = lengths.findIndex((length) => {
    sum += length
    return sum > MOST_TOGETHER
  })
  // The one that goes over the limit is left for the next time. Of three with 2,000,000 each, the
  // third brings the sum to 6,000,000, so two go together. A first one that is too long by itself
  // still goes, or the queue would stand still.
  return tooMany < 0 ? lengths.length : Math.max(1, tooMany)
}

/**
 * A command without annotation counts 4 + 4096 = 4100, so 1023 of them fit into one transaction.
 */
const lengthOf = ({ length }: SentCommand) => length + LEAST_LENGTH
const lengthOfPost = ({ commands }: Post) => commands.reduce((sum, command) => sum + lengthOf(command), 0)

/** Private markups leave no trace in what others see. */
const peopleSeenIn = (changes: readonly Changed[]): string[] => {
  // One public side is enough: a markup that was just made private, or just made public, changed
  // what others see.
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
  // The entry stays while `run` works, even when its list is empty for the moment.
  const waiting = new Map<string, Post[]>()

  async function write(documentId: string, posts: readonly Post[]): Promise<(CommandResult[] | ApiFailure)[]> {
    const commands = posts.flatMap((post) => post.commands)
    const users = uniqueValues(posts.map(({ userId }) => userId))
    return changeAlone(db, documentId, async (transaction) => {
      // Comes before reading: carryOut decides on what was read, and nobody may change that until
      // it is written.
      await lockDocument(transaction, documentId)
      const situation = await readSituation(transaction, documentId, commands)
      // A copy that grows with this batch, so a command sent twice within it is also carried out
      // once.
      const answers = new Map(situation.answers)
      const foreignFor = new Map<string, ReadonlySet<string>>()
      for (const userId of users) {
        const own = commands.filter((entry) => entry.userId === userId)
        const files = own.flatMap(({ command }) => (command.annotation ? referencesOf(command.annotation) : []))
        // Looked up beforehand for all files a person refers to, since carryOut cannot wait for
        // the database.
        foreignFor.set(userId, await findForeign(transaction, userId, uniqueValues(files)))
      }

      const changes: Changed[] = []
      const settled: { id: string; user_id: string; answer: string; document_id: string }[] = []
      const results = posts.map(({ userId, commands: own }) => {
        const role = situation.roles.get(userId)
        // It was taken away just now.
        if (!role || !isAtLeast(role, 'Collaborator')) return forbidden()
        const sender = { userId, role, foreignFiles: foreignFor.get(userId) ?? new Set<string>() }
        return own.map((sent) => {
          const key = commandKey(userId, sent.command)
          const known = answers.get(key)
          // A command that was sent again gets its earlier answer and changes nothing.
          if (known) return known
          const { result, change } = carryOut(situation, sender, sent)
          if (change) changes.push({ userId, change })
          // Refusals are not kept: the same command may be sent again and is then decided anew.
          if (result.isSuccess) {
            answers.set(key, result)
            settled.push({ id: sent.command.id, user_id: userId, answer: toJson(result), document_id: documentId })
          }
          return result
        })
      })
      if (settled.length > 0) await transaction.insertInto('commands').values(settled).execute()
      if (changes.length > 0) await writeChanges(transaction, documentId, changes)
      return results
    })
  }

  async function writeChanges(transaction: Queries, documentId: string, changes: readonly Changed[]): Promise<void> {
    // One entry for each markup, with its last state: added and then updated in one batch, it is
    // written once as updated; added and then deleted, it ends as undefined. A deletion has only
    // `before` to take the ids from.
    const touched = new Map(
      changes.map(({ change: { before, after } }) => {
        const { pageId, id } = (after ?? before) as StoredMarkup
        return [markupKey(pageId, id), after]
      }),
    )
    await writeMarkups(transaction, documentId, touched)
    await writeUses(transaction, documentId, changes)
    // Unlike the rows, every single change is told, in order, because clients count updates up one
    // by one.
    await recordDocumentEvents(transaction, documentId, [
      ...changes.flatMap(({ change }) => eventsOf(documentId, change)),
      ...(await modifiedNews.note(transaction, documentId, peopleSeenIn(changes))),
    ])
  }

  // Settles each post and passes failures on to them, since nobody waits for `run`. Posts that are
  // repeated singly cannot be split again, so this goes one level deep.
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
    // `splice` takes from the very list that `add` pushes to, so whatever came during the
    // transaction is found in the next round.
    for (let posts = waiting.get(documentId); posts?.length; posts = waiting.get(documentId))
      await carryOutAll(documentId, posts.splice(0, countTogether(posts.map(lengthOfPost))))
    // Nothing waits between finding the list empty and this line, so no post can slip in and be
    // lost.
    waiting.delete(documentId)
  }

  const add = (documentId: string, userId: string, commands: readonly SentCommand[]) =>
    new Promise<CommandResult[]>((answer, fail) => {
      const post = { userId, commands, answer, fail }
      const others = waiting.get(documentId)
      if (others) others.push(post)
      else {
        // Must stand before `run`, which looks for it at once. The first post leaves alone, and
        // those that follow gather behind it.
        waiting.set(documentId, [post])
        void run(documentId)
      }
    })

  /** Results in the order of the commands, page by page */
  return async (documentId: string, userId: string, pages: readonly PageCommands[]): Promise<CommandResult[][]> => {
    const left = pages.flatMap(({ pageId, commands }) =>
      commands.map((command) => {
        // Without `null` there would be no string to measure for a command that has no annotation.
        const { length } = JSON.stringify(command.annotation ?? null)
        return { userId, pageId, command, length }
      }),
    )
    const answers: Promise<CommandResult[]>[] = []
    // All portions are queued without a pause and so keep their order, but a large request may
    // spread over several transactions.
    while (left.length > 0) answers.push(add(documentId, userId, left.splice(0, countTogether(left.map(lengthOf)))))
    const results = (await Promise.all(answers)).flat()
    // Cuts the flat list up again: pages with 2 and 3 commands get results 0 to 1 and 2 to 4.
    return pages.map(({ commands }) => results.splice(0, commands.length))
  }
}

export type MarkupWriter = ReturnType<typeof createMarkupWriter>
