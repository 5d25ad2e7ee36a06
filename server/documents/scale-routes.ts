import { type Check, hasFields, isNumber, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import { toJson } from '../database/json'
import { forDocument, type Routes, readBody } from '../http/call'
import { notFound } from '../http/failures'
import { recordDocumentEvents } from './events'

const isScale = hasFields({
  precision: isNumber,
  fromValue: isNumber,
  toValue: isNumber,
  fromUnit: isText,
  toUnit: isText,
  displayUnit: isText,
})
/** An empty one takes the page's scale away. */
const isScaleOrNone: Check = (value) => isScale(value) || (isPlainObject(value) && Object.keys(value).length === 0)

export const scaleRoutes: Routes = {
  /** Of all pages at once: an export needs them, and a document may have thousands. */
  'GET /api/v1/documents/:documentId/data/calibrations': forDocument('Reader', async ({ db, access }) => {
    const rows = await db
      .selectFrom('scales')
      .select(['page_id', 'record'])
      .where('document_id', '=', access.documentId)
      .execute()
    return { calibrations: Object.fromEntries(rows.map(({ page_id, record }) => [page_id, record])) }
  }),
  'GET /api/v1/documents/:documentId/data/:pageId/calibration': forDocument(
    'Reader',
    async ({ db, access, params }) => {
      const row = await db
        .selectFrom('scales')
        .select('record')
        .where('document_id', '=', access.documentId)
        .where('page_id', '=', params.pageId ?? '')
        .executeTakeFirst()
      return { calibration: row?.record ?? {} }
    },
  ),
  'PUT /api/v1/documents/:documentId/data/:pageId/calibration': forDocument('Collaborator', async (call) => {
    const { documentId } = call.access
    const { pageId = '' } = call.params
    const scale = await readBody<Record<string, unknown>>(call, isScaleOrNone)
    const isNone = Object.keys(scale).length === 0
    await call.db.transaction().execute(async (db) => {
      const page = await db
        .selectFrom('pages')
        .select('id')
        .where('document_id', '=', documentId)
        .where('id', '=', pageId)
        .executeTakeFirst()
      if (!page) throw notFound()
      const record = toJson(scale)
      if (isNone)
        await db.deleteFrom('scales').where('document_id', '=', documentId).where('page_id', '=', pageId).execute()
      else
        await db
          .insertInto('scales')
          .values({ document_id: documentId, page_id: pageId, record })
          .onConflict((conflict) => conflict.columns(['document_id', 'page_id']).doUpdateSet({ record }))
          .execute()
      const told = isNone ? { calibrationAction: 'Delete' } : { calibrationAction: 'Set', calibration: scale }
      const payload = { documentId, pageId, ...told }
      await recordDocumentEvents(db, documentId, [
        { target: 'ReceivePageData', audience: { to: 'listeners' }, payload },
      ])
    })
  }),
}
