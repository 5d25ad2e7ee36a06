/*
 * Lists, adds, changes and deletes the layers of a document; reading asks for the Reader role, the
 * rest for Admin. Each write runs as a callback of `changeContents`, which gets back the result
 * together with the events that tell listeners what changed. Personal layers are filtered by owner
 * both in the list and in the lookups before a change. Their events go out with the same
 * restriction, so what a listener hears matches what a fresh read would show.
 */
import { sql } from 'kysely'
import { hasFields, isNumber, isOneOf, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import type { Access } from '../access/access'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { readRecords } from '../database/portions'
import { type DocumentCall, forDocument, type Routes, readBody } from '../http/call'
import { invalid, notFound } from '../http/failures'
import { isId, isShortRecord, isTitle, maybe, withChange } from '../http/field-checks'
import { answerList, textOf } from '../http/long-answers'
import { changeContents } from './changes'
import type { NewEvent } from './events'
import { PERSONAL_LAYER } from './markup-rules'

/**
 * The named fields are those the routes work with. Whatever else a layer carries falls under the
 * index signature, as the whole layer is kept as JSON in `record`.
 */
interface Layer {
  readonly id: string
  readonly label: string
  readonly type: 'Public' | 'Personal'
  readonly parentId?: string | null
  readonly index?: number | null
  readonly [further: string]: unknown
}

const isLayer = isShortRecord(
  hasFields({
    id: isId,
    label: isTitle,
    type: isOneOf('Public', 'Personal'),
    parentId: maybe(isText),
    index: maybe(isNumber),
  }),
)

/** Only its owner hears of a personal layer. */
const layerEvent = ({ access }: DocumentCall, payload: object, isPersonal: boolean): NewEvent => ({
  target: 'ReceiveLayerData',
  audience: { to: 'listeners', ...(isPersonal && { only: [access.userId] }) },
  payload: { documentId: access.documentId, ...payload },
})

/**
 * Changing and deleting look a layer up through this, so somebody else's personal layer looks the
 * same as one that doesn't exist: PUT answers not found, DELETE does nothing.
 */
const visible = (db: Queries, { documentId, userId }: Access) =>
  db
    .selectFrom('layers')
    .selectAll()
    .where('document_id', '=', documentId)
    .where((row) => row.or([row('is_personal', '=', false), row('owner_id', '=', userId)]))

export const layerRoutes: Routes = {
  'GET /api/v1/documents/:documentId/layers': forDocument('Reader', async (call) => {
    const { documentId, userId } = call.access
    const own = { id: PERSONAL_LAYER, label: 'Personal', type: 'Personal', ownerId: userId }
    async function* layers() {
      // This layer is made up for whoever asks and has no row in the table, which is why its id is
      // refused when layers are added. It comes ahead of the stored ones, and anonymous callers
      // don't get it.
      if (!call.caller.isAnonymous) yield [{ text: JSON.stringify(own) }]
      const which = sql`document_id = ${documentId} and (not is_personal or owner_id = ${userId})`
      // Layers without an index share position 0, so the id breaks ties and keeps the order the
      // same between reads.
      yield* readRecords(call.db, { table: 'layers', which, order: ['position', 'id'] })
    }
    return answerList(call, '{"layers":[', layers(), ']}', textOf)
  }),
  'POST /api/v1/documents/:documentId/layers': forDocument('Admin', async (call) => {
    const { documentId, userId } = call.access
    const layer = withChange<Layer>({}, await readBody(call, isPlainObject), isLayer)
    if (['general', PERSONAL_LAYER].includes(layer.id)) throw invalid('This layer is always there.')
    const isPersonal = layer.type === 'Personal'
    // The owner comes after the spread, so an `ownerId` in the body is overwritten by the caller's
    // own id.
    const record = { ...layer, ownerId: userId }
    // `position` repeats the index as a column to sort by: index 3 gives 3, a missing or null one
    // gives 0. The same two values serve the insert and the update on conflict.
    const row = { position: layer.index ?? 0, record: toJson(record) }
    await changeContents(call.db, call.access, async (db) => {
      const written = await db
        .insertInto('layers')
        .values({ document_id: documentId, id: layer.id, owner_id: userId, is_personal: isPersonal, ...row })
        // Sent again after its answer was lost
        .onConflict((conflict) =>
          conflict.columns(['document_id', 'id']).doUpdateSet(row).where('layers.owner_id', '=', userId),
        )
        .returning('id')
        .executeTakeFirst()
      // On a conflict the update applies only if the caller owns the row. With another owner
      // nothing is returned, `written` is undefined, and throwing here means that no event is
      // handed over.
      if (!written) throw invalid('This layer exists already.')
      return {
        result: undefined,
        events: [layerEvent(call, { actionPerformed: 'LayerAdded', layer: record }, isPersonal)],
      }
    })
  }),
  'PUT /api/v1/documents/:documentId/layers/:layerId': forDocument('Admin', async (call) => {
    const { layerId = '' } = call.params
    const change = await readBody<Partial<Layer>>(call, isPlainObject)
    await changeContents(call.db, call.access, async (db) => {
      const stored = await visible(db, call.access).where('id', '=', layerId).executeTakeFirst()
      if (!stored) throw notFound()
      // These come from the stored row and are laid over the change, so an update can't move a
      // layer to another id, type or owner. Sending `type: 'Public'` for a personal layer leaves
      // it personal.
      const fixed = { id: layerId, type: stored.record.type as Layer['type'], ownerId: stored.owner_id }
      // Tabs of an earlier version send all of it, but for the fields that are empty by now.
      const known = isLayer(change) ? {} : stored.record
      // A body that passes as a whole layer replaces the record, so fields missing from it are
      // dropped. `{ label: 'B' }` alone has no id or type, fails that check and is merged into the
      // stored record, where an index of 3 survives.
      const layer = withChange<Layer>(known, { ...change, ...fixed }, isLayer)
      await db
        .updateTable('layers')
        .set({ position: layer.index ?? 0, record: toJson(layer) })
        .where('document_id', '=', call.access.documentId)
        .where('id', '=', layerId)
        .execute()
      return {
        result: undefined,
        events: [layerEvent(call, { actionPerformed: 'LayerUpdated', layer }, stored.is_personal)],
      }
    })
  }),
  'DELETE /api/v1/documents/:documentId/layers/:layerId': forDocument('Admin', async (call) => {
    const { layerId = '' } = call.params
    await changeContents(call.db, call.access, async (db) => {
      const stored = await visible(db, call.access).where('id', '=', layerId).executeTakeFirst()
      // Deleting a layer that is gone already counts as done, so a repeated request succeeds
      // without a second event.
      if (!stored) return { result: undefined, events: [] }
      await db
        .deleteFrom('layers')
        .where('document_id', '=', call.access.documentId)
        .where('id', '=', layerId)
        .execute()
      // Whether the layer was personal is known from the row read before the delete; afterwards
      // nothing would tell whom the event may reach.
      return {
        result: undefined,
        events: [layerEvent(call, { actionPerformed: 'LayerRemoved', layerId }, stored.is_personal)],
      }
    })
  }),
}
