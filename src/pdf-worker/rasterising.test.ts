import { beforeAll, describe, expect, it } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import type { EngineAnnotationInput, LayerRenderOptions, RasterizeOptions } from './contract'
import { RASTER_ZOOM } from './contract'
import { toEngineDocument } from './documents'
import { annotationNames } from './pdf-objects'
import { getPageDimensions, rasterizePage, snapshotPage, writeBmp } from './rasterising'

beforeAll(loadNodeEngine)

/** Colours at points of the page's view, read from the file that the worker answers. */
async function colorsOf(document: EngineDocument, points: [number, number][], options: RasterizeOptions = {}) {
  const blob = await rasterizePage(document, 0, null, { scale: 1 / RASTER_ZOOM, ...options })
  const view = new DataView(await blob.arrayBuffer())
  const rowLength = Math.ceil((view.getUint32(18, true) * 3) / 4) * 4
  return points.map(([x, y]) => {
    const at = 54 + y * rowLength + x * 3
    return `#${[2, 1, 0]
      .map((part) =>
        view
          .getUint8(at + part)
          .toString(16)
          .padStart(2, '0'),
      )
      .join('')}`
  })
}

const WHITE = '#ffffff'
const RED = '#ff0000'
const GREEN = '#00ff00'
const BLUE = '#0000ff'

/** A red square on layer A, a green one on layer B inside a form, and a blue one on no layer. */
const layered = () =>
  EngineDocument.open(
    samplePdf(
      [
        {
          content:
            '/OC /A BDC 1 0 0 rg 0 0 20 20 re f EMC /P <</MCID 0>> BDC 0 0 1 rg 40 0 20 20 re f EMC /Form Do BI /W 1 /H 1 /BPC 8 /CS /G ID \x80 EI',
          entries: '/Resources<</Properties<</A 1001 0 R>>/XObject<</Form 1003 0 R>>>>',
        },
      ],
      {
        catalog: '/OCProperties<</OCGs[1001 0 R 1002 0 R]/D<</Order[1001 0 R 1002 0 R]/OFF[]>>>>',
        objects: {
          1001: '<</Type/OCG/Name(A)/__QLOcgUniqueId(a)>>',
          1002: '<</Type/OCG/Name(B)/__QLOcgUniqueId(b)/Usage<</View<</ViewState/ON>>>>>>',
          1003: [
            '/Type/XObject/Subtype/Form/BBox[0 0 200 300]/Resources<</Properties<</B 1002 0 R>>>>',
            '/OC /B BDC 0 1 0 rg 80 0 20 20 re f EMC 0 0 1 rg 120 0 20 20 re f',
          ],
        },
      },
    ),
  )

const LAYER_POINTS: [number, number][] = [
  [10, 290],
  [50, 290],
  [90, 290],
  [130, 290],
]

