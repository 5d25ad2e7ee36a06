/*
 * Measures the way of markups to a test server and back, with the client modules running in a
 * simulated tab. Setup at the top level has to finish first: server, user, uploaded document, then
 * the tab and its connection. The first figure queues the markups offline and sends them, and the
 * second reads the same page, so their order matters.
 */
import { normalizeAnnotation } from '@/annotations/records'
import { makePageKey } from '@/core/values/document-keys'
import { upload } from '../server/testing/documents'
import { startTestServer } from '../server/testing/test-server'
import { SimulatedBrowser, SimulatedTab, simulateTabs } from '../src/sync/simulated-tabs'
import { figure } from './figure'

const server = await startTestServer()
const ann = await server.register('ann')
const place = await upload(ann)
// Set before the client modules are imported below, so that they find the address even if they
// read it while loading.
Object.assign(globalThis, { customEnv: { apiUrl: `${server.url}/api/v1` } })
simulateTabs()
const tab = new SimulatedTab(new SimulatedBrowser())
const pageKey = makePageKey({ pageId: place.page, documentKey: { documentId: place.id } })

const { queue, sync } = await tab.run(async () => {
  const { setAuthHooks } = await import('@/services/http-client')
  setAuthHooks({ getAuthToken: async () => ann.token })
  const { connectMarkups } = await import('@/sync/markup-connection')
  connectMarkups('guest')
  return { queue: await import('@/sync/command-queue'), sync: await import('@/sync/page-sync') }
})

async function measure(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await tab.run(work)
  return performance.now() - start
}

const COUNT = 5000
/**
 * Stroke i runs in 40 points from (i, 0) to (i + 39, 117); together they carry 200,000 points.
 */
const markups = Array.from({ length: COUNT }, (_, index) =>
  normalizeAnnotation({
    id: `m${index}`,
    type: 'ink',
    geometry: Array.from({ length: 40 }, (_, i) => ({ type: i === 0 ? 'M' : 'L', x: index + i, y: i * 3 }) as const),
  }),
)

figure('5,000 markups made offline reach the server after the connection is back', {
  unit: 'ms',
  limit: 10_000,
  async measure() {
    tab.isOnline = false
    tab.run(() =>
      queue.enqueueCommands(
        pageKey,
        markups.map((annotation) => ({ type: 'add' as const, annotation })),
      ),
    )
    // Tried while still offline and its time dropped, so the timed call starts from a queue that
    // has already met a lost connection.
    await measure(() => queue.sendEverything(1000))
    tab.isOnline = true
    const time = await measure(() => queue.sendEverything(60_000))
    // The server itself is asked, so a queue that gives up early can't pass for a quick one.
    const { body } = await ann('GET', `/api/v1/documents/${place.id}/data/${place.page}/annotations`)
    if (body.annotations.length !== COUNT) throw new Error(`Only ${body.annotations.length} arrived`)
    return time
  },
})

figure('first sight of a page with 5,000 markups, fetched and read', {
  unit: 'ms',
  limit: 3000,
  measure: () => measure(() => sync.syncPageAnnotations(pageKey)),
})
