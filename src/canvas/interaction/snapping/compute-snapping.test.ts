import { beforeEach, expect, test, vi } from 'vitest'
import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type AnnotationDraft, normalizeAnnotation } from '@/annotations/records'
import { angleAtVertex, degreesToRadians } from '@/core/geometry/angles'
import { rotationMatrix, transformPoint } from '@/core/geometry/matrices'
import { pointsToPath, rectToPath } from '@/core/geometry/path-commands'
import type { PagePoint } from '@/core/geometry/points'
import { rectToQuad } from '@/core/geometry/quads'
import { makeRect } from '@/core/geometry/rectangles'
import { isShortcutHeld } from '@/core/keyboard/held-keys'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { sdkFindPageCorners, sdkSnapToPagePoints } from '@/documents/worker/pdf-worker-client'
import type { DrawnCorners } from '@/pdf-worker/contract'
import { annotationsBoundingBox } from '../../renderers/annotation-bounds'
import { sampleScene, sampleViewer } from '../../viewport/sample-scene'
import { ViewportInstance } from '../../viewport/viewport-instance'
import { gripperTransformMatrix, type HeldModifiers } from '../gripper-transforms'
import { type GripperName, rotatedSelectionBounds } from '../selection-geometry'
import { moveVertex, setupVertex } from '../vertex-editing'
import { computeSnapping, type SnapRequest, snapAndMap } from './compute-snapping'
import { annotationSnapPoints, frameSnapPoints, transformSnapPoints } from './snap-points'

vi.mock('@/documents/worker/pdf-worker-client', () => ({
  sdkSnapToPagePoints: vi.fn(async () => []),
  sdkFindPageCorners: vi.fn(async () => ({ corners: [], lines: [] })),
}))
vi.mock('@/core/keyboard/held-keys', () => ({ isShortcutHeld: vi.fn(() => false), HELD_KEYS: new Map() }))

const search = vi.mocked(sdkSnapToPagePoints)
const keyHeld = vi.mocked(isShortcutHeld)

/** One page of 600 by 800 at scale 1, as large as the view. */
function openViewport() {
  const viewport = new ViewportInstance(sampleViewer(), { noPadding: true })
  viewport.container = { getBoundingClientRect: () => ({ width: 600, height: 800 }) } as HTMLElement
  viewport.measure()
  viewport.setScene(sampleScene({ pages: 1 }))
  return viewport
}

const box = (left: number, top: number, right: number, bottom: number, draft = {}) =>
  normalizeAnnotation({ type: 'rectangle', geometry: rectToPath(makeRect(left, top, right, bottom)), ...draft })

const target = box(100, 200, 140, 220)
let surroundings: Omit<SnapRequest, 'point'>

beforeEach(() => {
  vi.stubGlobal('requestAnimationFrame', () => 0)
  vi.stubGlobal('cancelAnimationFrame', () => {})
  search.mockClear()
  keyHeld.mockReturnValue(false)
  surroundings = {
    viewport: openViewport(),
    document: { id: 'file', getPage: async () => ({ id: 'page' }) } as unknown as DocumentHandle,
    pageIndex: 0,
    dimensions: pageDimensionsFromCrop([0, 800, 600, 0], 0),
    toAnnotations: () => [target],
    canSnapToContent: true,
    isSnappingToContent: false,
    isSnappingToAnnotations: true,
  }
})

const round = (point: PagePoint | undefined) =>
  point && [Math.round(point.x * 100) / 100, Math.round(point.y * 100) / 100]
const snapped = (request: Partial<SnapRequest>) => computeSnapping({ ...surroundings, ...request }).value

