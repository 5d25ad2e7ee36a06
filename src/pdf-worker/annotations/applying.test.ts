import { beforeAll, expect, it, vi } from 'vitest'
import { type AnnotationDraft, normalizeAnnotation } from '@/annotations/records'
import { translationMatrix } from '@/core/geometry/matrices'
import { rectToPath } from '@/core/geometry/path-commands'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import type { ApplyAnnotationsOptions, EngineAnnotationInput, LayerRenderOptions } from '../contract'
import { getPageAnnotations } from '../pages'
import { derivedAnnotationName } from '../pdf-objects'
import { applyAnnotationsToEnginePage } from './applying'

beforeAll(loadNodeEngine)

/** A page with the lines "a", "b" and "c"; "b" has a comment window, "p". */
const openSample = () => {
  const line = (entries: string) => `<</Type/Annot/Subtype/Line/Rect[10 10 20 20]/L[10 10 20 20]${entries}>>`
  const objects = {
    1000: line('/NM(a)'),
    1001: line('/NM(b)/Popup 1003 0 R'),
    1002: line('/NM(c)'),
    1003: '<</Type/Annot/Subtype/Popup/NM(p)/Parent 1001 0 R/Rect[0 0 9 9]>>',
  }
  return EngineDocument.open(samplePdf([{ entries: '/Annots[1000 0 R 1001 0 R 1002 0 R 1003 0 R]' }], { objects }))
}

const reference = (referenceId: string, more: Partial<EngineAnnotationInput> = {}): EngineAnnotationInput => ({
  ...normalizeAnnotation({ type: 'documentReference' }),
  metadata: null,
  referenceId,
  ...more,
})

const markup = (id: string, more: Partial<AnnotationDraft> = {}): EngineAnnotationInput => ({
  ...normalizeAnnotation({
    id,
    type: 'rectangle',
    fill: '#ff0000',
    fillOpacity: 1,
    geometry: rectToPath({ left: 1, top: 1, right: 9, bottom: 9 }),
    ...more,
  }),
  metadata: { userName: '' },
})

async function apply(
  records: readonly EngineAnnotationInput[] | null,
  options: ApplyAnnotationsOptions = {},
  layers: LayerRenderOptions | null = null,
  document?: EngineDocument,
) {
  const opened = document ?? (await openSample())
  const page = opened.page(0)
  await applyAnnotationsToEnginePage(undefined, page, records, layers, options)
  return { document: opened, page, names: page.annotations.map((annotation) => annotation.text('NM')).join('') }
}

it.each<[string, EngineAnnotationInput[] | null, ApplyAnnotationsOptions, string]>([
  ['nothing is given', null, {}, 'abcp'],
  ['the list is empty', [], {}, ''],
  ['new markups come on top', [markup('x')], { includeReferenceAnnotations: true }, 'abcpx'],
  [
    'one was moved: it is hidden in its place',
    [reference('a'), reference('a', { type: 'documentDereference' })],
    { includeReferenceAnnotations: true },
    'bcpa',
  ],
  ['only some are kept', [reference('b'), markup('x'), reference('a')], {}, 'bpxa'],
  [
    'one is removed, with its window',
    [reference('b', { type: 'documentDereference' })],
    { includeReferenceAnnotations: true },
    'ac',
  ],
])('leaves on the page what belongs there: %s', async (_, records, options, names) => {
  expect((await apply(records, options)).names).toBe(names)
})

