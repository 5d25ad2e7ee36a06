import { beforeAll, expect, test } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import { loadNodeEngine } from '@/engine/node-engine'
import type { LayerNode } from '@/engine/optional-content'
import { samplePdf } from '@/engine/sample-pdf'
import type { LayerRenderState } from './contract'
import { openEngineDocument } from './documents'
import { applyLayersToDocument, getDocumentLayers, hasLayersContent } from './file-layers'
import { buildExportLayers, layerTreeOrder } from './layers'
import { exportDocumentPage } from './pages'

beforeAll(loadNodeEngine)

/**
 * Walls hold doors, and notes are not exported. The walls set a colour that the square behind them counts on; a picture
 * of the doors is drawn through a form.
 */
const PLAN = samplePdf(
  [
    {
      content: `/OC /Walls BDC 0 0 1 rg q 1 0 0 rg 0 0 20 20 re f Q EMC
        20 0 20 20 re f /F Do /OC /Notes BDC q 0 1 0 rg 60 0 20 20 re f Q EMC`,
      entries: `/Resources<</Properties<</Walls 1001 0 R/Notes 1003 0 R>>/XObject<</F 1004 0 R>>>>
        /Annots[<</Type/Annot/Subtype/Square/OC 1003 0 R/Rect[0 0 1 1]>> <</Type/Annot/Subtype/Circle/Rect[0 0 1 1]>>]`,
    },
  ],
  {
    catalog: `/OCProperties<</OCGs[1001 0 R 1002 0 R 1003 0 R 1006 0 R]
      /D<</Order[1001 0 R[1002 0 R][(Remarks) 1003 0 R]1006 0 R]/OFF[1006 0 R]>>>>`,
    objects: {
      1001: '<</Type/OCG/Name(Walls)>>',
      1002: '<</Type/OCG/Name(Doors)>>',
      1003: '<</Type/OCG/Name(Notes)/Usage<</Export<</ExportState/OFF>>>>>>',
      1004: ['/Type/XObject/Subtype/Form/BBox[0 0 200 300]/Resources<</XObject<</G 1005 0 R>>>>', '/G Do'],
      1005: ['/Type/XObject/Subtype/Form/BBox[0 0 200 300]/OC 1002 0 R', '0 0 0 rg 40 0 20 20 re f'],
      1006: '<</Type/OCG/Usage<</Print<</PrintState/ON>>>>>>',
    },
  },
)

const openPlan = () => openEngineDocument(PLAN.slice().buffer)

/** Red walls, a blue square on no layer, black doors and green notes, or "-" for paper. */
const look = (document: EngineDocument, index = 0) =>
  [10, 30, 50, 70]
    .map((left) =>
      drawPageRegion(
        document.page(index),
        { zoom: 1, rotation: 0, left, top: 290, width: 1, height: 1 },
        {},
        ([r = 0, g = 0, b = 0]) => (r + g + b > 700 ? '-' : r ? 'red' : g ? 'green' : b ? 'blue' : 'black'),
      ),
    )
    .join(' ')

const titles = (nodes: readonly LayerNode[]): string =>
  nodes
    .map(({ title, group, children }) => `${title ?? group?.name}${children.length ? `(${titles(children)})` : ''}`)
    .join(' ')

/** What the application makes of the file's layers, with some of them changed. */
function fromFile(document: EngineDocument, changes: Record<string, LayerRenderState> = {}) {
  const layers = Object.values(getDocumentLayers(document) ?? {})
  const dict = layers.map(({ id, label, visibleInExport, isPrivate: _, isStatic: __, ...layer }) => [
    id,
    { ...layer, name: label, isExcludedFromExport: visibleInExport === false, ...changes[label] },
  ])
  return { dict: Object.fromEntries(dict) as Record<string, LayerRenderState> }
}

