/*
 * Draws three markups in quick succession, restarts the server and counts the stored
 * DocumentModified events, to show that stopping does not swallow the delayed one.
 */
import { expect, it } from 'vitest'
import { newId } from '@/core/values/ids'
import { openDatabase } from '../database/database'
import { post, upload } from '../testing/documents'
import { startTestServer } from '../testing/test-server'

it('tells of the last change before the server ends', async () => {
  const server = await startTestServer()
  const ann = await server.register('ann')
  const document = await upload(ann)
  const draw = (markup = { annotationId: newId(), type: 'Ink' }) => post(ann, document, 'AddAnnot', markup)
  // One after another: the first is told at once, the other two fall into the waiting time and
  // share one event.
  for (let count = 0; count < 3; count++) await draw()
  await server.restart(async () => {
    const db = await openDatabase(server.databaseUrl)
    const events = await db.selectFrom('events').selectAll().where('channel', '=', document.id).execute()
    await db.destroy()
    // The first change, and what came soon after it
    expect(events.filter((event) => JSON.stringify(event).includes('DocumentModified'))).toHaveLength(2)
  })
  await server.stop()
})