test.each<[string, Partial<SnapRequest>, [number, number]]>([
  ['each axis finds its own target', { point: { x: 104, y: 225 } }, [100, 220]],
  ['a corner before a nearer line', { point: { x: 104, y: 222 }, snapPoints: [{ x: 300, y: 223 }] }, [100, 220]],
  ['only one is near', { point: { x: 105, y: 300 } }, [100, 300]],
  ['too far away', { point: { x: 93, y: 300 } }, [93, 300]],
  ['not to the middle of a box', { point: { x: 119, y: 300 } }, [119, 300]],
  ['to the points of the tool', { point: { x: 300, y: 302 }, snapPoints: [{ x: 50, y: 300 }] }, [300, 300]],
  ['switched off', { point: { x: 104, y: 225 }, isSnappingToAnnotations: false }, [104, 225]],
  ['not beside the view', { point: { x: 4, y: 3 }, snapPoints: [{ x: -1, y: -1 }] }, [4, 3]],
  ['along 15 degrees', { point: { x: 250, y: 307 }, angleTo: { x: 50, y: 300 } }, [250.12, 300]],
  ['along a slope to the nearest x', { point: { x: 137, y: 166 }, angleTo: { x: 0, y: 30 } }, [140, 170]],
  ['as a square, also level with its corner', { point: { x: 340, y: 310 }, squareTo: { x: 300, y: 310 } }, [340, 350]],
  ['as a square', { point: { x: 340, y: 330 }, squareTo: { x: 300, y: 300 } }, [340, 340]],
])('a point: %s', (_name, request, expected) => {
  expect(round(snapped(request).point)).toEqual(expected)
})

test('a markup of the file has its own corners, not those of the box that it is drawn in', () => {
  const annotation = box(100, 200, 140, 220, { strokeWidth: 12 })
  const referenceBounds = makeRect(94, 194, 146, 226)
  const reference = normalizeAnnotation({ type: 'documentReference', annotation, referenceBounds } as AnnotationDraft)
  surroundings = { ...surroundings, toAnnotations: () => [reference] }
  expect(round(snapped({ point: { x: 104, y: 225 } }).point)).toEqual([100, 220])
  expect(annotationsBoundingBox([reference], { flush: true })).toEqual(makeRect(100, 200, 140, 220))
  const deleted: typeof reference = { ...reference, type: 'documentDereference' }
  surroundings = { ...surroundings, toAnnotations: () => [deleted] }
  expect(round(snapped({ point: { x: 104, y: 225 } }).point)).toEqual([104, 225])
})

test('its key turns snapping round', () => {
  keyHeld.mockReturnValue(true)
  expect(round(snapped({ point: { x: 104, y: 225 } }).point)).toEqual([104, 225])
  expect(round(snapped({ point: { x: 104, y: 225 }, isSnappingToAnnotations: false }).point)).toEqual([100, 220])
})

test('shows what lies level, and that both axes have met', () => {
  const { lines, alignPoints, snapsToPoint } = snapped({ point: { x: 104, y: 300 } })
  expect(lines).toEqual([{ axis: 'x', value: 100, min: 200, max: 300 }])
  expect(alignPoints?.map(round)).toEqual([
    [100, 200],
    [100, 220],
  ])
  expect(snapsToPoint).toBe(false)
  expect(snapped({ point: { x: 104, y: 218 } }).snapsToPoint).toBe(true)
})

/** Drags a gripper of a markup from its place by a distance, and gives the markup's corners where it snaps. */
function scaledCorners(
  name: GripperName,
  by: PagePoint,
  { held = {} as HeldModifiers, draft = {}, isRatioKept = false } = {},
) {
  const moved = box(200, 300, 240, 320, draft)
  const bounds = rotatedSelectionBounds([moved])
  const pointer = { ...by, ...held }
  const matrix = gripperTransformMatrix(name, bounds, pointer, { x: 0, y: 0 }, { selectedAnnotations: [moved] })
  const value = snapped({
    movingPoints: transformSnapPoints(annotationSnapPoints(moved), matrix),
    movingIds: new Set([moved.id]),
    transformation: { name, modifiers: held, matrix },
    center: bounds.center,
    rotation: bounds.rotation,
    isRatioKept,
  })
  const corners = [bounds.topLeft, bounds.topRight, bounds.bottomRight]
  return corners.map((corner) => transformPoint(transformPoint(corner, matrix), value.matrix))
}

const scale = (...gesture: Parameters<typeof scaledCorners>) => scaledCorners(...gesture).map(round)

test('a moved selection snaps with its corners and its middle', () => {
  const frame = rectToQuad(makeRect(200, 300, 260, 330))
  const value = snapped({
    movingPoints: transformSnapPoints(frameSnapPoints(frame), [1, 0, 0, 1, -57, 40]),
    transformation: { name: 'translate', modifiers: {}, matrix: [1, 0, 0, 1, -57, 40] },
  })
  expect(value.matrix).toEqual([1, 0, 0, 1, -3, 0])
})

