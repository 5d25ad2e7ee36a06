import { expect, test } from 'vitest'
import { createDeferred } from '../async/calls'
import { askForRecords, sendChange } from './server-answers'

interface Note {
  readonly title: string
  readonly page?: number
}
type Notes = Readonly<Record<string, Note>>

test('an answer leaves alone what has changed since it was asked for', async () => {
  let notes: Notes = { a: { title: 'A', page: 1 }, b: { title: 'B' }, c: { title: 'C' }, d: { title: 'D' } }
  const asked = askForRecords(
    'notes',
    () => notes,
    async () => {
      notes = { a: { title: 'A here', page: 1 }, c: { title: 'C here' }, d: { title: 'D' }, e: { title: 'E' } }
      return { a: { title: 'A', page: 2 }, b: { title: 'B there' }, d: { title: 'D there' }, f: { title: 'F' } }
    },
  )
  expect(await asked).toEqual({
    a: { title: 'A here', page: 2 },
    d: { title: 'D there' },
    e: { title: 'E' },
    f: { title: 'F' },
  })
})

test('what is on its way arrives before the server is asked', async () => {
  const stored: Record<string, Note> = {}
  const arrival = createDeferred<void>()
  const sent = sendChange('notes', async () => {
    await arrival.promise
    stored.a = { title: 'A' }
  })
  const asked = askForRecords(
    'notes',
    () => ({ a: { title: 'A' } }),
    async () => ({ ...stored }),
  )
  arrival.resolve()
  await sent
  expect(await asked).toEqual({ a: { title: 'A' } })
})
