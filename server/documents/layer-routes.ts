import { type Check, hasFields, isNumber, isOneOf, isText } from '@/core/values/checks'
import { toJson } from '../database/json'
import { type DocumentCall, forDocument, type Routes, readBody } from '../http/call'
import { invalid, notFound } from '../http/failures'
import { isId, isTitle, maybe } from '../http/field-checks'
import { type NewEvent, recordDocumentEvents } from './events'
import { PERSONAL_LAYER } from './markup-rules'

interface Layer {
  readonly id: string
  readonly label: string
  readonly type: 'Public' | 'Personal'
  readonly parentId?: string | null
  readonly index?: number | null
  readonly [further: string]: unknown
}

const isLayer: Check = hasFields({
  id: isId,
  label: isTitle,
  type: isOneOf('Public', 'Personal'),
  parentId: maybe(isText),
  index: maybe(isNumber),
})

/** Only its owner hears of a personal layer. */
const layerEvent = ({ access }: DocumentCall, payload: object, isPersonal: boolean): NewEvent => ({
  target: 'ReceiveLayerData',
  audience: { to: 'listeners', ...(isPersonal && { only: [access.userId] }) },
  payload: { documentId: access.documentId, ...payload },
})

const visible = (call: DocumentCall) =>
  call.db
    .selectFrom('layers')
    .selectAll()
    .where('document_id', '=', call.access.documentId)
    .where((row) => row.or([row('is_personal', '=', false), row('owner_id', '=', call.access.userId)]))

export const layerRoutes: Routes = {
  'GET /api/v1/documents/:documentId/layers': forDocument('Reader', async (call) => {
    const rows = await visible(call).orderBy('position').orderBy('id').execute()
    const own = { id: PERSONAL_LAYER, label: 'Personal', type: 'Personal', ownerId: call.caller.id }
    return { layers: [...(call.caller.isAnonymous ? [] : [own]), ...rows.map(({ record }) => record)] }
  }),
  'POST /api/v1/documents/:documentId/layers': forDocument('Admin', async (call) => {
    const layer = await readBody<Layer>(call, isLayer)
    if (['general', PERSONAL_LAYER].includes(layer.id)) throw invalid('This layer is always there.')
    const isPersonal = layer.type === 'Personal'
    const record = { ...layer, ownerId: call.caller.id }
    const row = { position: layer.index ?? 0, record: toJson(record) }
    await call.db.transaction().execute(async (db) => {
      const written = await db
        .insertInto('layers')
        .values({
          document_id: call.access.documentId,
          id: layer.id,
          owner_id: call.caller.id,
          is_personal: isPersonal,
          ...row,
        })
        // Sent again after its answer was lost
        .onConflict((conflict) =>
          conflict.columns(['document_id', 'id']).doUpdateSet(row).where('layers.owner_id', '=', call.caller.id),
        )
        .returning('id')
        .executeTakeFirst()
      if (!written) throw invalid('This layer exists already.')
      const event = layerEvent(call, { actionPerformed: 'LayerAdded', layer: record }, isPersonal)
      await recordDocumentEvents(db, call.access.documentId, [event])
    })
  }),
  'PUT /api/v1/documents/:documentId/layers/:layerId': forDocument('Admin', async (call) => {
    const { layerId = '' } = call.params
    const layer = await readBody<Layer>(call, isLayer)
    await call.db.transaction().execute(async (db) => {
      const stored = await visible({ ...call, db: db as typeof call.db })
        .where('id', '=', layerId)
        .executeTakeFirst()
      if (!stored) throw notFound()
      const record = { ...layer, id: layerId, type: stored.record.type, ownerId: stored.owner_id }
      await db
        .updateTable('layers')
        .set({ position: layer.index ?? 0, record: toJson(record) })
        .where('document_id', '=', call.access.documentId)
        .where('id', '=', layerId)
        .execute()
      const event = layerEvent(call, { actionPerformed: 'LayerUpdated', layer: record }, stored.is_personal)
      await recordDocumentEvents(db, call.access.documentId, [event])
    })
  }),
  'DELETE /api/v1/documents/:documentId/layers/:layerId': forDocument('Admin', async (call) => {
    const { layerId = '' } = call.params
    await call.db.transaction().execute(async (db) => {
      const stored = await visible({ ...call, db: db as typeof call.db })
        .where('id', '=', layerId)
        .executeTakeFirst()
      if (!stored) return
      await db
        .deleteFrom('layers')
        .where('document_id', '=', call.access.documentId)
        .where('id', '=', layerId)
        .execute()
      const event = layerEvent(call, { actionPerformed: 'LayerRemoved', layerId }, stored.is_personal)
      await recordDocumentEvents(db, call.access.documentId, [event])
    })
  }),
}