describe('drawing a page', () => {
  const hiddenA = { a: { referenceId: 'a', isHidden: true }, b: { referenceId: 'b' } }
  it.each<[string, LayerRenderOptions, string[]]>([
    ['a hidden layer', { dict: hiddenA }, [WHITE, BLUE, GREEN, BLUE]],
    ['a hidden layer inside a form', { dict: { b: { referenceId: 'b', isHidden: true } } }, [RED, BLUE, WHITE, BLUE]],
    ['everything outside layers hidden', { dict: { general: { isHidden: true } } }, [RED, WHITE, GREEN, WHITE]],
    [
      'a faded layer',
      { dict: { a: { referenceId: 'a', isUnfocused: true } }, focusOpacity: 0.2 },
      ['#ffcccc', BLUE, GREEN, BLUE],
    ],
    [
      'all but one layer faded',
      { dict: { general: { isUnfocused: true }, b: { referenceId: 'b', isUnfocused: true } }, focusOpacity: 0.2 },
      [RED, '#ccccff', '#ccffcc', '#ccccff'],
    ],
    [
      'a deleted layer whose content stays',
      { dict: { a: { referenceId: 'a', isDeleted: true } } },
      [RED, BLUE, GREEN, BLUE],
    ],
  ])('shows %s', async (_name, layers, expected) => {
    const document = await layered()
    const { revision } = document.objects
    expect(await colorsOf(document, LAYER_POINTS, { layers })).toEqual(expected)
    expect(await colorsOf(document, LAYER_POINTS)).toEqual([RED, BLUE, GREEN, BLUE])
    expect(document.objects.revision).toBe(revision)
  })

  it('shows a layer that the file switches off only when told to', async () => {
    const document = await layered()
    const layer = document.layers.find('a')
    if (layer) layer.isVisible = false
    const firstColor = (isHidden: boolean) =>
      colorsOf(document, LAYER_POINTS.slice(0, 1), { layers: { dict: { a: { referenceId: 'a', isHidden } } } })
    expect([
      await colorsOf(document, LAYER_POINTS.slice(0, 1)),
      await firstColor(true),
      await firstColor(false),
    ]).toEqual([[WHITE], [WHITE], [RED]])
  })

  it('moves, hides and leaves out annotations of the file without changing it', async () => {
    const square = (x: number) => `<</Type/Annot/Subtype/Square/Rect[${x} 0 ${x + 20} 20]/AP<</N 1010 0 R>>>>`
    const form = ['/Type/XObject/Subtype/Form/BBox[0 0 20 20]', '1 0 0 rg 0 0 20 20 re f'] as const
    const document = await EngineDocument.open(
      samplePdf([{ entries: '/Annots[1000 0 R 1001 0 R]' }], {
        objects: { 1000: square(0), 1001: square(100), 1010: form },
      }),
    )
    const { revision } = document.objects
    const [first, second] = annotationNames(document.id, document.page(0))
    const reference = (referenceId: string | undefined, dx = 0, isHidden = false) =>
      ({
        type: 'documentReference',
        referenceId,
        matrix: [1, 0, 0, 1, dx, 0],
        isHidden,
      }) as unknown as EngineAnnotationInput
    const points: [number, number][] = [
      [10, 290],
      [50, 290],
      [110, 290],
    ]
    for (const [annotations, expected] of [
      [null, [RED, WHITE, RED]],
      [
        [reference(first), reference(second)],
        [RED, WHITE, RED],
      ],
      [
        [reference(first, 40), reference(second)],
        [WHITE, RED, RED],
      ],
      [
        [reference(first), reference(second, 0, true)],
        [RED, WHITE, WHITE],
      ],
      [[reference(second)], [WHITE, WHITE, RED]],
      [[], [WHITE, WHITE, WHITE]],
    ] as const) {
      expect(await colorsOf(document, points, { annotations })).toEqual(expected)
    }
    expect(document.objects.revision).toBe(revision)
  })

  it('recolours and thickens for one drawing only', async () => {
    const document = await EngineDocument.open(samplePdf([{ content: '1 0 0 RG 4 w 0 50 m 200 50 l S' }]))
    const points: [number, number][] = [
      [100, 250],
      [100, 255],
    ]
    expect(await colorsOf(document, points, { contentColor: '#0000ff', strokeThicknessScale: 4 })).toEqual([BLUE, BLUE])
    expect(await colorsOf(document, points)).toEqual([RED, WHITE])
  })

  it('fits a page into a box and says how large it is', async () => {
    const document = await EngineDocument.open(samplePdf([{ entries: '/Rotate 90' }]))
    expect(getPageDimensions(document, 0, 90)).toEqual(getPageDimensions(document, 0))
    expect(getPageDimensions(document, 0, 0)).toMatchObject({ width: 200, height: 300, crop: { top: 300, bottom: 0 } })
    document.page(0).rotation = 0
    const picture = new DataView(
      await (await rasterizePage(document, 0, null, { maxWidth: 100, maxHeight: 1000 })).arrayBuffer(),
    )
    expect([picture.getUint32(18, true), -picture.getInt32(22, true)]).toEqual([277, 416])
  })

  it('cuts a region into a document of its own', async () => {
    const document = await EngineDocument.open(
      samplePdf([{ content: '1 0 0 rg 50 50 20.5 30 re f', entries: '/Rotate 90' }]),
    )
    const ref = await snapshotPage(document, 0, null, {
      clipBox: [
        { x: 50, y: 50 },
        { x: 70.5, y: 80 },
      ],
    })
    const snapshot = toEngineDocument(ref)
    expect(getPageDimensions(snapshot, 0)).toMatchObject({ width: 30, height: 20.5 })
    expect(
      await colorsOf(snapshot, [
        [0, 0],
        [29, 19],
      ]),
    ).toEqual([RED, RED])
  })

  it('writes the header of a picture whose rows are filled up', () => {
    const view = new DataView(writeBmp(3, 2, 24).buffer)
    expect([view.getUint32(2, true), view.getUint32(34, true), view.getInt32(22, true)]).toEqual([78, 24, -2])
  })
})
