import { beforeAll, describe, expect, it } from 'vitest'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { degreesToRadians } from '@/core/geometry/angles'
import { composeMatrices, rotationMatrix, scaleMatrix } from '@/core/geometry/matrices'
import { parseSvgPath, pathToString, transformPath } from '@/core/geometry/path-commands'
import { readContent } from '@/engine/content'
import { EngineDocument } from '@/engine/document'
import { drawPageRegion } from '@/engine/drawing'
import { loadNodeEngine } from '@/engine/node-engine'
import { Name, PdfDictionary, type PdfValue } from '@/engine/objects/values'
import { hasAnnotationFlag } from '@/engine/page'
import type { EngineAnnotationMetadata } from '../contract'
import { readPdfAnnotation } from './reading'
import { writePdfAnnotation } from './writing'

beforeAll(loadNodeEngine)

const SQUARE = 'M10,10L30,10L30,30L10,30Z'

interface Draft extends AnnotationDraft {
  readonly path?: string
  readonly metadata?: Partial<EngineAnnotationMetadata>
}

async function write({ path = SQUARE, metadata, ...draft }: Draft) {
  const document = await EngineDocument.create()
  for (let i = 0; i < 3; i++) document.addPage(i, { width: 100, height: 100 })
  document.page(0).rotation = (draft.turns ?? 0) * 90
  const record = normalizeAnnotation({ stroke: '#ff8000', strokeWidth: 2, geometry: parseSvgPath(path), ...draft })
  const page = document.page(0)
  const annotation = await writePdfAnnotation(page, { ...record, metadata: { userName: 'Ada', ...metadata } })
  if (annotation) page.annotations = [annotation]
  return { document, record, annotation }
}

/** Names with their stroke, pages by their number. */
function plain(value: PdfValue | undefined, document: EngineDocument): unknown {
  if (value instanceof Name) return `/${value.value}`
  if (Array.isArray(value)) return value.map((entry) => plain(entry, document))
  if (!(value instanceof PdfDictionary)) return value
  const pageIndex = document.pageTree.pages.indexOf(value)
  if (pageIndex >= 0) return `page ${pageIndex}`
  return Object.fromEntries(value.keys().map((key) => [key, plain(value.get(key), document)]))
}

