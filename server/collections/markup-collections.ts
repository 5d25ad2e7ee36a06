import { type Check, hasFields, isListOf, isText } from '@/core/values/checks'
import { recordAccountEvent } from '../documents/events'
import { type Annotation, isKeptAnnotation, referencesOf } from '../documents/markup-records'
import { type AccountCall, forNamed, type Routes, readBody } from '../http/call'
import { ApiFailure, invalid } from '../http/failures'
import { isId, isShortText, maybe } from '../http/field-checks'
import { keptItems } from './kept-items'

const MAX_BODY = 100 * 2 ** 20
const isMarkup: Check = (value) => isKeptAnnotation(value)
const isStamp = hasFields({ id: isId, annotation: isMarkup })
const isSignature = hasFields({ id: isId, name: isShortText(255), annotations: isListOf(isMarkup) })

interface Signature {
  readonly id: string
  readonly annotations: readonly Annotation[]
}

const tellSignatures = (db: AccountCall['db'], userId: string, actionPerformed: string, id: string) =>
  recordAccountEvent(db, userId, { actionPerformed, id }, 'ReceiveDocument')

interface LibraryMarkup {
  readonly id: string
  readonly revision: string
  readonly annotations: readonly Annotation[]
}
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
  'GET /api/v1/users/me/stamps': forNamed(async ({ db, caller }) => ({
    stamps: (await keptItems(db, caller.id, 'stamp').list()).map(({ record }) => record),
  })),
  'POST /api/v1/users/me/stamps': forNamed(async (call) => {
    const stamp = await readBody<{ id: string; annotation: Annotation }>(call, isStamp, MAX_BODY)
    const files = referencesOf(stamp.annotation)
    await call.db
      .transaction()
      .execute((db) => keptItems(db, call.caller.id, 'stamp').put({ id: stamp.id, record: stamp, files }))
    return { id: stamp.id }
  }),
  'DELETE /api/v1/users/me/stamps/:stampId': forNamed(({ db, caller, params }) =>
    keptItems(db, caller.id, 'stamp').remove([params.stampId ?? '']),
  ),

  'GET /api/v1/users/me/signatures': forNamed(async ({ db, caller }) => ({
    signatures: (await keptItems(db, caller.id, 'signature').list()).map(({ record }) => record),
  })),
  'POST /api/v1/users/me/signatures': forNamed(async (call) => {
    const signature = await readBody<Signature>(call, isSignature, MAX_BODY)
    const files = signature.annotations.flatMap(referencesOf)
    await call.db.transaction().execute(async (db) => {
      await keptItems(db, call.caller.id, 'signature').put({ id: signature.id, record: signature, files })
      await tellSignatures(db as AccountCall['db'], call.caller.id, 'SignatureSaved', signature.id)
    })
  }),
  'DELETE /api/v1/users/me/signatures/:signatureId': forNamed(async ({ db, caller, params }) => {
    const { signatureId = '' } = params
    await keptItems(db, caller.id, 'signature').remove([signatureId])
    await tellSignatures(db, caller.id, 'SignatureDeleted', signatureId)
  }),

  'GET /api/v1/markupLibrary/ids': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:read')
    const items = await keptItems(call.db, call.caller.id, 'markup').list()
    return items.map(({ id, record }) => ({ id, revision: record.revision }))
  }),
  'GET /api/v1/markupLibrary/elements': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:read')
    const wanted = new Set(call.query.getAll('ids'))
    const items = await keptItems(call.db, call.caller.id, 'markup').list()
    return items.filter(({ id }) => wanted.size === 0 || wanted.has(id)).map(({ record }) => record)
  }),
  'POST /api/v1/markupLibrary/elements': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:write')
    const markups = await readBody<LibraryMarkup[]>(call, isListOf(isLibraryMarkup), MAX_BODY)
    if (markups.length > 100) throw invalid('At most 100 markups go together.')
    const lastModified = new Date().toISOString()
    await call.db.transaction().execute(async (db) => {
      const items = keptItems(db, call.caller.id, 'markup')
      for (const markup of markups) {
        const files = markup.annotations.flatMap(referencesOf)
        const resources = files.map((id) => ({ id, uri: `/resources/${id}` }))
        await items.put({ id: markup.id, record: { ...markup, resources, lastModified }, files })
      }
    })
  }),
  'DELETE /api/v1/markupLibrary/elements': forNamed(async (call) => {
    requireScope(call, 'markuplibrary:write')
    const ids = await readBody<string[]>(call, isListOf(isId))
    if (ids.length > 200) throw invalid('At most 200 markups go together.')
    await call.db.transaction().execute((db) => keptItems(db, call.caller.id, 'markup').remove(ids))
  }),
}
