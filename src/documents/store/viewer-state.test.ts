import { beforeEach, describe, expect, it, vi } from 'vitest'
import { rectToQuad } from '@/core/geometry/quads'
import { createLegacyRootState } from '@/core/store/intents'
import { setWholeState, store } from '@/core/store/store'
import { setSettings } from '@/core/user/current-user'
import { makePageKey, withBookDocumentId } from '@/core/values/document-keys'
import { removeLayer, setDocumentLayers } from './layers'
import {
  addActiveTab,
  addTabs,
  getActiveTabId,
  getNextTab,
  getPreviousTab,
  getTabs,
  getViewSetting,
  removeAllTabs,
  removeDocumentTabs,
  removeTab,
  reorderTab,
  setActiveTab,
  setTabs,
  updateActiveTab,
} from './tabs'
import {
  copySelectedText,
  DEFAULT_SELECTION_MENU,
  documentViewerSlice,
  getActiveLayerId,
  getActiveLayerIdSetting,
  getHiddenLayerIds,
  getHiddenUsers,
  hideUsers,
  resetSettings,
  setActiveLayerId,
  setFocusedDocumentPageKey,
  setTextSelect,
  showUsers,
  toggleLayerVisibility,
} from './viewer-state'

const layer = (id: string, parentId?: string) => ({
  id,
  label: id,
  isStatic: false,
  isPrivate: false,
  ...(parentId ? { parentId } : {}),
})
const hidden = () => getHiddenLayerIds('doc')(store.getState())

beforeEach(() => {
  setWholeState(createLegacyRootState())
  setDocumentLayers('doc', { a: layer('a'), b: layer('b', 'a'), c: layer('c', 'b'), d: layer('d') })
})

describe('layers', () => {
  it('are hidden and shown with all below them', () => {
    toggleLayerVisibility('doc', 'd')
    toggleLayerVisibility('doc', 'a')
    expect(hidden()).toEqual(['a', 'b', 'c', 'd'])
    toggleLayerVisibility('doc', 'b')
    expect(hidden()).toEqual(['a', 'd'])
  })

  it('are hidden as the document opens, until the user chooses', () => {
    setDocumentLayers('doc', { a: layer('a'), d: { ...layer('d'), isHidden: true } })
    expect(hidden()).toEqual(['d'])
    toggleLayerVisibility('doc', 'd')
    expect(hidden()).toEqual([])
  })

  it('are forgotten when they go, and with their document', () => {
    setActiveLayerId('d')
    toggleLayerVisibility('doc', 'd')
    removeLayer('doc', 'd')
    expect([hidden(), getActiveLayerIdSetting(store.getState())]).toEqual([[], null])
    store.dispatch({ type: 'documents/remove', payload: ['doc'] })
    expect(hidden()).toBeNull()
  })

  it('are in hand again when their document comes back into view', () => {
    const target = () => getActiveLayerId({ documentId: 'doc' })(store.getState())
    resetSettings('doc')
    setActiveLayerId('d')
    resetSettings('other')
    setActiveLayerId('personal')
    // Also after a restart
    const { persist, getState, setState } = documentViewerSlice
    if (persist) setState(persist.load(persist.save(getState())))
    resetSettings('doc')
    expect(target()).toBe('d')
    resetSettings('third')
    expect(getActiveLayerIdSetting(store.getState())).toBeNull()
  })

  it('take no new markups once they are deleted, also while the file still has them', () => {
    const target = () => getActiveLayerId({ documentId: 'doc' })(store.getState())
    setActiveLayerId('d')
    expect(target()).toBe('d')
    setDocumentLayers('doc', { d: { ...layer('d'), isDeleted: true } })
    expect(target()).toBe('general')
  })

  it('take new markups of the page that has the focus only, in a combined view', () => {
    const book = withBookDocumentId({ projectId: 'p', kind: 'k', bookId: 'b', rev: 1, fromMultiBook: true })
    const page = makePageKey({ pageId: 'page', documentKey: book })
    const target = (key: Parameters<typeof getActiveLayerId>[0]) => getActiveLayerId(key)(store.getState())
    expect(target({ documentId: 'doc' })).toBe('general')
    setActiveLayerId('d')
    expect([target({ documentId: 'doc' }), target(page)]).toEqual(['d', 'general'])
    setFocusedDocumentPageKey(page)
    expect(target(page)).toBe('general')
    setDocumentLayers(book.documentId, { d: layer('d') })
    expect([target(page), target(makePageKey({ pageId: 'other', documentKey: book }))]).toEqual(['d', 'general'])
  })
})

