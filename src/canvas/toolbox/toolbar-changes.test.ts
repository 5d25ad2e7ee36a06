/*
 * Runs the changes to the user's toolbars and tools against a fake server and checks what is left
 * in the store, which tool is in hand and which requests went out. Before a test starts, the store
 * holds one toolbar, `mine`, with the tools a to d, c is in hand, and a user is signed in. A test
 * steers the server by assigning `answer`, and `requests` records what was asked. A change shows
 * in the store at once; a 400 takes it back, while a 502 leaves it to be sent later.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { createDeferred } from '@/core/async/calls'
import { dispatch, getState } from '@/core/store/access'
import { setCurrentUser } from '@/core/user/current-user'
import { answerRequests, refusal } from '@/services/fake-server'
import { selectCurrentTool, setCurrentTool, setToolProperties } from './current-tool'
import {
  addToolbar,
  addTools,
  favoriteToolbarsStore,
  GUEST_TOOLBAR_ID,
  getFavoriteTool,
  selectCurrentFavoriteToolbar,
  selectFavoriteToolbars,
} from './favorite-toolbars'
import {
  addFavoriteToolbarTool,
  removeFavoriteToolbarTool,
  reorderFavoriteToolbarTool,
  replaceFavoriteToolbarTool,
  sendEditedTools,
} from './tool-changes'
import { buildFavoriteToolbar, createFavoriteToolbar, deleteFavoriteToolbar } from './toolbar-changes'
import { type ApiToolbar, toApiToolbarTool } from './toolbar-records'
import { loadFavoriteToolbars, onToolbarDeleted, onToolbarSaved, requestGuestToolbarSync } from './toolbar-sync'

// Vitest lifts this above the imports, so the settings are on the global object before the
// imported modules run.
vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const ids = ['a', 'b', 'c', 'd']
const tools = ids.map((id) => ({ ...TOOL_CATALOGUE.ink, id }))
const toolbarOnServer = (id: string, toolIds = ids, name = 'Mine'): ApiToolbar => ({
  id,
  name,
  icon: 'star',
  tools: toolIds.map((toolId) => toApiToolbarTool({ ...TOOL_CATALOGUE.ink, id: toolId })),
})

/**
 * Equal to the toolbar's own name, icon and tools, so `mine` starts with nothing left to send.
 */
const saved = { name: 'Mine', icon: 'star' as const, tools }
const mine = { id: 'mine', name: 'Mine', icon: 'star' as const, toolIds: ids, saved }

const requests: string[] = []
/**
 * Looked up when a request comes in, so a test can swap it between two changes, or let it answer
 * differently by request.
 */
let answer: (request: string) => unknown
/**
 * "abcd" for the untouched toolbar, and undefined when there is no such toolbar.
 */
const order = (id = 'mine') => selectFavoriteToolbars(getState())[id]?.toolIds.join('')
const names = () => Object.values(selectFavoriteToolbars(getState())).map(({ name }) => name)

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Emptied in place, for the callback below pushes into this same array.
  requests.length = 0
  answer = () => null
  answerRequests((request) => {
    requests.push(request)
    return answer(request)
  })
  setCurrentUser({ id: 'ann', email: 'ann@example.com' })
  // Has to come before the tools and the toolbar are added, or it would wipe them out again.
  favoriteToolbarsStore.resetToInitialState()
  requestGuestToolbarSync(false)
  addTools(tools)
  addToolbar(mine)
  dispatch(setCurrentTool('c'))
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

// The index counts places before the move: b to 3 lands before d, and 4 is past the last tool, so
// a goes to the end. On the way back, c stands at 0 and came from 2, so it is put before index 3,
// because it still counts itself; b moved right and simply returns to 1.
it.each([
  ['b', 3, 'acbd'],
  ['c', 0, 'cabd'],
  ['a', 4, 'bcda'],
])('puts %s before the tool at %i, and back when the server refuses', async (toolId, toIndex, moved) => {
  await reorderFavoriteToolbarTool({ toolbarId: 'mine', toolId, toIndex })
  expect(order()).toBe(moved)
  expect(requests).toEqual(['PUT users/me/toolbars/mine/tools'])

  // Back to the first order, so that the refused run starts from "abcd" as well.
  addToolbar(mine)
  answer = () => refusal(400)
  // Not awaited yet, so that the next line sees the order before the refusal has arrived.
  const refused = reorderFavoriteToolbarTool({ toolbarId: 'mine', toolId, toIndex })
  expect(order()).toBe(moved)
  await expect(refused).rejects.toThrow()
  expect(order()).toBe('abcd')
})

