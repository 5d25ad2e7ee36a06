import { isTextType } from '@/annotations/kinds'
import { copyAnnotationForPage } from '@/annotations/records'
import { HttpError, isPassingFailure, NetworkRequestError } from '@/core/errors'
import type { PageKey } from '@/core/values/document-keys'
import { DAY_MS } from '@/core/values/numbers'
import { serverErrorsOf } from '@/services/refusals'
import { hasSameEdit } from './changed-fields'
import { type FoldedCommand, foldMarkup } from './command-folding'
import type { CommandAnswer, Refusal } from './command-queue'
import { joinWithOthers } from './joined-edits'
import { type AnnotationCommandResult, fetchPageMarkups, postPageCommands } from './markup-requests'
import { incomingCommandToChange } from './server-annotations/incoming-commands'
import { buildCommandBatch, filesToSend } from './server-annotations/outgoing-commands'

const MOST_IN_POST = 50
/** As often somebody else may be faster before a change waits for a while. */
const MOST_JOINS = 5

export type Sent = FoldedCommand & Required<Pick<FoldedCommand, 'sent'>>

export const isSent = (folded: FoldedCommand): folded is Sent => folded.sent !== undefined

/** Such an answer holds for a whole post, though only one command may be at fault. */
const isAboutContents = (failure: unknown): boolean =>
  !HttpError.is(failure) || [400, 413, 422].includes(failure.status)

export const answerOf = (
  { ids, pageKey, annotationId, sent }: FoldedCommand,
  more?: Partial<CommandAnswer>,
): CommandAnswer => ({
  ids,
  pageKey,
  annotationId,
  type: sent?.type ?? 'del',
  ...more,
})

const STATUS_TEXTS: Readonly<Record<number, string>> = { 403: 'Forbidden', 404: 'NotFound', 413: 'TooLarge' }

/** As long as a document can be brought back from the trash */
const WAIT_MOST_MS = 30 * DAY_MS

/** Nothing was wrong with the commands: somebody has closed the document to this user, and may open it again. */
function whyClosed(failure: unknown): Refusal | undefined {
  if (!HttpError.is(failure)) return undefined
  if (failure.status === 403) return 'forbidden'
  return failure.status === 404 && serverErrorsOf(failure)[0]?.errorCode === 'InTrash' ? 'inTrash' : undefined
}

export class DocumentRefused extends Error {
  constructor(readonly refusal: Refusal) {
    super(refusal)
  }
}

const failureText = (failure: unknown): string =>
  (HttpError.is(failure) && STATUS_TEXTS[failure.status]) || String((failure as Error).message)

/**
 * Somebody else was faster: what this user changed is done to the markup as it is now. It may have some of that already, if
 * the answer was lost.
 */
function joinWithStored(folded: Sent, { errorCode, stored }: AnnotationCommandResult): Sent | undefined {
  if (errorCode !== 'Stale' || !stored) return undefined
  const { pageId } = folded.pageKey
  const { annotation } = incomingCommandToChange({ ...stored, commandType: 'UpdateAnnot' }, { pageId })
  const arrived = folded.commands.findLastIndex(({ command }) => hasSameEdit(command.annotation, annotation))
  const [next, ...others] = folded.commands.slice(arrived + 1)
  const sent = next && foldMarkup([next, ...others]).sent
  if (!sent) return { ...folded, sent: { ...folded.sent, changed: [] } }
  const joined = joinWithOthers(annotation, sent)
  const replacedWords = [...(sent.annotation.replacedWords ?? []), ...joined.lost]
  return {
    ...folded,
    lost: joined.lost,
    // Also what is new: somebody has made the same, of the same.
    sent: {
      ...sent,
      type: 'update',
      isPart: undefined,
      annotation: {
        ...joined.annotation,
        ...(replacedWords.length > 0 && { replacedWords }),
        revision: annotation.revision + 1,
      },
    },
  }
}

/** Somebody has deleted the text box, but not what was written into it since: those words get a box of their own. */
function rescueWords({ sent, ...folded }: Sent, { errorCode }: AnnotationCommandResult): Sent | undefined {
  const { id, type, annotation, changed } = sent
  const isWritten = type === 'update' && isTextType(annotation.type) && changed?.includes('content')
  if (errorCode !== 'AnnotId-NotFound' || !isWritten || !annotation.content?.trim()) return undefined
  // Where the answer is lost, the second attempt means the same markup.
  const rescued = copyAnnotationForPage({ annotation, pageKey: folded.pageKey }, { id, revision: 1 })
  return { ...folded, sent: { id, type: 'add', annotation: rescued } }
}