test('reads the tree of layers', async () => {
  const document = await openPlan()
  const layers = Object.values(getDocumentLayers(document) ?? {})
  const labelOf = (id?: string) => layers.find((layer) => layer.id === id)?.label
  expect(layers.map(({ label, parentId, index }) => [label, labelOf(parentId), index])).toMatchObject([
    ['Walls', undefined, 0],
    ['Doors', 'Walls', 1],
    ['Remarks', undefined, 2],
    ['Notes', 'Remarks', 3],
    [layers[4]?.referenceId, undefined, 4],
  ])
  expect(layers.filter(({ visibleInExport }) => visibleInExport === false).map(({ label }) => label)).toEqual(['Notes'])
  expect(layers.map(({ isHidden }) => isHidden === true)).toEqual([false, false, false, false, true])
  expect(getDocumentLayers(await EngineDocument.open(samplePdf([{}])))).toBeNull()
})

test('a copy opens with the same layers switched off, and says which are printed and exported all the same', async () => {
  const plan = await openPlan()
  const layers = getDocumentLayers(plan) ?? {}
  const hidden = Object.values(layers).flatMap(({ id, isHidden }) => (isHidden ? [id] : []))
  const copy = await EngineDocument.create()
  const options = buildExportLayers(layers, hidden)
  if (options) applyLayersToDocument(copy, options, true)
  copy.insertPages(0, plan.pages)
  const again = await EngineDocument.open(copy.save())
  const rules = again.layers.groups.map(({ isVisible, isPrinted, isExported }) => [isVisible, isPrinted, isExported])
  expect(rules).toEqual([
    [true, undefined, true],
    [true, undefined, true],
    // A heading becomes a layer.
    [true, undefined, true],
    [true, undefined, false],
    [false, true, true],
  ])
  const settings = again.objects.catalog.dictionary('OCProperties')?.dictionary('D')
  expect(settings?.dictionaries('AS').map((rule) => [rule.name('Event'), rule.dictionaries('OCGs').length])).toEqual([
    ['Export', 1],
    ['Print', 1],
  ])
})

test('layers that are as the file has them leave it the very file that it was', async () => {
  const rules = '/Usage<</View<</ViewState/ON>>/Print<</PrintState/OFF>>/Export<</ExportState/ON>>>>'
  const file = samplePdf([{}], {
    catalog: '/OCProperties<</OCGs[1001 0 R 1002 0 R]/D<</Order[1001 0 R[1002 0 R]]/ON[1001 0 R]/OFF[1002 0 R]>>>>',
    objects: { 1001: `<</Type/OCG/Name(Walls)${rules}>>`, 1002: '<</Type/OCG/Name(Doors)>>' },
  })
  const document = await openEngineDocument(file.slice().buffer)
  const layers = getDocumentLayers(document) ?? {}
  const hidden = Object.values(layers).flatMap(({ id, isHidden }) => (isHidden ? [id] : []))
  const options = buildExportLayers(layers, hidden)
  if (options) applyLayersToDocument(document, options, true)
  expect(document.unchangedFile).toEqual(file)
})

test('writes layers back without doubling them, however often', async () => {
  let document = await openPlan()
  for (let round = 0; round < 2; round++) {
    const layers = fromFile(document, { Doors: { name: 'Gates', isHidden: true }, Gates: { isHidden: true } })
    const ids = applyLayersToDocument(document, layers, true)
    expect(Object.keys(ids)).toEqual(layerTreeOrder(layers.dict).map(({ id }) => id))
    document = await EngineDocument.open(document.save())
    expect(titles(document.layers.tree)).toMatch(/^Walls\(Gates\) Remarks\(Notes\) \w+$/)
    expect(document.layers.groups.map(({ isExported }) => isExported)).toEqual([true, true, false, true, true])
  }
  expect(look(document)).toBe('red blue - green')
})