it('takes back exactly what the server refuses', async () => {
  answer = (request) => refusal(request.startsWith('GET') ? 404 : 400)
  const before = favoriteToolbarsStore.getState()
  // Just these three are compared below; what else the store holds may differ after an undo.
  const { toolbars, tools: toolsBefore, toolbarList } = before
  // The changes share one store, so each starts from what the undo of the one before has left.
  for (const change of [
    () => addFavoriteToolbarTool({ toolbarId: 'mine', tool: TOOL_CATALOGUE.line, index: 1 }),
    () => addFavoriteToolbarTool({ toolbarId: 'new', tool: TOOL_CATALOGUE.line }),
    () => removeFavoriteToolbarTool({ toolbarId: 'mine', toolId: 'c' }),
    () => replaceFavoriteToolbarTool({ toolbarId: 'mine', tool: TOOL_CATALOGUE.line }),
    () => createFavoriteToolbar(buildFavoriteToolbar({ name: 'Other', tools })),
    () => deleteFavoriteToolbar('mine'),
  ]) {
    await expect(change()).rejects.toThrow()
    expect(favoriteToolbarsStore.getState()).toMatchObject({ toolbars, tools: toolsBefore, toolbarList })
  }
  // Deleting `mine` put c out of hand. Its undo restores the toolbar and the tools, but doesn't
  // choose c again.
  expect(selectCurrentTool(getState())).toBe('select')
})

it('adds, replaces and removes tools, and says which one is in hand afterwards', async () => {
  const added = await addFavoriteToolbarTool({ toolbarId: 'mine', tool: TOOL_CATALOGUE.line })
  expect(selectFavoriteToolbars(getState()).mine?.toolIds.at(-1)).toBe(added.id)
  expect(selectCurrentTool(getState())).toBe(added.id)

  // Without an index the tool in hand is replaced, which is the one just added. Its id stays, so
  // the lookup below still finds it.
  await replaceFavoriteToolbarTool({ toolbarId: 'mine', tool: TOOL_CATALOGUE.cloud })
  expect(getFavoriteTool(getState(), added.id)).toMatchObject({ id: added.id, name: 'cloud' })

  // The added tool is the last of five, so the choice wraps round to a. Removing a, the first one,
  // then leaves the select tool in hand.
  expect(await removeFavoriteToolbarTool({ toolbarId: 'mine', toolId: added.id })).toBe('a')
  expect(getFavoriteTool(getState(), added.id)).toBeUndefined()
  expect(await removeFavoriteToolbarTool({ toolbarId: 'mine', toolId: 'a' })).toBe('select')
  expect(order()).toBe('bcd')
})

it('numbers names that are taken', async () => {
  // Each name is built after the toolbar before it is in the store. The brackets and the plus
  // would mean something else in a pattern if they weren't escaped.
  for (const _ of [1, 2, 3]) await createFavoriteToolbar(buildFavoriteToolbar({ name: 'Notes (a+b)' }))
  expect(names()).toEqual(['Mine', 'Notes (a+b)', 'Notes (a+b) (1)', 'Notes (a+b) (2)'])
})

it('sends new colours of a tool in hand, and takes them back when they are refused', async () => {
  dispatch(setToolProperties('c', { fill: '#0000ff' }))
  dispatch(setToolProperties('c', { fill: '#00ff00' }))
  // News from before doesn't bring the old colour back.
  onToolbarSaved(toolbarOnServer('mine'))
  expect(getFavoriteTool(getState(), 'c')?.fill).toBe('#00ff00')

  await sendEditedTools('mine')
  expect(requests.at(-1)).toBe('PUT users/me/toolbars/mine/tools')
  // The green was accepted, so it is what a refusal now goes back to, not the colour that c had at
  // first.
  dispatch(setToolProperties('c', { fill: '#ff00ff' }))
  answer = () => refusal(400)
  await expect(sendEditedTools('mine')).rejects.toThrow()
  expect(getFavoriteTool(getState(), 'c')?.fill).toBe('#00ff00')
})

it('keeps what is done without a connection, and sends it with the next one', async () => {
  // Unlike a 400, this refusal doesn't reject the promise or undo anything.
  answer = () => refusal(502)
  await reorderFavoriteToolbarTool({ toolbarId: 'mine', toolId: 'd', toIndex: 0 })
  await createFavoriteToolbar(buildFavoriteToolbar({ name: 'Made offline', tools }))
  expect([order(), names()]).toEqual(['dabc', ['Mine', 'Made offline']])

  requests.length = 0
  // Another device has put x where this one has d, so the order made offline has to be reconciled
  // with a changed list.
  const theirs = toolbarOnServer('mine', ['a', 'b', 'c', 'x'])
  let isSent = false
  answer = (request) => {
    if (request === 'GET users/me/toolbars/mine') return { toolbars: [theirs] }
    // The server has never had the toolbar made offline, so asking for it by its id finds nothing.
    if (request.startsWith('GET users/me/toolbars/')) return refusal(404)
    if (request !== 'PUT users/me/toolbars/mine/tools' || isSent) return null
    // Only the first PUT fails its precondition (412). The list expected below shows it sent a
    // second time, before the new toolbar is posted.
    isSent = true
    return refusal(412)
  }
  await loadFavoriteToolbars()
  expect(requests.filter((request) => !request.startsWith('GET'))).toEqual([
    'PUT users/me/toolbars/mine/tools',
    'PUT users/me/toolbars/mine/tools',
    'POST users/me/toolbars',
  ])
})