describe('the keys that other programs read', () => {
  it.each<[string, Draft, Record<string, unknown>]>([
    [
      'a line with ends',
      {
        type: 'line',
        path: 'M1,2L31,42',
        startStyle: 'openArrow',
        endStyle: 'reversedClosedArrow',
        strokeOpacity: 0.5,
      },
      { Subtype: '/Line', L: [1, 2, 31, 42], LE: ['/OpenArrow', '/None'], IT: '/LineArrow', CA: 0.5 },
    ],
    [
      'a dashed rectangle',
      { type: 'rectangle', strokeStyle: 2, isLocked: true, subject: '', created: '2024-05-06T09:08:09+02:00' },
      {
        Subtype: '/Square',
        Rect: [9, 9, 31, 31],
        C: [1, 128 / 255, 0],
        BS: { W: 2, S: '/D', D: [4, 2] },
        F: 4 + 128,
        T: 'Ada',
        Subj: '',
        CreationDate: 'D:20240506070809Z',
      },
    ],
    ['a cloud', { type: 'cloud' }, { Rect: [-1, -1, 41, 41], BE: { S: '/C' }, RD: [11, 11, 11, 11] }],
    [
      'a polygon with a cloud around it',
      { type: 'polygon', borderStyle: 1 },
      { Subtype: '/Polygon', Vertices: [10, 10, 30, 10, 30, 30, 10, 30], BS: { W: 2, CustomBorderStyle: '/Cloud' } },
    ],
    [
      'finished ink',
      { type: 'ink', stroke: null, strokeOpacity: 0, strokeWidth: 3, fill: '#0000ff', fillOpacity: 0.5 },
      { InkList: [[10, 10, 30, 10, 30, 30, 10, 30]], BS: { W: 6 }, C: [0, 0, 1], CA: 0.5 },
    ],
    [
      'a peeled tape',
      { type: 'tape', fill: '#0000ff', fillOpacity: 1, isPeeled: true },
      { Subtype: '/Ink', __QLTapeIntent: true, __QLTapePeeled: true },
    ],
    [
      'marked text',
      { type: 'textHighlight', fill: '#ffff00', fillOpacity: 1, path: 'M0,10L5,10L5,0L0,0Z' },
      { Subtype: '/Highlight', QuadPoints: [0, 10, 5, 10, 0, 0, 5, 0], C: [1, 1, 0] },
    ],
    [
      'a note',
      { type: 'note', path: 'M50,50', content: 'Look' },
      { Subtype: '/Text', Contents: 'Look', Rect: [40, 40, 60, 60] },
    ],
    [
      'a link to a part of a page',
      {
        type: 'hyperlink',
        linkStyle: 2,
        metadata: { uriData: { type: 'area', pageIndex: 2, left: 1, top: 2, right: 3, bottom: 4 } },
      },
      { Subtype: '/Link', BS: { W: 2, S: '/U' }, A: { S: '/GoTo', D: ['page 2', '/FitR', 1, 2, 3, 4] } },
    ],
    [
      'a link with dashes under it',
      { type: 'hyperlink', linkStyle: 2, strokeStyle: 2 },
      { Subtype: '/Link', BS: { W: 2, S: '/U', D: [4, 2] } },
    ],
    [
      'an invisible link',
      { type: 'hyperlink', metadata: { uriData: { type: 'website', location: 'https://example.org' } } },
      { Border: [0, 0, 0], A: { S: '/URI', URI: 'https://example.org' } },
    ],
  ])('%s', async (_, draft, expected) => {
    const { annotation, document } = await write(draft)
    const keys = Object.keys(expected)
    expect(Object.fromEntries(keys.map((key) => [key, plain(annotation?.get(key), document)]))).toEqual(expected)
  })

  it('turn the drawing of a turned rectangle, whose box stays upright', async () => {
    const matrix = rotationMatrix(degreesToRadians(30), { x: 20, y: 20 })
    const { annotation } = await write({ type: 'rectangle', matrix })
    const form = annotation?.dictionary('AP')?.dictionary('N')
    const [left = 0, bottom = 0, right = 0, top = 0] = form?.numbers('BBox') ?? []
    expect([right - left, top - bottom]).toEqual([expect.closeTo(22, 1), expect.closeTo(22, 1)])
    expect(form?.numbers('Matrix')?.slice(0, 2)).toEqual([expect.closeTo(Math.cos(Math.PI / 6)), expect.closeTo(0.5)])
    const half = 11 * (Math.cos(Math.PI / 6) + 0.5)
    const sides = [20 - half, 20 - half, 20 + half, 20 + half]
    expect(annotation?.numbers('Rect')).toEqual(sides.map((side) => expect.closeTo(side, 1)))
  })
})

it.each([
  [0.5, ['f', 'S']],
  [1, ['B']],
])(
  'paints a fill of opacity %d and its opaque line so that no program gives both one opacity',
  async (fillOpacity, painted) => {
    const { annotation } = await write({ type: 'rectangle', fill: '#00ff00', fillOpacity })
    const drawing = annotation?.dictionary('AP')?.dictionary('N')?.data() ?? new Uint8Array()
    const operators = [...readContent(drawing)].map(({ operator }) => operator)
    expect(operators.filter((operator) => ['f', 'S', 'B'].includes(operator))).toEqual(painted)
  },
)

it.each([0, 1, 2, 3] as const)(
  'writes a note that stays upright in its place on a page turned %d times',
  async (turns) => {
    const look = { stroke: null, fill: '#568080', fillOpacity: 1 }
    const { document, annotation } = await write({ type: 'note', path: 'M50,50', turns, ...look })
    const region = { zoom: 1, rotation: 0, left: 40, top: 40, width: 20, height: 20 } as const
    const corners = drawPageRegion(document.page(0), region, {}, (pixels) =>
      [0, 1].flatMap((row) => [0, 1].map((column) => pixels[4 * (20 * (1 + 17 * row) + 1 + 17 * column)] ?? 0)),
    )
    // The sheet's lower right corner is turned up.
    expect(corners.map((red) => red < 128)).toEqual([true, true, true, false])
    // Some programs keep every note upright, the others those with this flag.
    expect(hasAnnotationFlag(annotation as PdfDictionary, 'noRotate')).toBe(true)
  },
)

