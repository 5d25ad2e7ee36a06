import { sql } from 'kysely'
import { hasFields, isListOf, isNumber, isText } from '@/core/values/checks'
import { mapValues } from '@/core/values/records'
import type { Queries } from '../database/database'
import { toJson } from '../database/json'
import { readRecords } from '../database/portions'
import { type DocumentCall, forDocument, MAX_PAGES_BODY, type Routes, readBody } from '../http/call'
import { notFound } from '../http/failures'
import { isId, isShortRecord, maybe, withChange } from '../http/field-checks'
import { answerList } from '../http/long-answers'
import { changeContents } from './changes'
import type { NewEvent } from './events'

interface Scale {
  readonly isImplicit?: boolean
  readonly isChosen?: boolean
  readonly [further: string]: unknown
}

const FIELDS = {
  precision: isNumber,
  fromValue: isNumber,
  toValue: isNumber,
  fromUnit: isText,
  toUnit: isText,
  displayUnit: isText,
}
/** Shorter than others: one may hold for thousands of pages, and is written and told for each. */
const LONGEST = 1000
const isScale = isShortRecord(hasFields(FIELDS), LONGEST)
const isScaleChange = isShortRecord(hasFields(mapValues(FIELDS, maybe)), LONGEST)

/** What holds until somebody chooses a scale. It only fills an empty place: another person may have just chosen one. */
const isFiller = ({ isImplicit = false, isChosen = !isImplicit }: Scale) => !isChosen

/** A whole scale is another one, with a title and origin of its own; a part changes only itself, where there is a scale. */
function changeScale(stored: Scale | null, change: Scale): Scale | null {
  if (Object.keys(change).length === 0) return null
  if (isScale(change)) return stored && isFiller(change) ? stored : change
  return stored && withChange(stored, change, isScale)
}

async function writeScales(db: Queries, documentId: string, scales: ReadonlyMap<string, Scale | null>): Promise<void> {
  const gone = [...scales].filter(([, scale]) => !scale).map(([pageId]) => pageId)
  await db
    .deleteFrom('scales')
    .where('document_id', '=', documentId)
    .where('page_id', '=', sql<string>`any(${gone})`)
    .execute()
  const rows = [...scales].flatMap(([page_id, scale]) => (scale ? { page_id, record: scale } : []))
  await sql`insert into scales (document_id, page_id, record)
    select ${documentId}, page_id, record
    from jsonb_to_recordset(${toJson(rows)}::jsonb) as changed (page_id text, record jsonb)
    on conflict (document_id, page_id) do update set record = excluded.record`.execute(db)
}

const scaleEvent = (documentId: string, pageId: string, calibration: Scale | null): NewEvent => ({
  target: 'ReceivePageData',
  audience: { to: 'listeners' },
  payload: {
    documentId,
    pageId,
    ...(calibration ? { calibrationAction: 'Set', calibration } : { calibrationAction: 'Delete' }),
  },
})

/** Changes the scales of these pages, or of all. Gives what holds now, whoever chose it. */
const changeScales = (
  { db, access }: DocumentCall,
  change: Scale,
  pageIds?: readonly string[] | null,
): Promise<Readonly<Record<string, Scale>>> =>
  changeContents(db, access, async (transaction) => {
    const { documentId } = access
    const pages = await transaction
      .selectFrom('pages')
      // Not by a join: of a new document, the database expects one page, and compares each with all scales.
      .select((page) => [
        'id',
        page
          .selectFrom('scales')
          .select('record')
          .whereRef('scales.document_id', '=', 'pages.document_id')
          .whereRef('scales.page_id', '=', 'pages.id')
          .as('record'),
      ])
      .where('document_id', '=', documentId)
      .$if(Boolean(pageIds), (rows) => rows.where('id', '=', sql<string>`any(${pageIds})`))
      .execute()
    const scales = pages.map(({ id, record }) => ({ id, record, scale: changeScale(record, change) }))
    const changed = new Map(scales.filter(({ record, scale }) => scale !== record).map(({ id, scale }) => [id, scale]))
    await writeScales(transaction, documentId, changed)
    return {
      result: Object.fromEntries(scales.map(({ id, scale }) => [id, scale ?? {}])),
      events: [...changed].map(([pageId, scale]) => scaleEvent(documentId, pageId, scale)),
    }
  })

export const scaleRoutes: Routes = {
  /** Of all pages at once: an export needs them, and a document may have thousands. */
  'GET /api/v1/documents/:documentId/data/calibrations': forDocument('Reader', (call) => {
    const which = sql`document_id = ${call.access.documentId}`
    const scales = readRecords(call.db, { table: 'scales', which, order: ['page_id'] })
    return answerList(call, '{"calibrations":{', scales, '}}', ({ id, text }) => `${JSON.stringify(id)}:${text}`)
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
  /** "All pages" at once: nobody sees some with the old scale and some with the new one. */
  'PUT /api/v1/documents/:documentId/data/calibrations': forDocument('Collaborator', async (call) => {
    const isChange = hasFields({ pageIds: maybe(isListOf(isId)), calibration: isScaleChange })
    const { pageIds, calibration } = await readBody<{ pageIds?: string[] | null; calibration: Scale }>(
      call,
      isChange,
      MAX_PAGES_BODY,
    )
    return { calibrations: await changeScales(call, calibration, pageIds) }
  }),
  'PUT /api/v1/documents/:documentId/data/:pageId/calibration': forDocument('Collaborator', async (call) => {
    const { pageId = '' } = call.params
    const { [pageId]: calibration } = await changeScales(call, await readBody<Scale>(call, isScaleChange), [pageId])
    if (!calibration) throw notFound()
    return { calibration }
  }),
}
