/*
 * Plays the user and the server around the command queue: page intents change markups in the
 * state, which also puts commands in the queue, a sender made by the test collects these, and
 * settling them stands for the answer. The page's lists of created and deleted ids show what is
 * still open. Every test gets a fresh state and user, but the queue lives in its module and in the
 * database, so it has to be emptied separately.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { getCreatedQueue, getDeletedQueue, getPageAnnotationMap } from '@/documents/annotations/collection'
import { setDocument } from '@/documents/store/documents-slice'
import {
  canvasPageAnnotationsCreate,
  canvasPageAnnotationsDelete,
  canvasPageAnnotationsReplace,
} from './annotation-intents/page-intents'
import { attachCommandSender, enqueueCommand, type QueuedCommand, settleCommand } from './command-queue'

const page = makePageKey({ pageId: 'page', documentKey: { documentId: 'cloud' } })
const markup = (fields: Partial<AnnotationRecord> = {}) => normalizeAnnotation({ type: 'image', ...fields })
const onPage = () => Object.values(getPageAnnotationMap(getState(), page) ?? {})

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocument({ id: 'cloud', isCloud: true, hasRemoteResources: true, role: 'owner' })
  setCurrentUser({ id: 'me' })
})

/**
 * Attaching hands over what waits before it returns, so the sender can be detached before the
 * first answer is given.
 */
async function settleAll() {
  const waiting: QueuedCommand[] = []
  const detach = await attachCommandSender((commands) => waiting.push(...commands))
  detach()
  for (const queued of waiting) await settleCommand(queued, true)
}

test('commands wait for a sender, in their order, until the server has answered', async () => {
  const resourceReferences = [{ key: 'picture' }]
  await canvasPageAnnotationsCreate(page, markup({ resourceReferences }))
  const [created] = onPage()
  // Spreading the created markup keeps its id, so both commands concern the same one.
  await canvasPageAnnotationsReplace(page, [{ before: created, after: markup({ ...created, subject: 'x' }) }])

  const sent: QueuedCommand[] = []
  // Attached only after both changes: the order has to come from the queue, not from the moment of
  // sending.
  const detach = await attachCommandSender((commands) => sent.push(...commands))
  expect(sent.map(({ command }) => command.type)).toEqual(['add', 'update'])
  const [add, update] = sent
  if (!add || !update) throw new Error('Two commands were expected')

  await settleCommand(add, true)
  // The update is still open, so the id stays listed although the add was answered; only the
  // second answer empties the list.
  expect(getCreatedQueue(getState(), page)).toEqual([created?.id])
  // Its bytes have arrived; copies needn't bring them again.
  expect(onPage()[0]?.resourceReferences).toEqual([{ key: 'picture', isRemote: true }])
  await settleCommand(update, true)
  expect(getCreatedQueue(getState(), page)).toEqual([])

  await canvasPageAnnotationsDelete(page, onPage())
  // The first sender is still attached, so the deletion arrives as the last entry of the same
  // array.
  const del = sent.at(-1)
  expect([del?.command.type, getDeletedQueue(getState(), page)]).toEqual(['del', [created?.id]])
  // An answer of false ends the waiting too.
  if (del) await settleCommand(del, false)
  expect(getDeletedQueue(getState(), page)).toEqual([])
  detach()
})

test('the next session sends what this one could not, for the same user', async () => {
  // Leftovers of the test before would be stored for the same user, and the list expected at the
  // end allows exactly one command.
  await settleAll()
  enqueueCommand(page, { type: 'add', annotation: markup({ id: 'left' }) })
  // Another instance of the module knows only what the database has.
  const path = './command-queue.ts?next-session'
  // The query makes it a different module address, so it is evaluated anew and its own maps start
  // empty.
  const next: typeof import('./command-queue') = await import(/* @vite-ignore */ path)
  const send = vi.fn<(commands: readonly QueuedCommand[]) => void>()
  setCurrentUser({ id: 'somebody else' })
  await next.attachCommandSender(send)
  expect(send).not.toHaveBeenCalled()
  setCurrentUser({ id: 'me' })
  await next.attachCommandSender(send)
  // Calls hold arguments, and these hold commands: one call with one command is [[[c]]], flattened
  // twice to [c].
  const sent = send.mock.calls.flat(2)
  expect(sent).toMatchObject([{ pageKey: { pageId: 'page' }, command: { type: 'add', annotation: { id: 'left' } } }])
})
