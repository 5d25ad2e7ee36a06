/*
 * Times a running test server through its HTTP interface and its notification hub, from a long
 * list of documents to fifty people drawing on one. The awaits at the top level run in order and
 * share one server: an account and an uploaded document come first, then rows written straight
 * into the database, which refer to both. The counters for uploads and markups go on across
 * repeated measurements, so that ids are never used twice.
 */
import { HubConnectionBuilder, LogLevel } from '@microsoft/signalr'
import { sql } from 'kysely'
import { post, share, upload } from '../server/testing/documents'
import { startTestServer } from '../server/testing/test-server'
import { figure } from './figure'

const server = await startTestServer()
const ann = await server.register('ann')
const place = await upload(ann)
/**
 * The query has neither a filter nor an order, so it has to run while `ann` is the only account
 * registered here, before the fifty people further down.
 */
const [user] = await server.db.selectFrom('users').select('id').execute()
const owner = user?.id ?? ''

const COUNT = 5000
// The id is computed from the row number, so the two inserts below arrive at the same ids without
// reading any back.
await sql`insert into documents (id, title, owner_id) select md5(i::text), 'Plan ' || i, ${owner} from generate_series(1, ${COUNT}) i`.execute(
  server.db,
)
await sql`insert into document_users (document_id, user_id, role) select md5(i::text), ${owner}, 'Owner' from generate_series(1, ${COUNT}) i`.execute(
  server.db,
)
// Each document gets a single page, and all of these pages share the resource of the one real
// upload.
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
    // Each answer names where the next request goes on, and the list ends with the answer that has
    // no token.
    const answer: Awaited<ReturnType<typeof ann>> = await ann('GET', `/api/v1/documents?continuationToken=${token}`)
    found += answer.body.documents.length
    token = answer.body.continuationToken
  }
  // The uploaded document comes on top of the 5,000 inserted ones, so a complete list has at least
  // 5,001.
  if (found <= COUNT) throw new Error(`Only ${found} documents came`)
}

figure('list of 5,000 documents', { unit: 'ms', limit: 1000, measure: () => measure(readList) })

/** A PDF whose size is that of a stream in it */
function createLargePdf(size: number): Uint8Array<ArrayBuffer> {
  const start = `%PDF-1.7\n4 0 obj<</Length ${size}>>stream\n`
  const objects = [
    '\nendstream endobj\n',
    '1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n',
    '2 0 obj<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 600 800]>>endobj\n',
    '3 0 obj<</Type/Page/Parent 2 0 R>>endobj\n',
  ]
  // Counts bytes by the length of strings, which holds because the text is pure ASCII. For a size
  // of 100, the start has 38 characters and the end of the stream 18, so object 1 begins at 156.
  let at = start.length + size
  // Each entry is the end of one piece and so the start of the next: the first three are the
  // offsets of objects 1 to 3, and the last is that of the xref table.
  const places = objects.map((object) => {
    at += object.length
    return String(at).padStart(10, '0')
  })
  // Object 4, the stream, comes first in the file, right after the 9 bytes of the header line.
  const rows = [...places.slice(0, 3), '0000000009'].map((place) => `${place} 00000 n \n`).join('')
  const end = `${objects.join('')}xref\n0 5\n0000000000 65535 f \n${rows}trailer<</Size 5/Root 1 0 R>>\nstartxref\n${at}\n%%EOF`
  const file = new Uint8Array(start.length + size + end.length)
  file.set(new TextEncoder().encode(start))
  file.set(new TextEncoder().encode(end), start.length + size)
  return file
}

const file = createLargePdf(100 * 2 ** 20)
let uploads = 0
figure('upload of 100 MB', {
  unit: 'ms',
  limit: 1000,
  measure: () =>
    measure(async () => {
      const form = new FormData()
      // Changes one byte inside the stream before the Blob is made, so that successive uploads
      // differ in content. The byte wraps around after 255.
      file[1000] = ++uploads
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

const [PEOPLE, STROKES] = [50, 5]
const shared = await upload(ann)
const link = await share(ann, shared.id, 'Collaborator')
let seen = 0
const people = await Promise.all(
  Array.from({ length: PEOPLE }, async (_, index) => {
    const person = await server.register(`person${index}`)
    await person('GET', `/api/v1/documents/links/${link}`)
    const connection = new HubConnectionBuilder()
      .withUrl(`${server.url}/api/v1/notification-hub`, { accessTokenFactory: () => person.token ?? '' })
      .configureLogging(LogLevel.None)
      .build()
    // Listens before the connection starts, so that no message can slip by. All connections add to
    // the same counter.
    connection.on('ReceivePageData', () => seen++)
    await connection.start()
    await connection.invoke('DocumentListenStart', shared.id, '')
    return person
  }),
)

figure(`${PEOPLE} people on one document: ${STROKES} strokes of each, until everybody has seen them all`, {
  unit: 'ms',
  limit: 1500,
  measure: () =>
    measure(async () => {
      seen = 0
      await Promise.all(
        people.map(async (person) => {
          // One person's strokes follow each other, each after the answer to the last, while the
          // fifty people draw at the same time.
          for (let i = 0; i < STROKES; i++)
            await post(person, shared, 'AddAnnot', { annotationId: `bench-${++markups}` })
        }),
      )
      // 250 strokes have to reach 50 connections, the sender's own included, which makes 12,500
      // messages. The pauses let them come in. The count relies on one message for each stroke and
      // connection: with fewer, the wait would go on.
      while (seen < PEOPLE * PEOPLE * STROKES) await new Promise((resolve) => setTimeout(resolve, 5))
    }),
})
