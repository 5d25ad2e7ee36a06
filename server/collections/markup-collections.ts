/*
 * Keeps a person's own markup for use in all documents: stamps, signatures and the markup library,
 * each as its own kind of kept item. Lists are read in portions and handed to answerList. Writes
 * run inside changeAccount, and each save names the files that its annotations refer to, because
 * put ends the use of those left out. A stamp arrives whole, while a signature or library markup
 * may arrive as a partial change that is joined with the stored one. The library also asks for a
 * scope.
 */
import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'
import type { Queries } from '../database/database'
import { recordAccountEvent } from '../documents/events'
import { type Annotation, isKeptAnnotation, referencesOf } from '../documents/markup-records'
import { type AccountCall, forNamed, type Routes, readBody } from '../http/call'
import { ApiFailure, invalid } from '../http/failures'
import { isId, isShortText, maybe, withChange } from '../http/field-checks'
import { answerList, textOf } from '../http/long-answers'
import { changeAccount } from '../identity/account-changes'
import { keptItems } from './kept-items'

/**
 * That is 104,857,600 for a whole body. A single record has a lower bound of its own: put refuses
 * more than 33,554,432 characters of JSON.
 */
const MAX_BODY = 100 * 2 ** 20
const isMarkup: Check = (value) => isKeptAnnotation(value)
const isStamp = hasFields({ id: isId, annotation: isMarkup })
/**
 * For the record after a change is applied, not for the request, which may leave out the name or
 * the annotations.
 */
const isSignature = hasFields({ id: isId, name: isShortText(255), annotations: isListOf(isMarkup) })

/**
 * The name is missing here because no code below reads it, though isSignature demands it.
 */
interface Signature {
  readonly id: string
  readonly annotations: readonly Annotation[]
}

/**
 * Takes the handle of the running change, so that the event is written along with what it tells
 * about.
 */
const tellSignatures = (db: Queries, userId: string, actionPerformed: string, id: string) =>
  recordAccountEvent(db, userId, { actionPerformed, id }, 'ReceiveDocument')

/**
 * The resources and the time of the last change are set on saving, which is why isLibraryMarkup
 * doesn't ask for them.
 */
interface LibraryMarkup {
  readonly id: string
  readonly revision: string
  readonly annotations: readonly Annotation[]
  readonly resources?: readonly { readonly id: string; readonly uri: string }[]
  readonly lastModified?: string
}
type MarkupChange = Partial<LibraryMarkup> & Pick<LibraryMarkup, 'id'>
const isLibraryMarkup = hasFields({
  id: isId,
  name: isShortText(255),
  tags: isListOf(isShortText(100)),
  revision: isText,
  eTag: maybe(isText),
  annotations: isListOf(isMarkup),
})

function requireScope({ caller }: AccountCall, scope: string): void {
  if (!caller.scopes.has(scope)) throw new ApiFailure(400, { propertyName: 'claims', errorCode: 'NotAllowed' })
}

export const collectionRoutes: Routes = {
  'GET /api/v1/users/me/stamps': forNamed((call) =>
    answerList(call, '{"stamps":[', keptItems(call.db, call.caller.id, 'stamp').portions(), ']}', textOf),
  ),
  'POST /api/v1/users/me/stamps': forNamed(async (call) => {
    const stamp = await readBody<{ id: string; annotation: Annotation }>(call, isStamp, MAX_BODY)
    // If a stamp used files a and b and is saved again with b alone, put ends its use of a.
    const files = referencesOf(stamp.annotation)
    await changeAccount(call.db, call.caller.id, (db) =>
      keptItems(db, call.caller.id, 'stamp').put({ id: stamp.id, record: stamp, files }),
    )
    return { id: stamp.id }
  }),
  'DELETE /api/v1/users/me/stamps/:stampId': forNamed(({ db, caller, params }) =>
    changeAccount(db, caller.id, (own) => keptItems(own, caller.id, 'stamp').remove([params.stampId ?? ''])),
  ),

  'GET /api/v1/users/me/signatures': forNamed((call) =>
    answerList(call, '{"signatures":[', keptItems(call.db, call.caller.id, 'signature').portions(), ']}', textOf),
  ),
  'POST /api/v1/users/me/signatures': forNamed(async (call) => {
    // Only the id is checked at this point; the full check follows once the stored signature is
    // known.
    const change = await readBody<Partial<Signature> & { id: string }>(call, hasFields({ id: isId }), MAX_BODY)
    const { id } = change
    await changeAccount(call.db, call.caller.id, async (db) => {
      const signatures = keptItems<Signature>(db, call.caller.id, 'signature')
      const record = withChange<Signature>(await signatures.find(id), change, isSignature)
      // The files come from the joined record, not from the change. A change that brings just a
      // new name would otherwise release the files of annotations that are still there.
      await signatures.put({ id, record, files: record.annotations.flatMap(referencesOf) })
      await tellSignatures(db, call.caller.id, 'SignatureSaved', id)
    })
  }),
  'DELETE /api/v1/users/me/signatures/:signatureId': forNamed(async ({ db, caller, params }) => {
    const { signatureId = '' } = params
    await changeAccount(db, caller.id, async (transaction) => {
      await keptItems(transaction, caller.id, 'signature').remove([signatureId])
      await tellSignatures(transaction, caller.id, 'SignatureDeleted', signatureId)
    })
  }),

  'GET /api/v1/markupLibrary/ids': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:read')
    return keptItems(call.db, call.caller.id, 'markup').revisions()
  }),
  'GET /api/v1/markupLibrary/elements': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:read')
    // With ?ids=a&ids=b this is a list of two. Without the parameter it is empty, which portions
    // takes as a wish for all of them.
    const wanted = call.query.getAll('ids')
    return answerList(call, '[', keptItems(call.db, call.caller.id, 'markup').portions(wanted), ']', textOf)
  }),
  'POST /api/v1/markupLibrary/elements': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:write')
    const changes = await readBody<MarkupChange[]>(call, isListOf(hasFields({ id: isId })), MAX_BODY)
    // A hundred pass and 101 are refused, before any is written.
    if (changes.length > 100) throw invalid('At most 100 markups go together.')
    const lastModified = new Date().toISOString()
    await changeAccount(call.db, call.caller.id, async (db) => {
      const items = keptItems<LibraryMarkup>(db, call.caller.id, 'markup')
      for (const change of changes) {
        // Read anew in each round, so a second change to the same id in one request builds on the
        // first.
        const stored = await items.find(change.id)
        // Deleted on another device while this one changed it
        if (!stored && !change.annotations) continue
        const markup = withChange<LibraryMarkup>(stored, change, isLibraryMarkup)
        const files = markup.annotations.flatMap(referencesOf)
        const resources = files.map((id) => ({ id, uri: `/resources/${id}` }))
        // Both values come after the spread, so they win over whatever a device sent or an earlier
        // save left under these names.
        await items.put({ id: markup.id, record: { ...markup, resources, lastModified }, files })
      }
    })
  }),
  'DELETE /api/v1/markupLibrary/elements': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:write')
    // An id that isn't kept changes nothing, and an empty list ends at once in remove.
    const ids = await readBody<string[]>(call, isListOf(isId))
    if (ids.length > 200) throw invalid('At most 200 markups go together.')
    await changeAccount(call.db, call.caller.id, (db) => keptItems(db, call.caller.id, 'markup').remove(ids))
  }),
}
