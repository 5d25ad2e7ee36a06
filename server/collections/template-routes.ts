/*
 * Keeps the PDF pages that somebody starts new documents from. An upload first stores the file
 * under a new id and then writes the record that points to it, so the list has no template whose
 * file was refused. The list gives out addresses made from the file's id instead of the id itself.
 */
import { hasFields } from '@/core/values/checks'
import { newId } from '@/core/values/ids'
import { storeResource } from '../files/resource-routes'
import { type AccountCall, forNamed, type Routes, readBody } from '../http/call'
import { ApiFailure, invalid, notFound } from '../http/failures'
import { isId, isShortText, isTitle } from '../http/field-checks'
import { readData, receiveUpload } from '../http/uploads'
import { changeAccount } from '../identity/account-changes'
import { keptItems } from './kept-items'

const MAX_TEMPLATE = 20 * 2 ** 20
const MOST_TEMPLATES = 20

interface Template {
  readonly id: string
  readonly name: string
  readonly pageSize: string
  readonly file: string
}

/**
 * The file isn't asked for, since its id is made here and not by the sender.
 */
const isTemplate = hasFields({ id: isId, name: isTitle, pageSize: isShortText(40) })

/** A page of one's own to start new documents from */
export const templateRoutes: Routes = {
  'GET /api/v1/documents/templates': forNamed(async ({ db, caller, addresses }) => {
    const items = await keptItems<Template>(db, caller.id, 'template').list()
    const templates = items.map(({ record: { file, ...template } }) => {
      const address = { by: caller.id, fileId: file }
      return {
        ...template,
        isReady: true,
        blob: addresses.make(address),
        thumbnailBlob: addresses.make({ ...address, page: 1 }),
      }
    })
    return { templates }
  }),
  'POST /api/v1/documents/templates': forNamed(async (call: AccountCall) => {
    const { db, caller } = call
    const file = newId()
    const template = await receiveUpload(call, async (source, fields) => {
      const data = readData<Omit<Template, 'file'>>(fields, isTemplate)
      // With 20 kept, a new id is refused, but one of those 20 passes because it replaces its own
      // record. This is settled before the file is stored.
      const known = await keptItems(db, caller.id, 'template').list()
      // Sent again after its answer was lost, it is the same one.
      if (known.length >= MOST_TEMPLATES && !known.some(({ id }) => id === data.id))
        throw invalid(`There is room for ${MOST_TEMPLATES} templates.`)
      await storeResource(call, file, async (files) => {
        const stored = await files.put(source, MAX_TEMPLATE, caller.id)
        // Judged by the type found on storing, not by what the sender says.
        if (stored.type !== 'application/pdf') throw new ApiFailure(422, {}, { type: 'invalidPDF' })
        return stored
      })
      return data
    })
    const { id, name, pageSize } = template
    // Sending a template again brings a new file id. Naming only that one makes put end the use of
    // the former file.
    await changeAccount(db, caller.id, (own) =>
      keptItems(own, caller.id, 'template').put({ id, record: { id, name, pageSize, file }, files: [file] }),
    )
  }),
  'PUT /api/v1/documents/templates/:id': forNamed(async (call) => {
    const { id = '' } = call.params
    const { name } = await readBody<{ name: string }>(call, hasFields({ name: isTitle }))
    await changeAccount(call.db, call.caller.id, async (db) => {
      const items = keptItems<Template>(db, call.caller.id, 'template')
      const template = await items.find(id)
      if (!template) throw notFound()
      // A new name leaves the file as it was, yet it must be named again: with an empty list put
      // would end its use.
      await items.put({ id, record: { ...template, name }, files: [template.file] })
    })
  }),
  'DELETE /api/v1/documents/templates/:id': forNamed(({ db, caller, params }) =>
    changeAccount(db, caller.id, (own) => keptItems(own, caller.id, 'template').remove([params.id ?? ''])),
  ),
}