test.each([
  ['keeps the content of a deleted layer', { Walls: { isDeleted: true } }, 'red blue black green', 2],
  [
    'deletes content, but not the colours that it set',
    { Walls: { isDeleted: true, isContentDeleted: true } },
    '- blue black green',
    2,
  ],
  [
    'deletes a layer with its annotations',
    { Notes: { isDeleted: true, isAnnotationsDeleted: true } },
    'red blue black green',
    1,
  ],
  ['deletes content inside forms', { Doors: { isDeleted: true, isContentDeleted: true } }, 'red blue - green', 2],
  ['leaves excluded layers out, with their annotations', {}, 'red blue black -', 1],
])('%s, in the file and in an export of it', async (_, changes, expected, annotations) => {
  const keepExcluded = Object.keys(changes).length > 0
  const document = await openPlan()
  const layers = fromFile(document, changes)
  const target = await EngineDocument.create()
  const ids = applyLayersToDocument(target, layers, keepExcluded)
  const withIds = Object.entries(layers.dict).map(([id, state]) => [id, { ...state, ocgId: ids[id] }])
  // One by one, as the application exports pages.
  for (let copy = 0; copy < 2; copy++) {
    await exportDocumentPage(target, document, 0, null, { layers: { dict: Object.fromEntries(withIds) } })
  }
  expect(look(document)).toBe('red blue black green')

  applyLayersToDocument(document, layers, keepExcluded)
  const withoutContent = Object.entries<LayerRenderState>(changes).flatMap(([name, state]) =>
    state.isContentDeleted ? name : [],
  )
  for (const [result, index] of [
    [document, 0],
    [target, 0],
    [target, 1],
  ] as const) {
    expect(look(result, index)).toBe(expected)
    expect(result.page(index).annotations).toHaveLength(annotations)
    const again = await EngineDocument.open(result.save())
    expect(look(again, index)).toBe(expected)
    const named = again.page(index).resources?.dictionary('Properties')?.keys()
    expect(named?.filter((name) => withoutContent.includes(name))).toEqual([])
    expect(titles(again.layers.tree)).toBe(titles(document.layers.tree))
    expect(again.layers.groups).toHaveLength(document.layers.groups.length)
  }
})

test.each([
  ['share', '/Resources 1002 0 R', ''],
  ['inherit', '', '/Resources 1002 0 R'],
] as const)(
  'deletes content from all pages that %s their resources, also when they are exported one by one',
  async (_, entries, inherited) => {
    const page = { content: '/OC /Walls BDC 0 0 20 20 re f EMC', entries }
    const file = samplePdf([page, page], {
      catalog: '/OCProperties<</OCGs[1001 0 R]/D<</Order[1001 0 R]>>>>',
      inherited: `/MediaBox[0 0 200 300]${inherited}`,
      objects: { 1001: '<</Type/OCG/Name(Walls)>>', 1002: '<</Properties<</Walls 1001 0 R>>>>' },
    })
    const document = await openEngineDocument(file.slice().buffer)
    const layers = fromFile(document, { Walls: { isDeleted: true, isContentDeleted: true } })
    const target = await EngineDocument.create()
    for (const index of [0, 1]) await exportDocumentPage(target, document, index, null, { layers })
    applyLayersToDocument(document, layers, true)
    for (const result of [document, target]) {
      const again = await EngineDocument.open(result.save())
      expect([look(again, 0), look(again, 1)]).toEqual(['- - - -', '- - - -'])
      const owners = [again.objects.catalog.dictionary('Pages'), ...again.pages.map(({ dictionary }) => dictionary)]
      const named = owners.flatMap((owner) => owner?.dictionary('Resources')?.dictionary('Properties')?.keys() ?? [])
      expect(named).toEqual([])
    }
  },
)

test('knows whether layers have content', async () => {
  const document = await openPlan()
  const has = (...names: string[]) =>
    hasLayersContent(
      document,
      document.layers.groups.filter(({ name }) => name && names.includes(name)).map(({ id }) => id ?? ''),
    )
  expect([has('Walls'), has('Doors'), has('Notes'), has()]).toEqual([true, true, true, false])
  const unnamed = document.layers.groups.find(({ name }) => !name)?.id ?? ''
  expect(hasLayersContent(document, [unnamed])).toBe(false)
})

test('orders layers by parent and index', () => {
  const order = layerTreeOrder({
    general: { index: 0 },
    c: { index: 2 },
    a: {},
    b: { index: 1, parentId: 'general' },
    a1: { parentId: 'a', index: 1 },
    a0: { parentId: 'a' },
    x: { parentId: 'y' },
    y: { parentId: 'x' },
    orphan: { parentId: 'nobody', index: 3 },
  })
  expect(order.map(({ id, parentId }) => `${id}<${parentId}`).join(' ')).toBe(
    'a<null a0<a a1<a b<null c<null orphan<null x<null y<null',
  )
})
