import { debounce } from '@/core/async/calls'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { BadInputError, QuilloryError } from '@/core/errors'
import { tellSuccess, tellUser } from '@/core/storage/tell-user'
import { getState } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { groupedBy } from '@/core/values/lists'
import { getAnnotation, getPageAnnotationMap } from '@/documents/annotations/collection'
import { getDocumentById } from '@/documents/store/documents-slice'
import {
  canvasPageAnnotationSetRevisions,
  canvasPageAnnotationsFilesSent,
  canvasPageAnnotationsRemove,
} from './annotation-intents/page-collections'
import { type CommandAnswer, isMadeHere, onCommandAnswers, onDocumentRefusal, type Refusal } from './command-queue'
import { tellLostWords } from './lost-words'
import { syncPageAnnotations } from './page-sync'

/** The server refused a change, and the markup stays as it is here. */
class ApiCommandError extends QuilloryError {
  readonly code = 'BAD_INPUT'
}

/** Refusals after which the markup can't stay either: another one has its id, or somebody has deleted it. */
const GONE = [
  {
    isMeant: ({ type, error = '' }: CommandAnswer) => type === 'add' && error.includes('-Conflict'),
    code: 'BAD_INPUT_ANNOT_INVALID',
    reason: 'Annotation failed server validation',
    message: "This annotation couldn't be saved to the document",
  },
  {
    isMeant: ({ type, error = '' }: CommandAnswer) => type === 'update' && error.includes('AnnotId-NotFound'),
    code: 'BAD_INPUT_ANNOT_NOT_FOUND',
    reason: 'Annotation not found on server',
    message: "Annotation syncing error and your changes couldn't be saved",
  },
]

function describeRefusal(answer: CommandAnswer): string {
  const { error, pageKey } = answer
  const gone = GONE.find(({ isMeant }) => isMeant(answer))
  if (gone) return gone.message
  const title = getDocumentById(pageKey.documentId)(getState())?.title
  if (error === 'Forbidden' && title) {
    return `Your latest changes to “${title}” could not be saved: you may no longer edit them there.`
  }
  if (error === 'NotFound') {
    const place = title ? ` to “${title}”` : ''
    return `Your latest changes${place} could not be saved: the page or the whole document was deleted meanwhile.`
  }
  if (error === 'TooLarge') {
    const place = title ? `page ${pageKey.page} of “${title}”` : `page ${pageKey.page}`
    return `A picture or drawing on ${place} could not be saved: it is too large for the server. Make it smaller, and try again.`
  }
  return `Annotations syncing error (${error}). Please try again later or contact support`
}

const aboutWaiting = (documentId: string) => `changes that wait for ${documentId}`

function tellWaiting({ documentId, refusal }: { readonly documentId: string; readonly refusal: Refusal }): void {
  if (globalThis.document?.visibilityState === 'hidden') return
  const title = getDocumentById(documentId)(getState())?.title
  const what = title ? `Your latest changes to “${title}”` : 'Your latest changes'
  const why = {
    inTrash: 'the document was deleted. If it is restored, they are saved there.',
    forbidden: 'you may not edit the document now. Once you may again, they are saved there.',
    noRoom: 'the server has no room left. Tell whoever runs it.',
  }
  tellUser(`${what} wait on this device: ${why[refusal]}`, aboutWaiting(documentId))
}

/** Each reason is told once, however many changes it concerns. */
function tellRefusals(refused: readonly CommandAnswer[]): void {
  for (const [message, answers] of groupedBy(refused, describeRefusal)) {
    const [answer] = answers
    const gone = GONE.find(({ isMeant }) => isMeant(answer as CommandAnswer))
    const error = answer?.error
    const failure = gone
      ? new BadInputError(gone.code, gone.reason)
      : new ApiCommandError(`API_COMMAND ${error}`, `Command Error! ${error}`)
    reportError(failure.withData({ response: answer, count: answers.length }))
    // Whoever looks at another tab reads it there.
    if (globalThis.document?.visibilityState !== 'hidden') tellUser(message, message)
    if (gone) for (const { pageKey, annotationId } of answers) canvasPageAnnotationsRemove(pageKey, [annotationId])
  }
}

const toCompare = new Map<string, PageKey>()

/** Once it is quiet: what thousands of answers concern is fetched together. */
const compareSoon = debounce(() => {
  const pageKeys = [...toCompare.values()]
  toCompare.clear()
  for (const pageKey of pageKeys) {
    syncPageAnnotations(pageKey).catch((failure) => console.warn('Comparing a page with the server failed', failure))
  }
}, 300)

/** Every tab has its own copy of the markups: each takes over what the server made of them. */
function takeAnswers(answers: readonly CommandAnswer[]): void {
  const state = getState()
  for (const documentId of new Set(answers.map(({ pageKey }) => pageKey.documentId))) {
    tellSuccess(aboutWaiting(documentId))
  }
  tellRefusals(answers.filter(({ error }) => error !== undefined))
  tellLostWords(answers.filter(isMadeHere).flatMap(({ lost = [] }) => lost))
  const revisions = answers.flatMap((answer) => {
    const { pageKey, annotationId: id, revision, error } = answer
    const known = getAnnotation(state, pageKey, id)
    // The next comparison puts what the server has in the place of what could not be saved.
    if (error !== undefined) return { pageId: pageKey, id, revision: 0 }
    const isKnown = revision !== undefined && isMadeHere(answer)
    const stands = Math.max(revision ?? 0, known?.revision ?? 0)
    // What lies over others' changes isn't what the server has.
    if (getPageAnnotationMap(state, pageKey) && (!isKnown || !Number.isInteger(stands))) {
      toCompare.set(pageKey.pageId, pageKey)
    }
    return isKnown && known ? { pageId: pageKey, id, revision: stands } : []
  })
  if (revisions.length > 0) canvasPageAnnotationSetRevisions(revisions)
  for (const { pageKey, files } of answers) if (files) canvasPageAnnotationsFilesSent(pageKey, files)
  if (toCompare.size > 0) compareSoon()
}

/** Returns how to end it. */
export function followCommandAnswers(): () => void {
  const stops = [onCommandAnswers(takeAnswers), onDocumentRefusal(tellWaiting)]
  return () => {
    for (const stop of stops) stop()
  }
}
