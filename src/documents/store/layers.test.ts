import { beforeEach, describe, expect, it, test, vi } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { intents } from '@/core/store/intents'
import { setWholeState, store } from '@/core/store/store'
import { setCurrentUser } from '@/core/user/current-user'
import { makePageKey } from '@/core/values/document-keys'
import { answerRequests, refusal } from '@/services/fake-server'
import { setPageAnnotations } from '../annotations/collection'
import {
  changeLayerAction,
  createLayerAction,
  customLayersInOrder,
  deleteLayerAction,
  deleteLayerTreeAction,
  fetchLayersAction,
  layerAddedAction,
  layerUpdatedAction,
} from '../operations/layer-operations'
import { type LayerApiRecord, layerFromApi, layerToApi } from '../operations/layer-requests'
import { addDocument } from './documents-slice'
import { documentLayersSlice, getLayersOfDocument, type LayerRecord, STATIC_LAYERS, setDocumentLayers } from './layers'
import { setDocumentPages } from './pages-slice'

vi.hoisted(() => Object.assign(globalThis, { customEnv: { apiUrl: 'https://api.test/v1' } }))

const cloud = { documentId: 'cloud' }
const local = { documentId: 'local' }
const layer = (id: string, fields: Partial<LayerRecord> = {}): LayerRecord => ({
  id,
  label: id,
  isStatic: false,
  isPrivate: false,
  ...fields,
})
const setLayers = (documentId: string, layers: LayerRecord[]) =>
  setDocumentLayers(documentId, Object.fromEntries(layers.map((entry) => [entry.id, entry])))
const layersOf = (documentId: string) => getLayersOfDocument(documentId)(getState())
const server = vi.fn<(request: string, body: unknown) => unknown>()
const requests = () => server.mock.calls.map(([request]) => request.replace('documents/cloud/layers', '').trim())
const { dispatch } = store

// a ─ b ─ d
//   └ c
const TREE = [layer('a'), layer('b', { parentId: 'a' }), layer('c', { parentId: 'a' }), layer('d', { parentId: 'b' })]

beforeEach(() => {
  server.mockReset()
  answerRequests(server)
  documentLayersSlice.resetToInitialState()
  addDocument({ id: 'cloud', isCloud: true, hasRemoteResources: true, role: 'owner' })
  addDocument({ id: 'local', role: 'owner' })
  setCurrentUser({ id: 'me' })
})

test('a layer says the same to the server as here', () => {
  const states: [Partial<LayerRecord>, LayerApiRecord['referenceState'], LayerApiRecord['type']][] = [
    [{ isPrivate: true }, 'Alive', 'Personal'],
    [{ isDeleted: true }, 'DeletedPreserveContent', 'Public'],
    [{ isDeleted: true, isContentDeleted: true, index: 0, visibleInExport: false }, 'Deleted', 'Public'],
  ]
  for (const [fields, referenceState, type] of states) {
    const sent = layerToApi(layer('a', { parentId: 'p', ...fields }))
    expect(sent).toMatchObject({ referenceState, type })
    expect(layerFromApi(sent)).toEqual(layer('a', { parentId: 'p', ...fields }))
  }
  expect(layerFromApi({ id: 'personal', label: 'Personal', type: 'Personal', index: null })).toEqual(
    STATIC_LAYERS.personal,
  )
})

test('the server hears of a change first, and what it refuses does not happen', async () => {
  server.mockReturnValue(refusal(403))
  await expect(dispatch(createLayerAction(cloud, { label: 'Walls' }))).rejects.toMatchObject({ status: 403 })
  expect(layersOf('cloud')).toBeNull()
  const made = await dispatch(createLayerAction(local, { label: 'Walls' }))
  expect(layersOf('local')).toEqual({ [made.id]: made })
  expect(requests()).toEqual(['POST'])
  const fixed = [
    { id: 'general', label: 'General', type: 'Public' },
    { id: 'personal', label: 'Personal', type: 'Personal' },
  ]
  server.mockReturnValue({ layers: [layerToApi(layer('a')), ...fixed] })
  await dispatch(fetchLayersAction(cloud))
  expect(layersOf('cloud')).toEqual({ a: layer('a'), personal: STATIC_LAYERS.personal })
})

test('leaving a layer out of exports leaves out all below it, once', async () => {
  setLayers('cloud', TREE)
  await dispatch(changeLayerAction(cloud, 'b', { visibleInExport: false }))
  expect(requests()).toEqual(['PUT /b', 'PUT /d'])
  server.mockClear()
  await dispatch(changeLayerAction(cloud, 'a', { visibleInExport: false, visibleInPrint: false }))
  expect(requests()).toEqual(['PUT /a', 'PUT /c'])
  expect(layersOf('cloud')?.c).toEqual(layer('c', { parentId: 'a', visibleInExport: false }))
  await expect(dispatch(changeLayerAction(cloud, 'general', {}))).rejects.toThrow('Static layer cannot be updated')
  await expect(dispatch(changeLayerAction(cloud, 'x', {}))).rejects.toThrow('Layer not found')
})