test('a scale reaches the target and leaves its fixed point', () => {
  surroundings = { ...surroundings, toAnnotations: () => [box(300, 400, 320, 420)] }
  // The dragged corner comes to (297, 395).
  expect(scale('scaleTR', { x: 57, y: 75 })).toEqual([
    [200, 300],
    [300, 300],
    [300, 400],
  ])
  expect(scale('scaleTR', { x: 57, y: 75 }, { held: { shiftKey: true } })[0]).toEqual([200, 300])
  expect(scale('scaleTR', { x: 57, y: 27 }, { isRatioKept: true })).toEqual([
    [200, 300],
    [300, 300],
    [300, 348.45],
  ])
})

test('a side moves along its own axis only', () => {
  surroundings = { ...surroundings, toAnnotations: () => [box(300, 323, 320, 420)] }
  expect(scale('scaleRC', { x: 57, y: 0 })).toEqual([
    [200, 300],
    [300, 300],
    [300, 320],
  ])
})

test('a turned rectangle stays one, and its sides do not snap', () => {
  const turn = { matrix: rotationMatrix(degreesToRadians(30), { x: 220, y: 310 }) }
  surroundings = { ...surroundings, toAnnotations: () => [box(300, 500, 320, 520)] }
  const [first, corner, dragged] = scaledCorners('scaleTR', { x: 65, y: 30 }, { draft: turn })
  expect(corner && first && dragged && angleAtVertex(corner, first, dragged)).toBeCloseTo(Math.PI / 2)
  expect(dragged?.x).toBeCloseTo(300)
})

test('a vertex snaps to the others of its path; with Shift it keeps its angle', () => {
  const path = [
    { x: 10, y: 10 },
    { x: 50, y: 60 },
    { x: 90, y: 15 },
  ]
  const polyLine = normalizeAnnotation({ type: 'polyLine', geometry: pointsToPath(path) })
  const drag = (point: PagePoint & HeldModifiers) => {
    const vertex = moveVertex(setupVertex(polyLine, path, 2, {}), point)
    return round(snapped({ vertex, toAnnotations: () => [polyLine], movingIds: new Set([polyLine.id]) }).point)
  }
  expect(drag({ x: 95, y: 12 })).toEqual([95, 10])
  expect(drag({ x: 95, y: 63, shiftKey: true })).toEqual([95.1, 60])
})

test("finds points of the page's own drawing, and keeps them while the pointer is near", async () => {
  surroundings = { ...surroundings, isSnappingToContent: true, toAnnotations: () => [] }
  search.mockResolvedValueOnce([{ x: 400, y: 500 }])
  const places: unknown[] = []
  const request = { ...surroundings, point: { x: 403, y: 497 } }
  const result = snapAndMap(({ point }, isRefined) => places.push([...(round(point) ?? []), isRefined]))(request)
  await result.promise
  expect(places).toEqual([
    [403, 497, false],
    [400, 500, true],
  ])
  expect(search.mock.calls[0]?.slice(1)).toEqual([
    0,
    [{ x: 403, y: 497 }],
    'page',
    16,
    { left: 0, top: 0, right: 600, bottom: 800 },
    12,
  ])
  expect(round(snapped({ point: { x: 404, y: 300 }, syncOnly: true }).point)).toEqual([400, 300])
  expect(round(snapped({ point: { x: 44, y: 30 }, syncOnly: true }).point)).toEqual([44, 30])
  expect(round(snapped({ point: { x: 404, y: 300 }, syncOnly: true }).point)).toEqual([404, 300])
})

const start = { x: 400, y: 500 }
const drawnCorner = (x: number, y: number, length = 100) => ({ x, y, kind: 'corner', length }) as const
const wall = [
  { x: 404, y: 300 },
  { x: 404, y: 700 },
] as const
const slope = [
  { x: 400, y: 600 },
  { x: 420, y: 620 },
] as const

