import { beforeEach, expect, it, vi } from 'vitest'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import {
  addToolbar,
  addTools,
  favoriteToolbarsStore,
  selectCurrentFavoriteToolbar,
  toolsOf,
} from '@/canvas/toolbox/favorite-toolbars'
import type { FavoriteToolbarRecord } from '@/canvas/toolbox/toolbar-records'
import { getState } from '@/core/store/access'
import { getMessagesList } from '@/ui/toasts/toasts-slice'
import { importToolbar, isToolbarFile, toolbarFile } from './toolbar-files'

const site: FavoriteToolbarRecord = { id: 'site', name: 'Site #1 review', icon: 'pin', toolIds: ['a'] }
const file = (content: string, name = 'A.QUILLORYTOOLBAR') => new File([content], name)
const messages = () => getMessagesList(getState()).join()
const count = () => favoriteToolbarsStore.getState().toolbarList.length

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  favoriteToolbarsStore.resetToInitialState()
  addTools([{ ...TOOL_CATALOGUE.ink, id: 'a', fill: '#00ff00', strokeWidth: 4 }])
  addToolbar(site)
})

it('brings a toolbar back from its file, beside the one that it was made of', async () => {
  const saved = toolbarFile(site)
  expect(saved.name).toBe('Site_1review.quillorytoolbar')
  expect(Object.keys(JSON.parse(await saved.text()))).toEqual(['id', 'name', 'icon', 'tools'])
  await importToolbar(saved)
  const added = selectCurrentFavoriteToolbar(getState())
  expect(added).toMatchObject({ name: 'Site #1 review (1)', icon: 'pin' })
  expect(toolsOf(favoriteToolbarsStore.getState(), added)).toMatchObject([
    { name: 'ink', fill: '#00ff00', strokeWidth: 4 },
  ])
  expect(added?.toolIds).not.toEqual(site.toolIds)
})

it.each([
  ['no JSON', 'reading toolbar file'],
  ['{"tools":[{"Id":"a","Type":"Ink"}]}', 'Invalid toolbar file format'],
  ['{"id":"a","tools":[]}', 'Invalid toolbar file format'],
  ['{"id":"a","tools":[{"Id":"a","Type":"Teleport"}]}', 'Invalid toolbar file format'],
  ['[]', 'Invalid toolbar file format'],
])('adds nothing for a file with %s, and says why', async (content, message) => {
  await importToolbar(file(content))
  expect(count()).toBe(1)
  expect(messages()).toContain(message)
})

it('knows its files by their names', () => {
  expect(isToolbarFile(file('{}'))).toBe(true)
  expect(isToolbarFile(file('{}', 'toolbar.txt'))).toBe(false)
  expect(messages()).toContain('Please select a .quillorytoolbar file')
})
