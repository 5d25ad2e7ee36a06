import { beforeEach, expect, it } from 'vitest'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { dispatch, getState } from '@/core/store/access'
import '@/core/store/store'
import {
  canvasToolUpdate,
  selectCurrentToolRecord,
  selectPreviousTool,
  selectToolRecord,
  setCurrentTool,
  setToolProperties,
} from './current-tool'
import { getToolsAnnotation, setToolsAnnotation } from './edited-annotation'
import { addToolbar, addTools, favoriteToolbarsStore } from './favorite-toolbars'
import { selectShowFavoriteToolbar, selectShowStandardToolbar, setShowStandardToolbar } from './toolbar-visibility'

const favorite = { ...TOOL_CATALOGUE.ink, id: 'my-red-pen', stroke: '#ff0000' }

beforeEach(() => {
  dispatch('canvasSetTools', TOOL_CATALOGUE)
  dispatch('canvasCurrentToolSet', 'pan')
  dispatch('uiSet', 'groupSettings', {})
  dispatch('uiSet', 'activeToolGroup', null)
  favoriteToolbarsStore.resetToInitialState()
  addTools([favorite])
})

it('opens the group of a chosen tool and forgets the subject of the tool before it', () => {
  dispatch(setCurrentTool('ink', { subject: 'Door' }))
  dispatch(setCurrentTool('rectangle'))
  expect(getState().ui).toMatchObject({ activeToolGroup: 'shape', groupSettings: { pen: 'ink', shape: 'rectangle' } })
  expect(selectPreviousTool(getState())).toBe('ink')
  expect(selectToolRecord(getState(), 'ink')?.subject).toBeNull()

  dispatch(setCurrentTool('select'))
  expect(getState().ui.activeToolGroup).toBe('shape')
})

it('leaves the subject to a tool on one of the own toolbars: it was saved with it', () => {
  dispatch(setCurrentTool(favorite.id))
  canvasToolUpdate(favorite, { subject: 'Door' })
  dispatch(setCurrentTool('rectangle'))
  expect(selectToolRecord(getState(), favorite.id)?.subject).toBe('Door')
})

it.each([
  ['the pan key is held', 'pan', 'shortcut', 'Door'],
  ['a tool is held by its key', 'eraser', 'temporary', 'Door'],
  ['another tool is chosen by its key', 'eraser', 'shortcut', null],
  ['a tool of the own toolbars is chosen', favorite.id, undefined, null],
] as const)('%s: the subject becomes %4$s', (_, toolId, reason, subject) => {
  dispatch(setCurrentTool('ink', { subject: 'Door' }))
  dispatch(setCurrentTool(toolId, null, reason && { reason }))
  expect(selectToolRecord(getState(), 'ink')?.subject).toBe(subject)
})

it("chooses and changes tools of the user's own toolbars, and leaves unknown ones alone", () => {
  dispatch(setCurrentTool('ink'))
  dispatch(setCurrentTool(favorite.id, { strokeWidth: 7 }))
  expect(selectCurrentToolRecord(getState())).toEqual({ ...favorite, strokeWidth: 7 })
  expect(selectPreviousTool(getState())).toBe('ink')

  const before = getState()
  dispatch(setCurrentTool('no such tool'))
  dispatch(setToolProperties('no such tool', { stroke: '#000000' }))
  expect(getState()).toBe(before)
})

it('takes a tool from the catalogue when the stored tools are older than it', () => {
  const { cloud: _missing, ...older } = TOOL_CATALOGUE
  dispatch('canvasSetTools', older)
  dispatch(setCurrentTool('cloud', { strokeWidth: 3 }))
  expect(selectCurrentToolRecord(getState())).toEqual({ ...TOOL_CATALOGUE.cloud, strokeWidth: 3 })
})

it('restyles the markup that is being made, but no signature', () => {
  const annotation = { id: 'a', type: 'rectangle', stroke: '#000000' } as NonNullable<
    ReturnType<typeof getToolsAnnotation>
  >
  setToolsAnnotation(annotation)
  canvasToolUpdate(TOOL_CATALOGUE.signature, { stroke: '#00ff00' })
  expect(getToolsAnnotation()).toBe(annotation)
  canvasToolUpdate(TOOL_CATALOGUE.rectangle, { stroke: '#00ff00' })
  expect(getToolsAnnotation()).toMatchObject({ id: 'a', stroke: '#00ff00' })
})

it('pans when the toolbar of the current tool goes', () => {
  dispatch(setCurrentTool('ink'))
  dispatch(setShowStandardToolbar(false))
  expect(getState().canvasCurrentTool).toBe('pan')
  expect(selectShowStandardToolbar(getState())).toBe(false)
})

it('shows the favourite toolbar as soon as there is a tool of the user', () => {
  expect(selectShowFavoriteToolbar(getState())).toBe(false)
  addToolbar({ id: 'mine', name: 'Mine', icon: 'star', toolIds: [favorite.id] })
  expect(selectShowFavoriteToolbar(getState())).toBe(true)
})