test.each<[string, Partial<SnapRequest>, Partial<DrawnCorners>, [number, number]]>([
  [
    'a corner before a line that passes nearer',
    { point: { x: 402, y: 503 } },
    { corners: [drawnCorner(400, 500)] },
    [400, 500],
  ],
  [
    'where long lines meet, not the end of a short one beside it',
    { point: { x: 401.6, y: 500 } },
    { corners: [drawnCorner(403, 500, 5), drawnCorner(400, 500)] },
    [400, 500],
  ],
  [
    'the middle of a line, though something else is nearly level',
    { point: { x: 202, y: 502 }, snapPoints: [{ x: 203, y: 700 }] },
    { corners: [{ ...drawnCorner(200, 503, 0), kind: 'middle' }] },
    [200, 503],
  ],
  [
    'a thin wall, not back to the start',
    { point: { x: 401, y: 500 }, starts: [start], isLine: true },
    { corners: [drawnCorner(400, 500), drawnCorner(404, 500)] },
    [404, 500],
  ],
  [
    'a wall amid its length',
    { point: { x: 403, y: 502 }, starts: [start], isLine: true },
    { lines: [wall] },
    [404, 500],
  ],
  [
    'a piece of wall beside a window',
    { point: { x: 403, y: 502 }, starts: [start], isLine: true },
    {
      corners: [drawnCorner(404, 507)],
      lines: [
        [
          { x: 404, y: 491 },
          { x: 404, y: 507 },
        ],
      ],
    },
    [404, 500],
  ],
  [
    'a corner that is farther along the wall',
    { point: { x: 403, y: 505 }, starts: [{ x: 300, y: 400 }], isLine: true },
    { corners: [drawnCorner(404, 500)], lines: [wall] },
    [404, 500],
  ],
  [
    'not so far from where a line begins',
    { point: { x: 403, y: 505 } },
    { corners: [drawnCorner(404, 500)], lines: [wall] },
    [404, 505],
  ],
  [
    'an arrow beside the corner at which it doesn’t point',
    { point: { x: 403, y: 505 }, starts: [{ x: 300, y: 400 }], isLine: true, isArrow: true },
    { corners: [drawnCorner(404, 500)], lines: [wall] },
    [404, 505],
  ],
  [
    'not where that would tilt a level line',
    { point: { x: 403, y: 505 }, starts: [{ x: 300, y: 504 }], isLine: true },
    { corners: [drawnCorner(404, 500)], lines: [wall] },
    [404, 504],
  ],
  [
    'a box begins in the corner',
    { point: { x: 403, y: 505 }, isBox: true },
    { corners: [drawnCorner(404, 500)], lines: [wall] },
    [404, 500],
  ],
  [
    'a box ends there, too, however low it is',
    { point: { x: 403, y: 505 }, starts: [{ x: 300, y: 504 }], isBox: true },
    { corners: [drawnCorner(404, 500)], lines: [wall] },
    [404, 500],
  ],
  [
    'a box has no such thickness, but a corner on the wall',
    { point: { x: 403, y: 502 }, starts: [start] },
    { lines: [wall] },
    [404, 502],
  ],
  [
    'the face of a wall, not a corner farther along it',
    { point: { x: 403, y: 610 } },
    { lines: [wall], corners: [drawnCorner(404, 605, 5)] },
    [404, 610],
  ],
  [
    'along a wall, level with a markup',
    { point: { x: 403, y: 610 }, snapPoints: [{ x: 50, y: 613 }] },
    { lines: [wall] },
    [404, 613],
  ],
  ['not to a wall farther away', { point: { x: 408, y: 610 } }, { lines: [wall] }, [408, 610]],
  [
    'along a wall, level with the start, whatever markups do',
    { point: { x: 403, y: 614 }, starts: [{ x: 300, y: 610 }], isLine: true, isSnappingToAnnotations: false },
    { lines: [wall] },
    [404, 610],
  ],
  ['onto a slanting line', { point: { x: 411, y: 609 } }, { lines: [slope] }, [410, 610]],
  [
    'onto a slanting line, level with the start',
    { point: { x: 411, y: 609 }, starts: [{ x: 300, y: 612 }], isLine: true },
    { lines: [slope] },
    [412, 612],
  ],
  [
    'onto a slanting line, as it is level with the start too far away',
    { point: { x: 411, y: 609 }, starts: [{ x: 300, y: 618 }], isLine: true },
    { lines: [slope] },
    [410, 610],
  ],
  [
    'onto a slanting line, right below the nearer of two starts',
    {
      point: { x: 411, y: 609 },
      starts: [
        { x: 300, y: 614 },
        { x: 412, y: 500 },
      ],
      isLine: true,
    },
    { lines: [slope] },
    [412, 612],
  ],
  [
    'a box onto a slanting line, not level with its start',
    { point: { x: 411, y: 609 }, starts: [{ x: 300, y: 612 }] },
    { lines: [slope] },
    [410, 610],
  ],
  [
    'not beyond the end of a slanting line',
    { point: { x: 402, y: 602 }, starts: [{ x: 300, y: 598 }], isLine: true },
    { lines: [slope] },
    [402, 602],
  ],
  [
    'along a slanting line, not back to the start on it',
    { point: { x: 410, y: 610 }, starts: [{ x: 405, y: 605 }], snapPoints: [{ x: 405, y: 605 }], isLine: true },
    { lines: [slope] },
    [410, 610],
  ],
  [
    'a box lies level with another one, among other corners',
    { point: { x: 137, y: 402 }, isPlainBox: true },
    { corners: [drawnCorner(133, 400, 5)] },
    [140, 402],
  ],
  [
    'a held direction leads past corners',
    { point: { x: 300, y: 503 }, angleTo: { x: 50, y: 500 } },
    { corners: [drawnCorner(303, 504)] },
    [300.02, 500],
  ],
  ['to a corner of a markup', { point: { x: 104, y: 222 } }, { corners: [drawnCorner(109, 225, 5)] }, [100, 220]],
])("on the page's own drawing: %s", async (_name, request, drawn, expected) => {
  search.mockResolvedValueOnce([{ x: 200, y: 503 }])
  vi.mocked(sdkFindPageCorners).mockResolvedValueOnce({ corners: [], lines: [], ...drawn })
  const found = await computeSnapping({ ...surroundings, isSnappingToContent: true, ...request }).promise
  expect(round(found?.point)).toEqual(expected)
})