it('leaves nothing of a deleted comment in the file, though an answer and a tag name it', async () => {
  const objects = {
    1000: '<</Subtype/Text/Rect[0 0 9 9]/NM(a)/Contents(Secret)/Popup 1003 0 R>>',
    1001: '<</Subtype/Text/Rect[0 0 9 9]/NM(b)/Contents(Answer)/IRT 1000 0 R>>',
    1002: '<</S/Annot/Pg 100000 0 R/K<</Type/OBJR/Obj 1000 0 R>>>>',
    1003: '<</Subtype/Popup/Rect[0 0 9 9]/Parent 1000 0 R/Contents(Secret)>>',
  }
  const catalog = '/StructTreeRoot<</K 1002 0 R>>'
  const document = await EngineDocument.open(
    samplePdf([{ entries: '/Annots[1000 0 R 1001 0 R 1003 0 R]' }], { objects, catalog }),
  )
  const records = [reference('a', { type: 'documentDereference' })]
  const { page } = await apply(records, { includeReferenceAnnotations: true }, null, document)
  expect(page.annotations.map((annotation) => [annotation.text('Contents'), annotation.has('IRT')])).toEqual([
    ['Answer', false],
  ])
  const { catalog: saved } = (await EngineDocument.open(document.save())).objects
  expect(saved.dictionary('StructTreeRoot')?.dictionary('K')?.dictionary('K')?.dictionary('Obj')?.keys()).toEqual([])
})

it('lets answers and verdicts go on with what takes the place of a comment', async () => {
  const objects = {
    1000: '<</Subtype/Highlight/Rect[0 0 9 9]/NM(a)>>',
    1001: '<</Subtype/Text/Rect[0 0 9 9]/NM(b)/IRT 1000 0 R/RT/R>>',
    1002: '<</Subtype/Text/Rect[0 0 9 9]/NM(c)/IRT 1001 0 R>>',
    1003: '<</Subtype/Text/Rect[0 0 9 9]/NM(d)/IRT 1001 0 R/StateModel(Review)/State(Accepted)>>',
  }
  const document = await EngineDocument.open(
    samplePdf([{ entries: '/Annots[1000 0 R 1001 0 R 1002 0 R 1003 0 R]' }], { objects }),
  )
  const changed = ['a', 'b', 'd'].flatMap((name) => [
    reference(name, { type: 'documentDereference' }),
    { ...markup(`new ${name}`), referenceId: name },
  ])
  const options = { includeReferenceAnnotations: true, withGrouping: true }
  const { page } = await apply([...changed, reference('c')], options, null, document)
  const thread = page.annotations.map((annotation) =>
    [annotation.text('NM'), annotation.dictionary('IRT')?.text('NM'), annotation.text('State')].join(' '),
  )
  expect(thread.toSorted()).toEqual(['c new b ', 'new a  ', 'new b new a ', 'new d new b Accepted'])
})

it('never takes off what is no markup here', async () => {
  const kinds = ['Widget', 'FileAttachment', 'Stamp', 'Stamp/IT/StampSnapshot/AP<</N 1000 0 R>>', 'Square', 'Polygon']
  const annotations = kinds.map((kind, index) => `<</Type/Annot/Subtype/${kind}/Rect[0 0 9 9]/NM(${index})>>`)
  const document = await EngineDocument.open(
    samplePdf([{ entries: `/Annots[${annotations.join('')}]` }], {
      objects: { 1000: ['/Type/XObject/Subtype/Form/BBox[0 0 9 9]', ''] },
    }),
  )
  expect((await apply([], {}, null, document)).names).toBe('0125')
})

it('tells annotations apart that share a name', async () => {
  const document = await openSample()
  const [first, ...others] = document.page(0).annotations
  // Once derived for another place, when annotations before it were removed.
  first?.set('NM', derivedAnnotationName(undefined, 0, 1))
  for (const annotation of others) annotation.set('NM', 'same')
  others[0]?.remove('NM')
  const value = await getPageAnnotations(document, 0)
  const records = Object.values(value).map(({ referenceId }) => reference(referenceId))
  expect((await apply(records, {}, null, document)).page.annotations).toHaveLength(4)
})

it('moves, hides and locks annotations of the file', async () => {
  const { page } = await apply([reference('a', { matrix: translationMatrix(10, -5), isHidden: true, isLocked: true })])
  const [moved] = page.annotations
  expect([moved?.numbers('Rect'), moved?.numbers('L'), moved?.number('F')]).toEqual([
    [20, 5, 30, 15],
    [20, 5, 30, 15],
    2 + 128,
  ])
})

