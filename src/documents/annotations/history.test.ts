import { beforeEach, expect, it, vi } from 'vitest'
import { dispatch, getState } from '@/core/store/access'
import { createLegacyRootState, intentRegistry, intents } from '@/core/store/intents'
import { getRules } from '@/core/store/state-rules'
import { setWholeState, store } from '@/core/store/store'
import { makePageKey, withBookDocumentId } from '@/core/values/document-keys'
import { addDocument, changeDocument } from '../store/documents-slice'
import { setDocumentPages } from '../store/pages-slice'
import {
  type AnnotationChange,
  canRedo,
  canUndo,
  canvasHistoryBookRedo,
  canvasHistoryBookUndo,
  getDocumentHistory,
  type HistoryOperation,
  MAX_HISTORY_LENGTH,
  withHistory,
} from './history'

declare module '@/core/store/root-state' {
  interface Intents {
    testEdit: HistoryOperation<string>
    testEditUndo: HistoryOperation<string>
    testEditRedo: HistoryOperation<string>
  }
}

const documentKey = { documentId: 'doc' }

/** A change whose markup's id tells what it does. */
const change = (id: string, pageId = 'page'): AnnotationChange => ({
  after: { pageKey: makePageKey({ pageId, documentKey }), annotation: { id } as never },
})
const idOf = ({ after }: AnnotationChange) => after?.annotation.id ?? ''
const applied: string[] = []

const handler = vi.fn(async ({ changes }: { changes?: readonly AnnotationChange[] | null | undefined }) => {
  const ids = (changes ?? []).map(idOf)
  applied.push(...ids)
  const opposite = ids.map((id) => change(id.startsWith('-') ? id.slice(1) : `-${id}`))
  return { changes: opposite, result: 'done' }
})
intentRegistry.pairs(withHistory({ name: 'testEdit', handler }))

const edit = (id: string, key: { documentId: string } = documentKey) =>
  intents.testEdit(key, { documentKey: key, changes: [change(id)] })
const can = () => [canUndo(documentKey)(getState()), canRedo(documentKey)(getState())]

beforeEach(() => {
  setWholeState(createLegacyRootState())
  applied.length = 0
})

it('undoes and redoes step by step; something new ends the redo chain', async () => {
  expect(await edit('a')).toBe('done')
  await edit('b')
  // Pressed twice in a row, without waiting.
  await Promise.all([canvasHistoryBookUndo(documentKey), canvasHistoryBookUndo(documentKey)])
  expect(applied.splice(0)).toEqual(['a', 'b', '-b', '-a'])
  expect(can()).toEqual([false, true])
  await canvasHistoryBookRedo(documentKey)
  expect(applied).toEqual(['a'])
  expect(can()).toEqual([true, true])
  await edit('c')
  expect(can()).toEqual([true, false])
})

it('is the same after it was saved, though what a step has not changed of a markup is written once', async () => {
  const place = (annotation: object) => ({ pageKey: makePageKey({ pageId: 'page', documentKey }), annotation })
  const geometry = [{ type: 'M', x: 1234, y: 5678 }]
  const before = place({ id: 'a', geometry, matrix: [1, 0, 0, 1, 0, 0], label: 'gone' })
  const changes = [{ before, after: place({ id: 'a', geometry, matrix: [1, 0, 0, 1, 9, 9] }) }, change('b')]
  const { canvasHistoryBookUndoAdd } = intents
  canvasHistoryBookUndoAdd(documentKey, { documentKey, changes: changes as never, createdAt: 1, action: 'testEdit' })
  const persist = getRules('canvasHistory')?.persist
  const saved = JSON.stringify(persist?.save(getState().canvasHistory as never))
  expect(saved.split('5678')).toHaveLength(2)
  expect(JSON.parse(JSON.stringify(persist?.load(JSON.parse(saved))))).toMatchObject(
    JSON.parse(JSON.stringify(getState().canvasHistory)),
  )
})

it('notes nothing for an empty edit, and only ends the redo chain for one that skips the history', async () => {
  await edit('a')
  await canvasHistoryBookUndo(documentKey)
  expect(await intents.testEdit(documentKey, { documentKey, changes: [] })).toEqual({})
  expect(can()).toEqual([false, true])
  await intents.testEdit(documentKey, { documentKey, changes: [change('b')] }, { skipHistory: true })
  expect(can()).toEqual([false, false])
})

it('keeps the newest steps', async () => {
  for (let i = 0; i <= MAX_HISTORY_LENGTH; i++) await edit(`${i}`)
  const { undo } = getDocumentHistory(getState(), documentKey)
  expect([undo?.length, idOf(undo?.[0]?.changes[0] ?? {})]).toEqual([MAX_HISTORY_LENGTH, '-1'])
})

it('keeps a step that could not be replayed, and removes one whose ids were rewritten meanwhile', async () => {
  await edit('a')
  handler.mockRejectedValueOnce(new Error('offline'))
  await expect(canvasHistoryBookUndo(documentKey)).rejects.toThrow('offline')
  expect(can()).toEqual([true, false])

  const update = (entries: readonly object[]) => entries.map((entry) => ({ ...entry })) as never
  handler.mockResolvedValueOnce({ changes: [change('a')], result: 'done', update } as never)
  await canvasHistoryBookUndo(documentKey)
  expect(can()).toEqual([false, true])
})

it('takes nothing back as long as the user may only read', async () => {
  await edit('a')
  addDocument({ id: 'doc', title: 'Plan', role: 'reader' })
  await canvasHistoryBookUndo(documentKey)
  expect([applied, can()]).toEqual([['a'], [false, false]])
  changeDocument('doc', { role: 'collaborator' })
  await canvasHistoryBookUndo(documentKey)
  expect(applied).toEqual(['a', '-a'])
})

it('undoes the newest step of all documents that a combined view shows', async () => {
  const books = ['b1', 'b2'].map((bookId) => withBookDocumentId({ projectId: 'p', kind: 'document', bookId, rev: 1 }))
  const view = { type: 'multi-book', documentId: 'view' } as const
  setDocumentPages(
    'view',
    books.map((key, index) => ({ id: key.bookId, index, documentKey: key })),
  )
  const now = vi.spyOn(Date, 'now')
  for (const [index, time] of [2, 1].entries()) {
    now.mockReturnValue(time)
    const key = books[index] ?? documentKey
    await intents.testEdit(key, { documentKey: key, changes: [change(`${time}`)] })
  }
  now.mockRestore()
  applied.length = 0
  expect(canUndo(view)(getState())).toBe(true)
  await canvasHistoryBookUndo(view)
  await canvasHistoryBookUndo(view)
  expect(applied).toEqual(['-2', '-1'])
})

it.each([
  ['page', 'documentsPages/deletePages', ['doc', ['gone']]],
  ['layer', 'documentLayers/remove', ['doc', 'gone']],
  ['layer of the file', 'documentLayers/change', ['doc', 'gone', { isDeleted: true }]],
])('forgets the steps that touch a %s that goes', (_, type, payload) => {
  for (const id of ['gone', 'stays']) {
    const { after } = change(id, id)
    const changes = [after ? { before: { ...after, annotation: { ...after.annotation, layerId: id } } } : {}]
    dispatch('canvasHistoryBookUndoAdd', documentKey, { documentKey, changes, createdAt: 1, action: 'testEditUndo' })
  }
  store.dispatch({ type, payload })
  const { undo } = getDocumentHistory(getState(), documentKey)
  expect(undo?.map(({ changes }) => changes[0]?.before?.annotation.id)).toEqual(['stays'])
})
