import { beforeAll, describe, expect, it } from 'vitest'
import { LimitReachedError, MemoryError } from '@/core/errors'
import { damageFile } from './damage'
import { readOutline } from './destinations'
import { EngineDocument } from './document'
import { drawPageRegion } from './drawing'
import { PageTimeError, PdfOpenError } from './errors'
import { guardPdfium, loadPdfEngine } from './loader'
import { loadNodeEngine } from './node-engine'
import { findPlacedPictures } from './placed-pictures'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const bytesOf = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0))

/** A little of everything, once with plain objects and once packed. */
async function soundFiles(): Promise<Uint8Array[]> {
  const annotation = '<</Type/Annot/Subtype/Stamp/Rect[0 0 20 20]/NM(a)/AP<</N 1001 0 R>>/OC 1002 0 R>>'
  const file = samplePdf(
    Array.from({ length: 5 }, (_, index) => ({
      content: `BT /F1 12 Tf 20 200 Td (Page ${index}) Tj ET /Form Do /OC /A BDC 0 0 50 50 re f EMC`,
      entries: '/Annots[1000 0 R]/Resources<</Font<</F1 3 0 R>>/XObject<</Form 1001 0 R>>/Properties<</A 1002 0 R>>>>',
    })),
    {
      catalog: '/OCProperties<</OCGs[1002 0 R]/D<</Order[1002 0 R]>>>>/Outlines 1003 0 R',
      objects: {
        1000: annotation,
        1001: ['/Type/XObject/Subtype/Form/BBox[0 0 20 20]', '1 0 0 rg 0 0 20 20 re f'],
        1002: '<</Type/OCG/Name(A)>>',
        1003: '<</Type/Outlines/First 1004 0 R/Last 1004 0 R>>',
        1004: '<</Title(One)/Parent 1003 0 R/Dest[100000 0 R/Fit]>>',
      },
    },
  )
  const document = await EngineDocument.open(file)
  return [file, document.save()]
}

/** Everything that happens to a file that somebody opens, looks at and saves. */
async function use(bytes: Uint8Array) {
  const document = await EngineDocument.open(bytes)
  try {
    document.layers.giveIds('file')
    readOutline(document)
    for (const page of document.pages.slice(0, 3)) {
      drawPageRegion(page, { zoom: 0.5, rotation: 0, left: 0, top: 0, width: 50, height: 50 }, {}, () => undefined)
      page.flatten(page.annotations)
    }
    const copy = document.pageCount ? await document.extractPage(document.page(0)) : undefined
    copy?.close()
    const count = document.pageCount
    const again = await EngineDocument.open(document.save())
    expect(again.pageCount).toBe(count)
    again.close()
  } finally {
    document.close()
  }
}

const isTyped = (error: unknown) => error instanceof PdfOpenError || error instanceof MemoryError

