import { expect, test } from 'vitest'
import { type AnnotationDraft, type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { TOOL_CATALOGUE } from '@/annotations/tool-catalogue'
import { getToolAnnotationStyle } from '@/annotations/tool-styles'
import type { AnnotationType } from '@/annotations/vocabulary'
import { ellipsePath, type Path, parseSvgPath, pathToString } from '@/core/geometry/path-commands'
import { mapValues } from '@/core/values/records'
import { fromApiAnnotation, toApiAnnotation } from './annotation-records'
import { apiLayerId } from './layer-ids'
import type { PdfApiAnnotation } from './pdf-annotations'

const BOX = parseSvgPath('M10,10L10,30L50,30L50,10Z')
const QUADS = parseSvgPath('M1,2L9,2L9,6L1,6ZM1,8L5,8L5,12L1,12Z')
const CLOSED = parseSvgPath('M0,0L10,0L10,10Z')
const OPEN = parseSvgPath('M0,0L10,0L10.5,10')
const LINE = parseSvgPath('M0,0L10,5')
const STROKES = parseSvgPath('M0,0L1,1L2,1C3,1,4,2,5,2C6,2,7,3,8,3ZM9,9L10,10Z')
const POINT = parseSvgPath('M5,5Z')

const BORDER = { tertiaryColor: '#112233', tertiaryOpacity: 1, tertiarySize: 3 }

type Shape = Partial<AnnotationRecord>

const SHAPES: Record<Exclude<AnnotationType, 'documentDereference'>, Shape> = {
  ink: { geometry: STROKES },
  tape: { geometry: STROKES, isPeeled: true },
  ellipse: { geometry: ellipsePath({ x: 0, y: 0 }, { x: 30, y: 20 }) },
  rectangle: { geometry: BOX, strokeStyle: [4, 3] },
  rectangleArea: { geometry: BOX },
  image: { geometry: BOX },
  snapshot: { geometry: BOX },
  cloud: { geometry: BOX, borderStyle: 2 },
  hyperlink: { geometry: parseSvgPath('M10,10L50,10L50,30L10,30Z'), linkStyle: 2, uri: 'https://example.com' },
  line: { geometry: LINE, startStyle: 'circle', endStyle: 'reversedClosedArrow' },
  length: { geometry: LINE, lengthOffset: 12, depth: 3, depthUnit: 'fractional_ft_in', captionLabel: 'Hall' },
  polyLength: { geometry: OPEN, segmentCaptionOffsets: { 1: { x: 2, y: 3 } } },
  polyLine: { geometry: OPEN, strokeStyle: 3 },
  polygon: { geometry: CLOSED },
  area: { geometry: CLOSED, captionSectionVisibility: { area: true, volume: true } },
  text: { bounds: { left: 10, top: 20, right: 110, bottom: 60 }, content: 'Grüße', ...BORDER },
  callout: { geometry: CLOSED, content: 'Look' },
  stamp: {
    childAnnotations: [normalizeAnnotation({ type: 'line', geometry: LINE, stroke: '#112233', page: 3, turns: 1 })],
  },
  note: { geometry: POINT, content: 'Call back' },
  textStrike: { geometry: QUADS },
  textSquiggly: { geometry: QUADS },
  textUnderline: { geometry: QUADS },
  textHighlight: { geometry: QUADS },
  documentReference: { groupId: 'g' },
}

/** A markup that differs from the defaults wherever it can. */
function markup(type: AnnotationType, shape: Shape): AnnotationRecord {
  const tool = Object.values(TOOL_CATALOGUE).find((candidate) => candidate.type === type)
  return normalizeAnnotation({
    ...(tool && getToolAnnotationStyle(tool, 'mm')),
    type,
    page: 3,
    pageId: 'page',
    turns: 1,
    layerId: 'layer',
    groupId: 'group',
    zOrder: 2048,
    revision: 4,
    userId: 'ada',
    created: '2026-01-02T03:04:05.000Z',
    matrix: [1, 0.5, -0.5, 1, 7, 8],
    isHidden: true,
    isLocked: true,
    subject: 'My subject',
    author: 'Whoever made the file',
    referenceId: 'what others have answered',
    scale: { factor: 50, unit: 'm', precision: 2 },
    resourceReferences: [],
    ...shape,
  } as AnnotationDraft)
}

const readOptions = { pageId: 'page', turns: 1 }
const pageKey = { pageId: 'page', page: 3 }

/** Writes, sends and reads a markup. */
const thereAndBack = (annotation: AnnotationRecord, format: 'pdf' | 'projects') =>
  fromApiAnnotation(JSON.parse(JSON.stringify(toApiAnnotation(annotation, { format, pageKey }))), {
    format,
    ...readOptions,
    // Its page has been turned since.
    ...(format === 'pdf' && { turns: 2 }),
  })

const path = (geometry: Path | undefined) => geometry && pathToString(geometry)

test.each(Object.entries(SHAPES) as [AnnotationType, Shape][])('%s survives the way to the server', (type, shape) => {
  const annotation = markup(type, shape)
  const read = thereAndBack(annotation, 'pdf')
  expect(path(read.geometry)).toBe(path(annotation.geometry))
  expect(read).toMatchObject({ ...shape, type, page: 3, layerId: 'layer', matrix: annotation.matrix, zOrder: 2048 })
  expect(read).toMatchObject({ isHidden: true, isLocked: true, subject: 'My subject', revision: 4, turns: 1 })
  expect(read).toMatchObject({
    author: annotation.author,
    referenceId: annotation.referenceId,
    scale: annotation.scale,
  })
  // Nothing drifts however often a document is opened.
  expect(thereAndBack(read, 'pdf')).toEqual(read)
})

test.each(Object.entries(SHAPES) as [AnnotationType, Shape][])('%s survives the way to a project', (type, shape) => {
  if (type === 'tape' || type === 'snapshot' || Array.isArray(shape.strokeStyle)) return
  const annotation = markup(type, shape)
  const read = thereAndBack(annotation, 'projects')
  // Projects have no place for the border of clouds and text boxes.
  const borders = { borderStyle: read.borderStyle, ...(type === 'text' && mapValues(BORDER, () => undefined)) }
  expect({ ...borders, ...read }).toMatchObject({
    ...shape,
    ...borders,
    type,
    page: 3,
    matrix: annotation.matrix,
    subject: 'My subject',
  })
  expect(path(read.geometry)).toBe(path(annotation.geometry))
  expect(thereAndBack(read, 'projects')).toEqual(read)
})

test('shapes travel as few numbers', () => {
  const write = (type: AnnotationType, shape: Shape) => toApiAnnotation(markup(type, shape))
  expect(write('text', SHAPES.text).vertices).toEqual([10, 20, 110, 60])
  expect(write('rectangle', SHAPES.rectangle).vertices).toEqual([10, 10, 50, 30])
  expect(write('ink', SHAPES.ink).inkVertices).toEqual([
    [
      [
        [0, 0, 1, 1, 2, 1],
        [5, 2, 3, 1, 4, 2, 8, 3, 6, 2, 7, 3],
      ],
      [[9, 9, 10, 10]],
    ],
  ])
})

const api = (fields: Partial<PdfApiAnnotation>): PdfApiAnnotation => ({ type: 'Ink', annotationId: 'a', ...fields })

test('filled strokes are closed', () => {
  const inkVertices = [[[[0, 0, 1, 1, 2, 0]], [[5, 5, 6, 6, 7, 5]]]]
  const read = (fillColor: string) => path(fromApiAnnotation(api({ inkVertices, fillColor })).geometry)
  expect(read('00ff0000')).toBe('M0,0L1,1L2,0M5,5L6,6L7,5')
  expect(read('80ff0000')).toBe('M0,0L1,1L2,0ZM5,5L6,6L7,5Z')
  expect(() => fromApiAnnotation(api({ inkVertices: [[[[0, 0, 1]]]] }))).toThrow('Vertices must be even')
})

test('"no fill" is said only where readers would fill', () => {
  const fill = (type: AnnotationType) => toApiAnnotation(normalizeAnnotation({ type, fill: 'none' })).fillColor
  expect([fill('callout'), fill('polygon'), fill('rectangle')]).toEqual(['00000000', '00000000', undefined])
  expect(fromApiAnnotation(api({ type: 'Note' }))).toMatchObject({ fill: '#568080', fillOpacity: 1 })
})

test('an update says that a markup has no layer', () => {
  expect([apiLayerId(undefined, 'add'), apiLayerId('general', 'update'), apiLayerId('x', 'add')]).toEqual([
    undefined,
    'general',
    'x',
  ])
})

test('files are found by the key that a markup names', () => {
  const resources = { a: { uri: 'https://example.com/a' } }
  const references = (given: PdfApiAnnotation['resourceReferences'], options = {}) =>
    fromApiAnnotation(api({ type: 'Image', resourceReferences: given }), options).resourceReferences
  expect(references(['a'], { resources })).toEqual([{ key: 'a', uri: 'https://example.com/a', isRemote: true }])
  expect(references([{ id: 'b', uri: 'u' }])).toEqual([{ key: 'b', uri: 'u', isRemote: true }])
  expect(references(['b'])).toEqual([])
})

test('refuses what it does not know', () => {
  expect(() => fromApiAnnotation(api({ type: 'Hologram' }))).toThrow('Unknown annotation type')
  expect(() =>
    fromApiAnnotation(api({ type: 'Stamp', childAnnotations: [api({ type: 'DocumentReference' })] })),
  ).toThrow('Document reference or dereference cannot be a child annotation')
})
