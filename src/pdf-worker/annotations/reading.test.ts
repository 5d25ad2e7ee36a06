import { beforeAll, describe, expect, it, vi } from 'vitest'
import { pathToString } from '@/core/geometry/path-commands'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { readPdfAnnotation } from './reading'

beforeAll(loadNodeEngine)

/** Reads one annotation as another program may have written it, in PDF syntax. */
async function read(entries: string, { page = '', appearance = '' } = {}) {
  const file = samplePdf([{ entries: `/Annots[1000 0 R]${page}` }, {}], {
    objects: {
      1000: `<</Type/Annot/Rect[100 100 200 150]${appearance && '/AP<</N 1001 0 R>>'}${entries}>>`,
      1001: [
        '/Type/XObject/Subtype/Form/BBox[0 0 100 100]/Resources<</ExtGState<</None<</CA 0>>/Half<</ca .5>>>>>>',
        appearance,
      ],
    },
  })
  const document = await EngineDocument.open(file)
  const [annotation] = document.page(0).annotations
  const record = annotation && (await readPdfAnnotation(document, annotation, 0))
  return record && { ...record, path: pathToString(record.geometry ?? []) }
}

describe('annotations of other programs', () => {
  it.each([
    [
      'a colour with its opacity left out',
      '/Subtype/Square/C[1 .5 0]/BS<</W 2>>',
      { stroke: '#ff8000', strokeOpacity: 1 },
    ],
    ['a grey line', '/Subtype/Square/C[.5]', { stroke: '#808080', strokeWidth: 1 }],
    ['a colour for print', '/Subtype/Square/C[0 1 1 0]', { stroke: '#ff0000' }],
    [
      'an empty colour',
      '/Subtype/Square/C[]/IC[0 0 1]',
      { stroke: null, strokeOpacity: 0, fill: '#0000ff', fillOpacity: 1 },
    ],
    ['a broken colour', '/Subtype/Square/C[/Red null]', { stroke: null }],
    ['an old border', '/Subtype/Circle/C[0 0 0]/Border[0 0 3]', { type: 'ellipse', strokeWidth: 3 }],
    ['dashes without lengths', '/Subtype/Square/BS<</W 1/S/D>>', { strokeStyle: [3, 3] }],
    ['dashes of a wide line', '/Subtype/Square/BS<</W 2/S/D/D[5 3]>>', { strokeStyle: [2.5, 1.5] }],
    ['known dashes', '/Subtype/Square/BS<</W 1/S/D/D[4 2]>>', { strokeStyle: 2 }],
    ['no author, subject or comment', '/Subtype/Square', { author: null, subject: null, content: '' }],
    ['a cloud', '/Subtype/Square/BE<</S/C>>/BS<</W 2>>', { type: 'cloud', path: 'M111,111L189,111L189,139L111,139Z' }],
    [
      'a cloud with its distances',
      '/Subtype/Square/BE<</S/C/I 1>>/RD[9 8 7 6]',
      { type: 'cloud', path: 'M109,108L193,108L193,144L109,144Z' },
    ],
    ['a cloud with corners', '/Subtype/Polygon/BE<</S/C>>/Vertices[0 0 9 0 9 9]', { type: 'polygon', borderStyle: 1 }],
    [
      'a line with one known end',
      '/Subtype/Line/L[1 2 3 4]/LE[/RClosedArrow/OpenArrow]',
      { type: 'line', startStyle: 'none', endStyle: 'openArrow', path: 'M1,2L3,4Z' },
    ],
    [
      'a note in red',
      '/Subtype/Text/C[1 0 0]',
      { type: 'note', fill: '#568080', noteLook: { fill: '#ff0000', fillOpacity: 1 }, path: 'M150,125' },
    ],
    [
      'ink without a drawing',
      '/Subtype/Ink/C[1 0 0]/BS<</W 3>>/InkList[[1 2 3 4][5 6 7 8 9]]',
      { type: 'ink', stroke: '#ff0000', strokeWidth: 3, path: 'M1,2L3,4M5,6L7,8' },
    ],
    [
      'marked text, line by line',
      '/Subtype/Highlight/C[1 1 0]/QuadPoints[0 10 50 10 0 0 50 0]',
      { blendMode: 'multiply', fill: '#ffff00', fillOpacity: 1, path: 'M0,10L50,10L50,0L0,0Z' },
    ],
    [
      'marked text, round its corners',
      '/Subtype/Underline/C[0 0 1]/QuadPoints[0 0 50 0 50 10 0 10]',
      { type: 'textUnderline', stroke: '#0000ff', strokeWidth: 1, path: 'M0,10L50,10L50,0L0,0Z' },
    ],
    [
      'a text box without a style',
      '/Subtype/FreeText/DA(0 0 1 rg /Helv 9 Tf)/C[1 1 0]/Contents(Hi)',
      {
        type: 'text',
        stroke: '#0000ff',
        strokeWidth: 9,
        fill: '#ffff00',
        fillOpacity: 1,
        content: 'Hi',
        tertiarySize: 1,
      },
    ],
    [
      'a callout without a border',
      '/Subtype/FreeText/IT/FreeTextCallout/DS(font: Arial 24pt; color:#0A0B0C)/CL[1 2 3 4 5 6]/RD[10 0 0 10]',
      { type: 'callout', tertiarySize: 2, stroke: '#0A0B0C', path: 'M1,2L3,4L110,100L200,140' },
    ],
    [
      'a text in the colours of CSS',
      '/Subtype/FreeText/DS(font-size:9pt;color:rgb\\(255, 0, 128\\))',
      { stroke: '#ff0080', strokeWidth: 9 },
    ],
    [
      'a link to a page',
      '/Subtype/Link/Dest[1 /Fit]',
      { uriData: { type: 'page', pageNumber: 2, area: null }, linkStyle: 0 },
    ],
    [
      'a link to a part of a page',
      '/Subtype/Link/A<</S/GoTo/D[0 /FitR 1 2 3 4]>>',
      { uriData: { type: 'area', pageNumber: 1, area: { left: 1, top: 2, right: 3, bottom: 4 } } },
    ],
    ['a link without a scheme', '/Subtype/Link/A<</S/URI/URI(www.example.org)>>', { type: 'hyperlink' }],
  ])('reads %s', async (_, entries, expected) => {
    expect(await read(entries)).toMatchObject(expected)
  })

  it('takes a text box on a turned page as it is seen', async () => {
    const box = await read('/Subtype/FreeText/Rect[10 20 110 70]', { page: '/Rotate 90' })
    expect(box?.bounds).toEqual({ left: 0, top: 0, right: 50, bottom: 100 })
    expect(box?.matrix).toEqual([0, 1, -1, 0, 110, 20])
  })

  it('finds a note where it stays upright on a turned page', async () => {
    const note = await read('/Subtype/Text/F 28/Rect[10 20 30 40]', { page: '/Rotate 90' })
    expect(note).toMatchObject({ path: 'M20,50', bounds: { left: 10, top: 40, right: 30, bottom: 60 } })
  })

  it.each([
    [
      '',
      '1 1 0 rg 1 0 0 RG 2 w 1 1 98 98 re B',
      {
        fill: '#ffff00',
        tertiaryColor: '#ff0000',
        tertiarySize: 2,
        // All of the border lies inside of the rectangle, and around the box of ours.
        bounds: { left: 2, top: 2, right: 98, bottom: 98 },
      },
    ],
    ['/BS<</S/S>>', '0 0 1 RG 0 0 100 100 re S', { fill: null, tertiaryColor: '#0000ff', tertiarySize: 1 }],
    ['/C[0 0 0]', '0 0 1 RG 5 20 m 95 20 l S', { fill: null, tertiaryColor: null, tertiarySize: 0 }],
  ])('takes border and background of a text box from its drawing %#', async (entries, drawing, expected) => {
    const appearance = `${drawing} BT /Helv 12 Tf 5 20 Td (Hi) Tj ET`
    const box = await read(`/Subtype/FreeText/Rect[0 0 100 100]/DA(0 g /Helv 12 Tf)${entries}`, { appearance })
    expect(box).toMatchObject({ stroke: '#000000', ...expected })
  })

  it('takes from its drawing how faint a shape is, and that its border is not seen', async () => {
    const appearance = '/Half gs 1 1 0 rg 0 0 100 100 re f /None gs 5 w 0 0 100 100 re S'
    const square = await read('/Subtype/Square/C[0 0 0]/IC[1 1 0]/BS<</W 5>>', { appearance })
    expect(square).toMatchObject({ fill: '#ffff00', fillOpacity: 0.5, strokeOpacity: 0 })
  })

  it('believes a shape that says itself how faint it is, for its drawing may hold a caption, too', async () => {
    const appearance = '1 1 1 rg 0 0 9 9 re f /Half gs 1 1 0 rg 0 0 100 100 re f'
    expect(await read('/Subtype/Square/IC[1 1 0]/FillOpacity .3', { appearance })).toMatchObject({ fillOpacity: 0.3 })
  })

  it.each([
    ['/Subtype/Square/C[1 0 0]/CA 1/BS<</W 0>>', { strokeWidth: 0.5, strokeOpacity: 1 }],
    ['/Subtype/Circle/C[1 0 0]', { strokeWidth: 1, strokeOpacity: 1 }],
    ['/Subtype/Ink/InkList[[0 0 1 1]]', { stroke: '#ff0000', strokeWidth: 0.5 }],
    ['/Subtype/FreeText/DA(0 g /Helv 12 Tf)/BS<</W 0>>', { tertiaryColor: '#ff0000', tertiarySize: 0.5 }],
  ])('sees lines that are drawn as thin as can be: %s', async (entries, expected) => {
    const appearance = '1 0 0 RG 0 w 0 0 100 100 re S'
    expect(await read(entries, { appearance })).toMatchObject(expected)
  })

  it('takes ink from its drawing, where it stands on the page', async () => {
    const ink = await read('/Subtype/Ink/InkList[[0 0 1 1]]', { appearance: '1 0 0 RG 4 w 0 0 m 100 100 l S' })
    expect(ink).toMatchObject({ stroke: '#ff0000', path: 'M100,100L200,150' })
  })

  it.each([
    ['a program to start', '/Subtype/Link/A<</S/Launch/F(a.exe)>>'],
    ['a script', '/Subtype/Link/A<</S/URI/URI(java\\tscript:alert\\(1\\))>>'],
    ['a stamp', '/Subtype/Stamp/Name/Approved'],
    ['a polygon of two corners', '/Subtype/Polygon/Vertices[1 2 3 4]'],
  ])('leaves %s to the page', async (_, entries) => {
    vi.spyOn(console, 'error').mockImplementationOnce(() => undefined)
    expect(await read(entries)).toBeNull()
  })

  it('knows kinds without counterpart', async () => {
    expect(await read('/Subtype/Popup')).toBeUndefined()
    expect(await read('')).toBeUndefined()
  })
})

describe('scales of other programs', () => {
  const format = (entries: string) => `/Measure<</Type/Measure/X[${entries}]>>`
  it.each([
    [
      'feet in fractions',
      "<</U(')/C .0555555555/F/F/D 16>>",
      { unit: 'fractional_ft_in', factor: expect.closeTo(48), precision: 4, title: '1: 48' },
    ],
    ['feet and inches', '<</U(ft)/C .0555555555>><</U(in)/C 12/F/F/D 8>>', { unit: 'fractional_ft_in', precision: 3 }],
    ['metres', '<</U(m)/C .0352777777/D 100>>', { unit: 'm', factor: expect.closeTo(100), precision: 2 }],
  ])('reads %s', async (_, formats, expected) => {
    const line = await read(`/Subtype/Line/L[0 0 9 0]/LL -20${format(formats)}`)
    expect(line).toMatchObject({ type: 'length', lengthOffset: 20, scale: expected })
  })
  it('keeps a line without a usable scale a line', async () => {
    expect(await read(`/Subtype/Line/L[0 0 9 0]${format('')}`)).toMatchObject({ type: 'line', scale: null })
  })
})