it('copies selected words line by line, whether a line is selected as a whole or in part', async () => {
  const written = vi.fn(async (_text: string) => undefined)
  vi.stubGlobal('navigator', { clipboard: { writeText: written } })
  const line = (text: string, y: number) => ({ ...rectToQuad({ left: 0, top: y, right: 50, bottom: y - 10 }), text })
  setTextSelect({ page: [line('the lazy dog', 40), line('', 40), line('a whole line\n', 28), line('while', 16)] })
  expect(store.dispatch(copySelectedText())).toBe(true)
  await vi.waitFor(() => expect(written).toHaveBeenCalledWith('the lazy dog\na whole line\nwhile'))
  vi.unstubAllGlobals()
})

it('hides and shows the markups of users, and ends every selection', () => {
  setWholeState({ ...store.getState(), canvasSelections: { doc: { page: ['a'] } } })
  hideUsers(['a', 'b'])
  hideUsers(['c', 'a'])
  showUsers(['b'])
  expect([getHiddenUsers(store.getState()), store.getState().canvasSelections]).toEqual([['c', 'a'], null])
})

it('saves the viewer without what is going on, and loads what older versions saved', () => {
  const { persist } = documentViewerSlice
  const state = documentViewerSlice.getState()
  const menu = { ...DEFAULT_SELECTION_MENU, contextMenuPoint: { left: 1, top: 2 }, isExpanded: true }
  const saved = persist?.save({ ...state, selectionMenu: menu })
  expect(persist?.load(saved).selectionMenu).toEqual({ ...DEFAULT_SELECTION_MENU, isExpanded: true })
  expect(persist?.load({ grid: 'dots' })).toEqual({ ...state, grid: 'dots' })
})

describe('tabs', () => {
  const ids = () =>
    getTabs(store.getState())
      .map(({ id }) => id)
      .join('')
  const tab = (id: string) => ({ id, documentId: `doc-${id}` })

  it('open with the settings of the user and keep their own', () => {
    setSettings({ pageFit: '', pageLayout: 'double' })
    addActiveTab(tab('a'))
    expect(getTabs(store.getState())[0]).toMatchObject({ ...tab('a'), pageFit: 'page', pageLayout: 'double' })
    updateActiveTab({ pageLayout: 'single' })
    addActiveTab(tab('b'))
    addActiveTab(tab('a'))
    expect([ids(), getViewSetting('pageLayout')(store.getState())]).toEqual(['ab', 'single'])
    addTabs(['doc-a', 'new', 'new'])
    expect([getTabs(store.getState()).length, getActiveTabId(store.getState())]).toEqual([4, 'a'])
  })

  it('go round from the last to the first', () => {
    setTabs(['a', 'b', 'c'].map(tab))
    const around = (active: string | undefined) => {
      setActiveTab(active)
      return [getPreviousTab(store.getState())?.id, getNextTab(store.getState())?.id]
    }
    expect(['a', 'b', 'c', undefined].map(around)).toEqual([
      ['c', 'b'],
      ['a', 'c'],
      ['b', 'a'],
      ['c', 'a'],
    ])
  })

  it('move and close, and take the hidden layers of their document along', () => {
    setTabs([...['a', 'b', 'c'].map(tab), { id: 'd', documentId: 'doc' }])
    reorderTab({ id: 'a' }, 2)
    reorderTab({ id: 'x' }, 0)
    expect(ids()).toBe('bcad')
    toggleLayerVisibility('doc', 'd')
    store.dispatch(removeTab('b'))
    store.dispatch(removeTab('unknown'))
    store.dispatch(removeDocumentTabs('doc'))
    expect([ids(), hidden()]).toEqual(['ca', null])
    store.dispatch({ type: 'documents/remove', payload: ['doc-c'] })
    expect(ids()).toBe('a')
    removeAllTabs()
    expect(ids()).toBe('')
  })
})

it('reports a missing document, and has a layer all the same', () => {
  const error = vi.spyOn(console, 'error').mockReturnValue()
  expect(getActiveLayerId(null)(store.getState())).toBe('general')
  expect(error).toHaveBeenCalled()
  error.mockRestore()
})