test('ahead of the search for corners, a quick box finds that of a wall, and a quick line stays level', async () => {
  surroundings = { ...surroundings, isSnappingToContent: true, isSnappingToAnnotations: false }
  search.mockResolvedValueOnce([{ x: 404, y: 606 }])
  vi.mocked(sdkFindPageCorners).mockResolvedValueOnce({ corners: [], lines: [wall] })
  await computeSnapping({ ...surroundings, point: { x: 403, y: 616 } }).promise
  const quick = { point: { x: 403, y: 611 }, starts: [{ x: 300, y: 610 }], syncOnly: true }
  expect(round(snapped(quick).point)).toEqual([404, 606])
  expect(round(snapped({ ...quick, isLine: true }).point)).toEqual([404, 610])
})

test('a later search gives up the one before it', async () => {
  surroundings = { ...surroundings, isSnappingToContent: true }
  search.mockResolvedValue([{ x: 400, y: 500 }])
  const [first, second] = [1, 2].map((x) => computeSnapping({ ...surroundings, point: { x: 400 + x, y: 500 } }))
  expect(await first?.promise).toBeNull()
  expect(await second?.promise).toMatchObject({ point: { x: 400, y: 500 } })
})

test('a failed search is followed by others', async () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => undefined)
  const request = { ...surroundings, isSnappingToContent: true, point: { x: 403, y: 500 } }
  search.mockRejectedValueOnce(new Error('worker is gone')).mockResolvedValueOnce([{ x: 400, y: 500 }])
  expect(await computeSnapping(request).promise).toBeNull()
  expect(await computeSnapping(request).promise).toMatchObject({ point: { x: 400, y: 500 } })
})

test('what is found after the drawing was switched off moves nothing', async () => {
  const point = { x: 403, y: 500 }
  search.mockImplementationOnce(async () => {
    snapped({ point, isSnappingToContent: false })
    await Promise.resolve()
    return [{ x: 400, y: 500 }]
  })
  expect(await computeSnapping({ ...surroundings, isSnappingToContent: true, point }).promise).toBeNull()
})
