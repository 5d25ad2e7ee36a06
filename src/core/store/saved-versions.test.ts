import { expect, it } from 'vitest'
import { bringUpToDate, STATE_VERSION, versionOf } from './saved-versions'

it('brings the forms of earlier versions up to date, and leaves newer and damaged ones as they are', () => {
  const page = { id: 'a', index: 0 }
  const newer = { id: 'b', index: 1 }
  const step = { entryId: 'x', action: 'annotationsChange' }
  const saved = {
    documents: {
      entries: { doc: { isCloud: true }, two: { dataOffloaded: true, ownerId: 'ann' }, cutOff: { status: 6 } },
    },
    waitingDocuments: { three: { title: 'Mine', ownerId: 'ann' }, sent: { isUploading: true, ownerId: 'ann' } },
    documentsPages: { byDocument: { doc: ['a'], two: ['b'] }, collection: { a: page }, pages: { two: { b: newer } } },
    documentBookmarks: { entries: { x: { id: 'x' }, lost: {} }, byDocument: { doc: ['x', 'gone'], two: [] } },
    canvasHistory: { undo: { doc: [step, {}], two: null }, redo: 5 },
    canvasTabs: 'damaged',
    ui: { showStandardToolbar: false, showFavoriteToolbar: true },
    userSettings: { showFavoriteToolbar: false },
  }
  const current = {
    documents: {
      entries: {
        doc: { isCloud: true },
        two: { dataOffloaded: true, ownerId: 'guest', owner: 'Guest' },
        three: { title: 'Mine', ownerId: 'guest', owner: 'Guest' },
        cutOff: { status: 6, isUploading: true },
      },
    },
    waitingDocuments: { sent: { isUploading: true, ownerId: 'ann' } },
    documentsPages: {
      byDocument: { doc: ['a'] },
      firstPages: { two: ['b'] },
      pages: { doc: { a: page }, two: { b: newer } },
    },
    bookmarks: { collection: { doc: { x: { id: 'x' } }, two: {} }, byDocumentStatus: {} },
    documentBookmarks: {},
    canvasHistory: { undo: { doc: { x: step, 1: {} }, two: null }, redo: 5 },
    canvasTabs: 'damaged',
    ui: saved.ui,
    userSettings: saved.userSettings,
    earlyUserSettings: { showStandardToolbar: false },
  }
  expect(bringUpToDate(saved)).toEqual(current)
  expect(bringUpToDate({ ...current, _persist: { version: STATE_VERSION } })).toMatchObject(current)
  expect([{}, { _persist: 7 }, { _persist: { version: 'x' } }, { _persist: { version: 9 } }].map(versionOf)).toEqual([
    0, 0, 0, 9,
  ])
})

it('takes in bookmarks that a window with an earlier version has saved since', () => {
  const [x, y] = [{ id: 'x', title: 'by now' }, { id: 'y' }]
  const saved = {
    _persist: { version: STATE_VERSION },
    bookmarks: { collection: { doc: { x } }, byDocumentStatus: { doc: 'done' } },
    documentBookmarks: { entries: { x: { id: 'x' }, y }, byDocument: { doc: ['y', 'x'] } },
  }
  const bookmarks = { collection: { doc: { x, y } }, byDocumentStatus: { doc: 'done' } }
  expect(bringUpToDate(saved)).toMatchObject({ bookmarks, documentBookmarks: {} })
})