it('has no way to write what the file has already', async () => {
  expect((await write({ type: 'documentReference' })).annotation).toBeNull()
})

/** What a record shows: geometry where it lies on the page, and no field that says the same as none. */
function shown({ geometry = [], matrix, ...record }: AnnotationRecord) {
  const { type, stroke, strokeOpacity, strokeWidth, strokeStyle, fillOpacity, opacity } = record
  const { startStyle, endStyle, borderStyle, blendMode, linkStyle, isPeeled } = record
  return {
    ...{ type, subtype: record.subtype, stroke, strokeOpacity, strokeWidth, fillOpacity, opacity, blendMode, isPeeled },
    path: pathToString(transformPath(geometry, matrix)),
    fill: fillOpacity ? record.fill : null,
    strokeStyle: strokeStyle || 0,
    borderStyle: borderStyle || 0,
    ends: [startStyle || 'none', endStyle || 'none'],
    linkStyle: linkStyle || 0,
  }
}

describe('a markup that is read again', () => {
  const turned = rotationMatrix(0.4, { x: 20, y: 20 })
  const slanted = composeMatrices(turned, scaleMatrix(2, 1))
  const filled = { fill: '#00ff00', fillOpacity: 0.5 }
  it.each<Draft>([
    { type: 'rectangle', strokeOpacity: 0.4, ...filled, opacity: 0.5 },
    { type: 'rectangle', strokeStyle: [5, 1], matrix: turned },
    { type: 'rectangle', matrix: slanted, ...filled },
    { type: 'rectangle', borderStyle: 1 },
    { type: 'rectangle', borderStyle: 2 },
    { type: 'cloud', matrix: turned },
    { type: 'ellipse', path: 'M20,10C33.33,10,33.33,30,20,30C6.67,30,6.67,10,20,10Z', ...filled },
    { type: 'ellipse', path: 'M20,10C33.33,10,33.33,30,20,30C6.67,30,6.67,10,20,10Z', matrix: slanted },
    { type: 'polygon', borderStyle: 2, strokeStyle: 4 },
    { type: 'polyLine', path: 'M1,1L9,9L20,1' },
    { type: 'line', path: 'M1,1L50,9Z', startStyle: 'reversedClosedArrow', endStyle: 'diamond' },
    { type: 'ink', path: 'M1,1C2,9,8,9,9,1', strokeOpacity: 0.5, blendMode: 'multiply' },
    { type: 'ink', subtype: 'signature', stroke: null, strokeOpacity: 0, strokeWidth: 0, ...filled },
    { type: 'tape', stroke: null, strokeOpacity: 0, strokeWidth: 0, ...filled, isPeeled: true },
    { type: 'textSquiggly', path: 'M0,10L50,10L50,0L0,0ZM0,30L50,30L50,20L0,20Z' },
    { type: 'hyperlink', linkStyle: 1, strokeOpacity: 0.4, metadata: { uriData: { type: 'page', pageIndex: 1 } } },
    { type: 'hyperlink', linkStyle: 2, strokeStyle: 2, metadata: { uriData: { type: 'page', pageIndex: 1 } } },
    { type: 'hyperlink', linkStyle: 0, metadata: { uriData: { type: 'page', pageIndex: 1 } } },
  ])('is the same: %o', async (draft) => {
    const { document, record } = await write(draft)
    const reopened = await EngineDocument.open(document.save())
    const [annotation] = reopened.page(0).annotations
    const read = annotation && (await readPdfAnnotation(reopened, annotation, 0))
    if (!read) throw new Error('Not read')
    const { scale, subject, ...fields } = read
    const again = shown(normalizeAnnotation(fields))
    const { path, ...look } = shown(record)
    expect(again).toMatchObject(look)
    // Corners may be counted from another one, and are rounded to a hundredth.
    const numbers = (text: string) => (text.match(/[\d.]+/g) ?? []).map(Number).toSorted((a, b) => a - b)
    expect(numbers(again.path)).toEqual(numbers(path).map((number) => expect.closeTo(number, 1)))
  })
})