/** Whatever goes wrong without an answer is the connection. */
function failWithoutAnswer(failure: unknown): never {
  throw HttpError.is(failure) ? failure : new NetworkRequestError('NETWORK_ERROR').withCause(failure)
}

/** Edits of an earlier session, which kept only what they change, are joined with what the server has. */
async function askForRest(pageKey: PageKey, commands: readonly Sent[]): Promise<readonly AnnotationCommandResult[]> {
  if (commands.length === 0) return []
  const ids = commands.map(({ annotationId }) => annotationId)
  const markups = await fetchPageMarkups(pageKey, ids).catch(failWithoutAnswer)
  const stored = new Map(markups.map((markup) => [markup.annotationId, markup]))
  return commands.map(({ annotationId, sent: { id: cmdId } }) => {
    const markup = stored.get(annotationId)
    const errorCode = markup ? 'Stale' : 'AnnotId-NotFound'
    return { cmdId, isSuccess: false, error: errorCode, errorCode, ...(markup && { stored: markup }) }
  })
}

/** The answers of the server, or what is wrong with the commands. Throws while the server can't be reached. */
async function request(commands: readonly Sent[]): Promise<readonly AnnotationCommandResult[] | { failure: unknown }> {
  const pageKey = commands[0]?.pageKey as PageKey
  try {
    const parts = commands.filter(({ sent }) => sent.isPart)
    if (parts.length > 0) {
      const whole = commands.filter(({ sent }) => !sent.isPart)
      const others = whole.length > 0 ? await request(whole) : []
      return 'failure' in others ? others : [...others, ...(await askForRest(pageKey, parts))]
    }
    const batch = await buildCommandBatch(
      pageKey,
      commands.map(({ sent }) => sent),
    )
    return await postPageCommands(pageKey, batch).catch(failWithoutAnswer)
  } catch (failure) {
    if (isPassingFailure(failure)) throw failure
    return { failure }
  }
}

/** Sends commands of one page, and gives what became of them. */
export async function post(commands: readonly Sent[], joins = 0): Promise<readonly CommandAnswer[]> {
  if (commands.length === 0) return []
  const results = await request(commands)
  if ('failure' in results) {
    const { failure } = results
    const refusal = whyClosed(failure)
    if (refusal && commands.some(({ madeAt }) => madeAt > Date.now() - WAIT_MOST_MS)) throw new DocumentRefused(refusal)
    const middle = commands.length >> 1
    if (middle === 0 || !isAboutContents(failure)) {
      return commands.map((command) => answerOf(command, { error: failureText(failure) }))
    }
    return [...(await post(commands.slice(0, middle), joins)), ...(await post(commands.slice(middle), joins))]
  }
  const byId = new Map(results.map((result) => [result.cmdId, result]))
  const again: Sent[] = []
  const answers = commands.flatMap((command): CommandAnswer | [] => {
    const { sent } = command
    const result = byId.get(sent.id)
    const changed = result && (joinWithStored(command, result) ?? rescueWords(command, result))
    if (changed) {
      // Nothing may be left to change in what somebody else has made as well.
      if (changed.sent.changed?.length === 0) return answerOf(command)
      again.push(changed)
      return []
    }
    if (result && !result.isSuccess) return answerOf(command, { error: result.error ?? '' })
    // What was joined with others' changes has to be fetched.
    const revision = sent.type === 'del' || joins > 0 ? undefined : sent.annotation.revision
    const files = filesToSend([sent]).map(({ key }) => key)
    return answerOf(command, {
      ...(revision && { revision }),
      ...(files.length > 0 && { files }),
      ...(command.lost?.length && { lost: command.lost }),
    })
  })
  if (again.length > 0 && joins === MOST_JOINS) throw new NetworkRequestError('NETWORK_ERROR')
  return [...answers, ...(await post(again, joins + 1))]
}

/**
 * The next post: of one page, and no markup twice. What is refused because somebody else was faster goes again at once, and
 * would come behind the later change.
 */
export function takePost(commands: readonly Sent[]): readonly Sent[] {
  const pageId = commands[0]?.pageKey.pageId
  const taken = new Map<string, Sent>()
  for (const command of commands) {
    if (taken.size === MOST_IN_POST) break
    if (command.pageKey.pageId === pageId && !taken.has(command.annotationId)) taken.set(command.annotationId, command)
  }
  return [...taken.values()]
}