test('a change names its fields alone, and takes back only those that the server refused', async () => {
  setLayers('cloud', [layer('a', { parentId: 'b' })])
  server.mockImplementation(() => {
    dispatch(layerUpdatedAction(cloud, layer('a', { parentId: 'b', label: 'By others', createdAt: 0 })))
    return refusal(500)
  })
  const change = { parentId: undefined, label: 'Mine', index: 3 }
  await expect(dispatch(changeLayerAction(cloud, 'a', change))).rejects.toMatchObject({ status: 500 })
  expect(server.mock.lastCall?.[1]).toEqual({ parentId: null, label: 'Mine', index: 3 })
  expect(layersOf('cloud')?.a).toMatchObject({ parentId: 'b', label: 'By others' })
})

test('layers that are uploaded stand behind their parents, also beside damaged ones', () => {
  const circle = [layer('x', { parentId: 'y' }), layer('y', { parentId: 'x' })]
  setLayers('cloud', [...TREE.map((entry, index) => ({ ...entry, index: 9 - index })), ...circle].reverse())
  const ids = customLayersInOrder(cloud, getState()).map(({ id }) => id)
  expect(ids.filter((id) => 'abcd'.includes(id)).join('')).toBe('acbd')
  expect(ids).toHaveLength(6)
})

describe('a layer that goes', () => {
  const page = makePageKey({ pageId: 'p', documentKey: cloud })
  const markup = (id: string, fields: Partial<AnnotationRecord> = {}) => ({
    ...normalizeAnnotation({ type: 'rectangle', id }),
    userId: 'you',
    ...fields,
  })
  const commands = vi.fn()
  const replace = vi.fn()

  beforeEach(() => {
    Object.assign(intents, { canvasAnnotationsPagesCommands: commands, canvasPageAnnotationsReplace: replace })
    commands.mockReset()
    replace.mockReset()
    setDocumentPages('cloud', [{ id: 'p', index: 0 }])
    const markups = [markup('1', { layerId: 'b', isLocked: true }), markup('2', { layerId: 'c' }), markup('3')]
    const ofFile = normalizeAnnotation({ type: 'documentReference', id: '4', referenceId: 'x', layerId: 'b' })
    setWholeState(
      setPageAnnotations(
        getState(),
        page,
        Object.fromEntries([...markups, ofFile].map((record) => [record.id, record])),
      ),
    )
  })

  it('takes its markups along or leaves them on "General"', async () => {
    setLayers('cloud', TREE)
    await dispatch(deleteLayerAction(cloud, 'b', { deleteAnnotations: true }))
    expect(commands.mock.lastCall?.[0].p.commands).toMatchObject([
      { type: 'del', annotation: { id: '1' } },
      // The file still has this one.
      { type: 'add', annotation: { type: 'documentDereference', referenceId: 'x' } },
    ])
    await dispatch(deleteLayerAction(cloud, 'c'))
    const [[, [change]]] = replace.mock.calls as [[unknown, [{ before: object; after: object }]]]
    expect(change.before).toMatchObject({ id: '2', layerId: 'c' })
    expect(change.after).not.toHaveProperty('layerId')
    expect(Object.keys(layersOf('cloud') ?? {})).toEqual(['a', 'd'])
  })

  it('stays, marked, when the file has it', async () => {
    setLayers('cloud', [layer('b', { referenceId: 'ocg' })])
    await dispatch(deleteLayerAction(cloud, 'b'))
    expect(server).toHaveBeenCalledExactlyOnceWith(
      'PUT documents/cloud/layers/b',
      expect.objectContaining({ referenceState: 'DeletedPreserveContent' }),
    )
    expect(layersOf('cloud')?.b).toMatchObject({ isDeleted: true, isContentDeleted: false })
    expect(replace).toHaveBeenCalledOnce()
  })

  it('goes after all below it', async () => {
    setLayers('cloud', TREE)
    await dispatch(deleteLayerTreeAction(cloud, 'a'))
    expect(requests()).toEqual(['DELETE /c', 'DELETE /d', 'DELETE /b', 'DELETE /a'])
  })
})

test('layers of other people bring their markups along', () => {
  const fetchMarkups = vi.fn(async () => undefined)
  Object.assign(intents, { canvasPageAnnotationsHashFetch: fetchMarkups })
  setDocumentPages('cloud', [{ id: 'p', index: 0, cloudAnnotationsStatus: 'done' }])
  const known = layer('a', { ownerId: 'you', createdAt: 5 })
  dispatch(layerAddedAction(cloud, known))
  dispatch(layerAddedAction(cloud, layer('a', { label: 'Late echo' })))
  expect(fetchMarkups).toHaveBeenCalledOnce()
  dispatch(layerUpdatedAction(cloud, layer('a', { label: 'New name', createdAt: 0 })))
  expect(layersOf('cloud')).toEqual({ a: { ...known, label: 'New name' } })
})

test('signing out keeps the layers of documents that stay on this device', () => {
  setLayers('local', [layer('a')])
  setLayers('cloud', [layer('b')])
  store.dispatch({ type: 'clearUserData' })
  expect([layersOf('local'), layersOf('cloud')]).toEqual([{ a: layer('a') }, null])
})
