import { sql } from 'kysely'
import { post, upload } from '../server/testing/documents'
import { startTestServer } from '../server/testing/test-server'
import { figure } from './figure'

const server = await startTestServer()
const ann = await server.register('ann')
const place = await upload(ann)
const [user] = await server.db.selectFrom('users').select('id').execute()
const owner = user?.id ?? ''

const COUNT = 5000
await sql`insert into documents (id, title, owner_id) select md5(i::text), 'Plan ' || i, ${owner} from generate_series(1, ${COUNT}) i`.execute(
  server.db,
)
await sql`insert into document_users (document_id, user_id, role) select md5(i::text), ${owner}, 'Owner' from generate_series(1, ${COUNT}) i`.execute(
  server.db,
)
await sql`insert into pages (document_id, id, position, resource_id, record)
  select md5(i::text), 'p' || i, 0, ${place.id}, '{"resourcePageNo": 1}' from generate_series(1, ${COUNT}) i`.execute(
  server.db,
)

async function measure(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

async function readList() {
  let [found, token]: [number, string | undefined] = [0, '']
  while (token !== undefined) {
    const answer: Awaited<ReturnType<typeof ann>> = await ann('GET', `/api/v1/documents?continuationToken=${token}`)
    found += answer.body.documents.length
    token = answer.body.continuationToken
  }
  if (found <= COUNT) throw new Error(`Only ${found} documents came`)
}

figure('list of 5,000 documents', { unit: 'ms', limit: 1000, measure: () => measure(readList) })

const file = new Uint8Array(100 * 2 ** 20)
file.set(new TextEncoder().encode('%PDF-1.7'))
let uploads = 0
figure('upload of 100 MB', {
  unit: 'ms',
  limit: 1000,
  measure: () =>
    measure(async () => {
      const form = new FormData()
      file[file.length - 1] = ++uploads
      form.set('file', new Blob([file]), 'a.pdf')
      const { status } = await ann('POST', `/api/v1/resources/large-${uploads}`, form)
      if (status !== 204) throw new Error(`Refused: ${status}`)
    }),
})

/** Two hundred people who each draw a markup at the same moment */
let markups = 0
figure('200 markups at once on one document, the last answer', {
  unit: 'ms',
  limit: 500,
  measure: () =>
    measure(() =>
      Promise.all(
        Array.from({ length: 200 }, () => post(ann, place, 'AddAnnot', { annotationId: `bench-${++markups}` })),
      ),
    ),
})