it('keeps groups together, and gives up those that were dissolved', async () => {
  const group = [
    reference('a', { groupId: 'g' }),
    markup('x', { groupId: 'g' }),
    markup('y'),
    markup('z', { groupId: 'g' }),
  ]
  const { document } = await apply(group, { withGrouping: true })
  const reopened = await EngineDocument.open(document.save())
  const groupIds = async (opened: EngineDocument) =>
    Object.values(await getPageAnnotations(opened, 0)).map(({ groupId }) => groupId)
  const [first, second, none, last] = await groupIds(reopened)
  expect(first).toBeTruthy()
  expect([second, none, last]).toEqual([first, undefined, first])
  await apply([reference('a'), reference('x'), reference('z')], { withGrouping: true }, null, reopened)
  expect(await groupIds(reopened)).toEqual([undefined, undefined, undefined])
})

it('puts markups on their layers, unless a layer is missing', async () => {
  const document = await openSample()
  const layer = document.layers.add('Walls')
  const dict = { walls: { ocgId: layer.id ?? '' }, gone: { ocgId: 'unknown' }, late: { isExcludedFromExport: true } }
  const records = ['walls', 'gone', 'late'].map((layerId) => markup(layerId, { layerId }))
  const failure = vi.spyOn(console, 'error').mockImplementationOnce(() => undefined)
  const { page, names } = await apply(records, {}, { dict }, document)
  expect(names).toBe('walls')
  expect(page.annotations[0]?.dictionary('OC')).toBe(layer.dictionary)
  expect(failure.mock.lastCall?.[2]).toMatchObject({ message: 'Layer not found' })
  expect((await apply(records, { hasLayerSupport: true }, { dict: { ...dict, gone: {} } }, document)).names).toBe(
    'wallsgonelate',
  )
})

it('leaves out hidden layers, the general one always', async () => {
  const records = [markup('x'), markup('y', { layerId: 'l' }), markup('z', { layerId: 'm' })]
  const layers = { dict: { general: { isHidden: true }, l: { isHidden: true }, m: {} } }
  expect((await apply(records, {}, layers)).names).toBe('yz')
  expect((await apply(records, { hideAnnotationsOfHiddenLayers: true }, layers)).names).toBe('z')
})

it('draws flattened markups into the page', async () => {
  const { page, names } = await apply([markup('x', { isFlattened: true }), markup('y')], { withFlattening: true })
  expect(names).toBe('y')
  expect(new TextDecoder().decode(page.content)).toContain(' Do')
})

it('answers how many markups are missing in the file, and writes the others', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const page = (await openSample()).page(0)
  const records = [reference('unknown'), markup('picture', { type: 'image' }), markup('x')]
  expect(await applyAnnotationsToEnginePage(undefined, page, records, null)).toBe(2)
  expect(page.annotations.map((annotation) => annotation.text('NM'))).toEqual(['x'])
})

it('no filled form field hides what becomes part of its page', async () => {
  const objects = { 1000: '<</Type/Annot/Subtype/Widget/FT/Tx/T(city)/Rect[0 0 50 50]/MK<</BG[1 1 0]>>>>' }
  const document = await EngineDocument.open(
    samplePdf([{ entries: '/Annots[1000 0 R]' }], { catalog: '/AcroForm<</Fields[1000 0 R]>>', objects }),
  )
  const options = { includeReferenceAnnotations: true, withFlattening: true }
  const { page } = await apply([markup('x', { isFlattened: true })], options, null, document)
  const region = { zoom: 1, rotation: 0, left: 5, top: 295, width: 1, height: 1 } as const
  expect(drawPageRegion(page, region, {}, (pixels) => [...pixels.slice(0, 3)])).toEqual([255, 0, 0])
})