it('follows the list of the server, and what another device does at the same time', async () => {
  // It has a `saved` state and no `isNew`, so the server once knew it. Missing from the server's
  // list, it is dropped here instead of being sent again.
  addToolbar({ id: 'gone', name: 'Gone', icon: 'star', toolIds: [], saved: { name: 'Gone', icon: 'star', tools: [] } })
  answer = () => ({ toolbars: [toolbarOnServer('mine'), toolbarOnServer('theirs', ['x'], 'Theirs')] })
  await loadFavoriteToolbars()
  expect(names()).toEqual(['Mine', 'Theirs'])

  // Keeps the request open, so that the news from another device arrives while the move is still
  // under way.
  const { promise, resolve } = createDeferred<unknown>()
  answer = () => promise
  const moved = reorderFavoriteToolbarTool({ toolbarId: 'mine', toolId: 'd', toIndex: 0 })
  onToolbarSaved(toolbarOnServer('mine', ['a', 'b', 'd', 'y'], 'Renamed'))
  resolve(null)
  await moved
  // Both sides count: d stays in front as moved here, while c goes, y comes and the new name is
  // taken over from there.
  expect([order(), names()]).toEqual(['daby', ['Renamed', 'Theirs']])
  onToolbarDeleted({ id: 'mine' })
  expect(order()).toBeUndefined()
})

it('gives a guest a toolbar that never asks the server, and that goes along when the guest signs in', async () => {
  setCurrentUser(null)
  favoriteToolbarsStore.resetToInitialState()
  await loadFavoriteToolbars()
  const preset = selectCurrentFavoriteToolbar(getState())
  expect(preset).toMatchObject({ id: GUEST_TOOLBAR_ID, name: 'Web Favorite Toolbar' })
  await addFavoriteToolbarTool({ toolbarId: GUEST_TOOLBAR_ID, tool: TOOL_CATALOGUE.cloud })
  // The preset's tools and the cloud that the guest added; this number must survive signing in.
  const count = (preset?.toolIds.length ?? 0) + 1
  expect(requests).toEqual([])

  setCurrentUser({ id: 'ann', email: 'ann@example.com' })
  requestGuestToolbarSync(true)
  // The toolbars can be read, but taking over the guest's toolbar is refused, so it has to stay
  // beside `mine` with its tools.
  answer = (request) => (request.startsWith('GET') ? { toolbars: [toolbarOnServer('mine')] } : refusal(400))
  await loadFavoriteToolbars()
  expect(names()).toEqual(['Web Favorite Toolbar', 'Mine'])
  expect(selectCurrentFavoriteToolbar(getState())?.toolIds).toHaveLength(count)

  // An empty toolbar under the id that `defaultToolbarId` forms for this user. Now that writing
  // works, one toolbar of that name is left, with the guest's tools and no longer under the
  // guest's id.
  const first = toolbarOnServer('ann:tools', [], 'Web Favorite Toolbar')
  answer = (request) => (request.startsWith('GET') ? { toolbars: [first, toolbarOnServer('mine')] } : null)
  await loadFavoriteToolbars()
  expect(names().toSorted()).toEqual(['Mine', 'Web Favorite Toolbar'])
  const copy = selectCurrentFavoriteToolbar(getState())
  expect(copy).toMatchObject({ name: 'Web Favorite Toolbar' })
  expect(copy?.toolIds).toHaveLength(count)
  expect(selectFavoriteToolbars(getState())).not.toHaveProperty(GUEST_TOOLBAR_ID)
})

it('a guest who has only seen the favourites finds their own toolbar in its place after signing in', async () => {
  setCurrentUser(null)
  favoriteToolbarsStore.resetToInitialState()
  await loadFavoriteToolbars()
  setCurrentUser({ id: 'ann', email: 'ann@example.com' })
  requestGuestToolbarSync(true)
  answer = () => ({ toolbars: [toolbarOnServer('mine')] })
  await loadFavoriteToolbars()
  // One read and no write: a preset that the guest never changed isn't carried over.
  expect(requests).toEqual(['GET users/me/toolbars'])
  expect(names()).toEqual(['Mine'])
  expect(selectCurrentFavoriteToolbar(getState())?.id).toBe('mine')
})

it('gives a new account the tools that a guest begins with', async () => {
  favoriteToolbarsStore.resetToInitialState()
  requestGuestToolbarSync(true)
  // The account's first toolbar comes without tools, yet must end up filled under the same id.
  const first = toolbarOnServer('ann:tools', [], 'Web Favorite Toolbar')
  answer = (request) => (request.startsWith('GET') ? { toolbars: [first] } : null)
  await loadFavoriteToolbars()
  expect(selectCurrentFavoriteToolbar(getState())).toMatchObject({ id: 'ann:tools', name: 'Web Favorite Toolbar' })
  expect(selectCurrentFavoriteToolbar(getState())?.toolIds).not.toHaveLength(0)
})