describe('a damaged file', () => {
  const textOf = (file: Uint8Array) => new TextDecoder('latin1').decode(file)

  it.each([
    ['nothing', '', 'empty_file'],
    ['no PDF', 'Dear reader, this is a letter.', 'not_pdf'],
    ['a header alone', '%PDF-1.7', 'invalid_pdf'],
    ['no pages', textOf(samplePdf([])), 'invalid_pdf'],
    ['pages that hold themselves', textOf(samplePdf([{}])).replace('100000 0 R]', '2 0 R]'), 'invalid_pdf'],
    ['thousands of pages that are not there', textOf(samplePdf([])).replace('/Count 0', '/Count 9000'), 'invalid_pdf'],
  ])('that holds %s is refused', async (_name, text, code) => {
    await expect(EngineDocument.open(bytesOf(text))).rejects.toMatchObject({ code })
  })

  it.each([
    ['names its only page in place of the list', (text: string) => text.replace('/Pages 2 0 R', '/Pages 100000 0 R')],
    ['counts its pages wrongly', (text: string) => text.replace('/Count 1', '/Count 0')],
    ['lists its list and what is missing', (text: string) => text.replace('Kids[', 'Kids[2 0 R 9 0 R ')],
  ])('that %s shows them, and its copies are sound', async (_, damage) => {
    const page = { content: '1 0 0 rg 0 0 9 9 re f', entries: '/MediaBox[0 0 9 9]' }
    const document = await EngineDocument.open(bytesOf(damage(textOf(samplePdf([page])))))
    for (const mode of ['full', 'append'] as const) {
      const { objects, pageCount } = await EngineDocument.open(document.save(mode))
      const list = objects.catalog.dictionary('Pages')
      expect([pageCount, list?.number('Count'), list?.list('Kids')?.length]).toEqual([1, 1, 1])
    }
  })

  it('that only one of the two libraries can read opens', async () => {
    const text = new TextDecoder('latin1').decode(samplePdf([{}, {}]))
    // Nothing says any more where the pages are.
    const damaged = text.slice(0, text.indexOf('xref'))
    const document = await EngineDocument.open(Uint8Array.from(damaged, (character) => character.charCodeAt(0)))
    expect(document.pageCount).toBe(2)
  })

  it('whose cross-references are lost keeps its title and author', async () => {
    const info = '<</Title(Ground floor)/Author(\xfe\xff\x01\x0d)/Trapped/False>>'
    const text = new TextDecoder('latin1').decode(samplePdf([{}], { objects: { 1000: info } }))
    const damaged = text.replace('/Root', '/Info 1000 0 R/Root').replace(/startxref\n\d+/, 'startxref\n7')
    const document = await EngineDocument.open(Uint8Array.from(damaged, (character) => character.charCodeAt(0)))
    for (const mode of ['full', 'append'] as const) {
      const { info } = (await EngineDocument.open(document.save(mode))).objects
      expect([info?.text('Title'), info?.text('Author'), info?.name('Trapped')]).toEqual(['Ground floor', 'č', 'False'])
    }
  })

  it('whose objects run in circles stays usable', async () => {
    const circle = samplePdf(
      [{ content: '/F Do', entries: '/Annots[1000 0 R]/Resources<</XObject<</F 1001 0 R>>>>' }],
      {
        catalog: '/Outlines 1002 0 R/OCProperties<</D<</Order 1004 0 R>>/OCGs[1004 0 R]>>',
        objects: {
          1000: '<</Subtype/Stamp/Rect[0 0 9 9]/AP<</N 1001 0 R>>/Popup 1000 0 R/IRT 1000 0 R>>',
          1001: ['/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</F 1001 0 R>>>>', '/F Do /F Do /F Do'],
          1002: '<</First 1003 0 R>>',
          1003: '<</Title(a)/First 1003 0 R/Next 1003 0 R>>',
          1004: '[1004 0 R]',
        },
        inherited: '/MediaBox[0 0 9 9]/Parent 2 0 R',
      },
    )
    await use(circle)
  })

  it('that makes the engine give up harms no other document', async () => {
    const document = await EngineDocument.open(samplePdf([{}, {}]))
    const draw = () =>
      drawPageRegion(document.page(0), { zoom: 1, rotation: 0, left: 0, top: 0, width: 1, height: 1 }, {}, ([r]) => r)
    expect(draw()).toBe(255)
    expect(() => guardPdfium(({ call }) => call.FPDF_GetPageCount?.(0x7ffffff0))).toThrow(MemoryError)
    expect(draw).toThrow(MemoryError)
    await loadPdfEngine()
    expect(draw()).toBe(255)
  })

  it('with a page of a billion forms is given up for that page alone', async () => {
    const twice = (next: number) =>
      [`/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</F ${next} 0 R>>>>`, '/F Do /F Do'] as const
    const forms = Array.from({ length: 30 }, (_, index) => [1000 + index, twice(1001 + index)] as const)
    const file = samplePdf([{ content: '/F Do', entries: '/Resources<</XObject<</F 1000 0 R>>>>' }, {}], {
      objects: { ...Object.fromEntries(forms), 1030: ['/Subtype/Form/BBox[0 0 9 9]', ''] },
    })
    const document = await EngineDocument.open(file)
    const draw = (index: number) =>
      drawPageRegion(
        document.page(index),
        { zoom: 1, rotation: 0, left: 0, top: 0, width: 1, height: 1 },
        {},
        ([r]) => r,
      )
    expect(() => draw(0)).toThrow(LimitReachedError)
    await loadPdfEngine()
    expect(draw(1)).toBe(255)
    // Without trying once more, which would stop the engine again.
    expect(() => draw(0)).toThrow(LimitReachedError)
    expect(draw(1)).toBe(255)
  })

  it('whose forms name each other many times over is searched for pictures once', async () => {
    const resources = (next: number) =>
      `/Resources<</XObject<<${Array.from({ length: 12 }, (_, index) => `/F${index} ${next} 0 R`).join('')}>>>>`
    const objects = Object.fromEntries(
      Array.from({ length: 25 }, (_, index) => [
        1000 + index,
        [`/Subtype/Form${resources(1001 + index)}`, ''] as const,
      ]),
    )
    const document = await EngineDocument.open(samplePdf([{ content: '', entries: resources(1000) }], { objects }))
    expect(findPlacedPictures(document.pages).size).toBe(0)
  })

  /** Each form shows the next one four times, and blends it with what it has already drawn. */
  const forms = Array.from({ length: 7 }, (_, index) => {
    const resources = `/Resources<</ExtGState<</G<</ca 0.5>>>>/XObject<</F ${1001 + index} 0 R>>>>`
    const entries = `/Subtype/Form/BBox[0 0 600 800]/Group<</S/Transparency/I true>>${resources}`
    return [1000 + index, [entries, '/G gs /F Do /F Do /F Do /F Do'] as const] as const
  })
  const pattern = '/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 600 800]/XStep 1/YStep 1/Resources<<>>'
  const shading = '/ShadingType 1/ColorSpace/DeviceRGB/Domain[0 1 0 1]/Matrix[600 0 0 800 0 0]/Function 1000 0 R'
  it.each([
    [
      'groups that multiply each other',
      { content: '/F Do', entries: '/Resources<</XObject<</F 1000 0 R>>>>' },
      { ...Object.fromEntries(forms), 1007: ['/Subtype/Form/BBox[0 0 600 800]', '0 0 600 800 re f'] as const },
    ],
    [
      'a huge pattern',
      { content: '/Pattern cs /P scn 0 0 600 800 re f', entries: '/Resources<</Pattern<</P 1000 0 R>>>>' },
      { 1000: [pattern, '0 0 m 600 800 l S'] as const },
    ],
    [
      'endless sums for each dot',
      { content: '/S sh '.repeat(100), entries: `/Resources<</Shading<</S<<${shading}>>>>>>` },
      { 1000: ['/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]', `{${'dup sin add '.repeat(500)}0 0}`] as const },
    ],
  ])(
    'with a page of %s is stopped in the middle of drawing, and its other pages are there',
    async (_, page, objects) => {
      const document = await EngineDocument.open(
        samplePdf([page, {}], { objects, inherited: '/MediaBox[0 0 600 800]' }),
      )
      const region = { zoom: 2, rotation: 0, left: 0, top: 0, width: 1200, height: 1600 } as const
      expect(() => drawPageRegion(document.page(0), region, { patience: 100 }, () => 'drawn')).toThrow(PageTimeError)
      await loadPdfEngine()
      expect(drawPageRegion(document.page(1), region, {}, ([red]) => red)).toBe(255)
    },
  )

  it('opens or is refused with a reason, soon, and is left as it was', async () => {
    const [from = 0, to = 100] = (process.env.DAMAGE_SEEDS ?? '').split('-').filter(Boolean).map(Number)
    const outcomes = { used: 0, refused: 0 }
    for (const file of await soundFiles()) {
      for (let seed = from; seed < to; seed++) {
        const damaged = damageFile(file, seed)
        const before = damaged.slice()
        const start = Date.now()
        try {
          await use(damaged)
          outcomes.used++
        } catch (error) {
          if (!isTyped(error)) throw new Error(`Seed ${seed} of ${file.length} bytes`, { cause: error })
          outcomes.refused++
          await loadPdfEngine()
        }
        expect(Date.now() - start, `seed ${seed}`).toBeLessThan(10_000)
        expect(damaged, `seed ${seed}`).toEqual(before)
      }
    }
    // Neither everything refused nor nothing damaged.
    expect(outcomes.used).toBeGreaterThan(outcomes.refused / 10)
    expect(outcomes.refused).toBeGreaterThan(0)
  })
})
