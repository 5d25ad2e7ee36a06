import { beforeAll, describe, expect, it } from 'vitest'
import { IMPERIAL_IDENTITY, METRIC_IDENTITY, type MeasurementScale } from '@/annotations/measurement/scales'
import { type ScaleOfPage, spreadScale } from '@/annotations/measurement/sheet-scales'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { name, type PdfFields } from '@/engine/objects/values'
import { samplePdf } from '@/engine/sample-pdf'
import { getPageDrawings, readPageMeasurementScale, setPageViewport, withoutWords } from './drawing-scales'
import { measureDictionary } from './measure-dictionaries'
import { readPdfAnnotation } from './reading'

beforeAll(loadNodeEngine)

const PLAN: MeasurementScale = { id: 'plan', title: '1:50', factor: 50, unit: 'm', precision: 1 }
const MAP = '<</Type/Viewport/BBox[0 0 9 9]/Measure<</Type/Measure/Subtype/GEO>>>>'
const PART = '<</Type/Viewport/BBox[0 0 9 9]/Measure<</Type/Measure/X[<</U(cm)/C 7>>]>>>>'

async function withScale(scale: MeasurementScale, viewports = '') {
  const document = await EngineDocument.open(samplePdf([{ entries: `/VP[${viewports}]` }]))
  setPageViewport(document, 0, scale)
  return EngineDocument.open(document.save())
}

describe('the scale of a page', () => {
  it.each([PLAN, METRIC_IDENTITY, IMPERIAL_IDENTITY])('comes back from the file: $title', async (scale) => {
    const read = readPageMeasurementScale(await withScale(scale), 0)
    expect(read).toEqual({ ...scale, isImplicit: scale.isImplicit === true, category: 'custom' })
  })

  it('is found by programs that know only the common keys', async () => {
    const document = await withScale({ ...PLAN, unit: 'fractional_ft_in', factor: 48, precision: 3 })
    const measure = document.page(0).dictionary.dictionaries('VP')[0]?.dictionary('Measure')
    measure?.remove('__QLScale')
    const common = { unit: 'fractional_ft_in', factor: expect.closeTo(48), precision: 3 }
    expect(readPageMeasurementScale(document, 0)).toMatchObject(common)
  })

  it('replaces the scales that parts of the page had, and leaves maps alone', async () => {
    const page = (await withScale(PLAN, MAP + PART)).page(0)
    const kinds = page.dictionary.dictionaries('VP').map((viewport) => viewport.dictionary('Measure')?.name('Subtype'))
    expect(kinds).toEqual(['GEO', 'RL'])
  })

  it('holds for its drawings in their proportions, and for what was measured there', async () => {
    const part = (box: string, factor: number) =>
      `<</Type/Viewport/BBox[${box}]/Measure<</Type/Measure/X[<</U(mm)/C ${(factor * 25.4) / 72}>>]>>>>`
    const open = () =>
      EngineDocument.open(
        samplePdf([
          { entries: `/VP[${part('0 0 200 200', 100) + part('0 210 90 290', 10) + part('99 210 200 290', 10) + MAP}]` },
        ]),
      )
    const factorsOf = (document: EngineDocument) =>
      getPageDrawings(document, 0).drawings.map(({ scale }) => Number(scale.factor.toFixed(4)))
    const saved = async (document: EngineDocument, scale: ScaleOfPage) => {
      setPageViewport(document, 0, scale)
      return EngineDocument.open(document.save())
    }
    const document = await saved(await open(), PLAN)
    expect(factorsOf(document)).toEqual([50, 5, 5])
    const subtypes = document
      .page(0)
      .dictionary.dictionaries('VP')
      .map((viewport) => viewport.dictionary('Measure')?.name('Subtype'))
    expect(subtypes).toEqual(['RL', 'RL', 'RL', 'GEO'])

    // One that was calibrated stays, also when another one gets a scale in the saved copy.
    const { drawings } = getPageDrawings(document, 0)
    const calibrated = { ...PLAN, factor: 8 }
    const sheet = spreadScale(drawings, { scale: calibrated, place: { x: 50, y: 250 } })
    const again = await saved(document, { ...calibrated, sheet })
    expect(factorsOf(again)).toEqual([80, 8, 8])
    expect(factorsOf(await saved(again, PLAN))).toEqual([50, 8, 5])

    const measured = async (y: number, factor: number, more: PdfFields = {}) => {
      const line = again.objects.add({
        Subtype: name('Line'),
        L: [10, y, 60, y],
        Rect: [10, y, 60, y + 1],
        Measure: { X: [{ U: 'mm', C: (factor * 25.4) / 72 }], ...more },
      })
      return (await readPdfAnnotation(again, line, 0))?.scale
    }
    expect(await measured(250, 8)).toMatchObject({ id: 'drawing 1', isOfDetail: true })
    expect((await measured(250, 30))?.isOfDetail).toBeUndefined()
    // Laid beside its drawing
    expect(await measured(50, 8, measureDictionary({ ...PLAN, id: 'drawing 2', factor: 8 }))).toMatchObject({
      id: 'drawing 2',
      factor: expect.closeTo(8),
    })
  })

  describe('of a sheet on which drawings were laid out without naming a unit', () => {
    const MM = 25.4 / 72
    const part = (box: string, perPoint: number) =>
      `<</Type/Viewport/BBox[${box}]/Measure<</Type/Measure/X[<</U( )/C ${perPoint.toFixed(5)}>>]>>>>`
    const open = (...parts: string[]) => EngineDocument.open(samplePdf([{ entries: `/VP[${parts.join('')}]` }]))
    const paper = part('0 0 200 290', MM)

    it.each<[string, string[], Partial<MeasurementScale>]>([
      [
        'that of its largest drawing',
        [paper, part('9 9 99 99', 40 * MM), part('9 99 199 280', 3.9994 * MM)],
        { factor: 4, unit: 'mm' },
      ],
      [
        'one in feet and inches',
        [part('0 0 200 290', 1 / 72), part('9 9 199 199', 48 / 72)],
        { factor: 48, unit: 'fractional_ft_in', precision: 4 },
      ],
      ['its own without drawings', [paper], { factor: 1, unit: 'mm' }],
      [
        'that of its drawing, printed as large as fits the paper',
        [part('0 0 200 290', 1.12 * MM), part('9 9 199 199', 95.6 * MM)],
        { factor: expect.closeTo(95.6 * MM), unit: ' ' as 'mm' },
      ],
      [
        'that of its front view, also where others lie to its side and aslant',
        [paper, part('9 9 99 99', 5 * MM), part('100 9 199 150', 3.89e8), part('9 100 99 280', 5 * Math.SQRT2 * MM)],
        { factor: 5, unit: 'mm' },
      ],
      [
        'unknown for what may be metres',
        [paper, part('9 9 199 199', MM / 10)],
        { factor: expect.closeTo(MM / 10), unit: ' ' as 'mm' },
      ],
      [
        'that of a drawing beside which others lie',
        [part('0 0 200 199', MM), part('0 200 200 290', MM / 2)],
        { unit: ' ' as 'mm' },
      ],
    ])('is %s', async (_, parts, scale) => {
      expect(readPageMeasurementScale(await open(...parts), 0)).toMatchObject(scale)
    })

    it.each<[string, string, number[], Partial<MeasurementScale>]>([
      ['centimetres', 'Scala 1:50', [5], { factor: 50, unit: 'cm' }],
      ['centimetres, drawn on the sheet itself', 'Scala 1:10', [], { factor: 10, unit: 'cm' }],
      ['the paper, for details with and without a scale', 'Escala 1:10, sin escala', [], { factor: 1, unit: 'mm' }],
      ['metres, whatever else is named', 'Scale 1:1000. Ramp 1:12. Map N.T.S.', [], { factor: 1000, unit: 'm' }],
      ['metres', 'Esc 1/100', [0.1], { factor: 100, unit: 'm' }],
      ['feet', `1" = 20'`, [20 / 25.4], { factor: 240, unit: 'ft' }],
      ['what most drawings have', 'Scale 1:50, 1:5', [5, 0.5], { factor: 50, unit: 'cm' }],
      ['millimetres, beside a sign for 1:500', 'Scale 1:50, 1:500', [50], { factor: 50, unit: 'mm' }],
      ['nothing where only another ratio is named', 'Scale 1:20', [5], { unit: ' ' as 'mm' }],
    ])('has its unit from the words of the sheet: %s', async (_, words, ratios, scale) => {
      const drawings = ratios.map((ratio, index) => part(`9 ${9 + index * 200} 199 ${199 + index * 70}`, ratio * MM))
      const entries = `/VP[${[paper, ...drawings].join('')}]`
      const document = await EngineDocument.open(
        samplePdf([{ entries, content: `BT /F1 9 Tf 9 9 Td (${words}) Tj ET` }]),
      )
      expect(readPageMeasurementScale(document, 0)).toMatchObject(scale)
      // Pages that nobody has looked at yet have the scale that was guessed: copies keep the file's own.
      const before = document.page(0).dictionary.dictionaries('VP')
      const guessed = readPageMeasurementScale(document, 0, withoutWords)
      for (const known of [guessed, readPageMeasurementScale(document, 0)])
        if (known) setPageViewport(document, 0, known)
      expect(document.page(0).dictionary.dictionaries('VP')).toEqual(before)
    })

    it('has its unit from the words also where it was printed at half its size', async () => {
      const entries = `/VP[${part('0 0 200 290', 2 * MM)}${part('9 9 199 199', 0.2 * MM)}]`
      const page = { entries, content: 'BT /F1 9 Tf 9 9 Td (Scale 1:100) Tj ET' }
      const read = readPageMeasurementScale(await EngineDocument.open(samplePdf([page])), 0)
      expect(read).toMatchObject({ factor: 200, unit: 'm' })
    })

    it.each<[string, string, Partial<MeasurementScale> | null]>([
      ['stays where the sheet was cut', '50 60 200 200', { factor: 50, unit: 'mm' }],
      ['stays where its lower left was cut out', '0 0 300 400', { factor: 50, unit: 'mm' }],
      ['is unknown once all of it was made smaller', '0 0 595 842', null],
    ])('%s', async (_, box, scale) => {
      const entries = `/MediaBox[${box}]/VP[${part('0 0 842 1190', MM)}${part('9 9 830 900', 50 * MM)}]`
      const read = readPageMeasurementScale(await EngineDocument.open(samplePdf([{ entries }])), 0)
      expect(read).toEqual(scale && expect.objectContaining(scale))
    })

    it('is the one that an earlier version gave to the whole page', async () => {
      const document = await open()
      setPageViewport(document, 0, PLAN)
      const [whole] = document.page(0).dictionary.dictionaries('VP')
      const drawing = { BBox: [9, 9, 199, 199], Measure: { X: [{ U: ' ', C: 34 }] } }
      document.page(0).dictionary.set('VP', whole ? [whole, drawing] : [])
      expect(readPageMeasurementScale(document, 0)).toMatchObject({ factor: 50, unit: 'm' })
    })

    it('goes to the plan on a fitted sheet, chosen or calibrated by a dimension beside it', async () => {
      const { drawings } = getPageDrawings(await open(part('0 0 200 290', 1.04 * MM), part('9 9 99 199', 34)), 0)
      expect(drawings.map(({ isSheet, scale }) => [isSheet, scale.share])).toEqual([
        [true, 1],
        [undefined, 1],
      ])
      for (const place of [undefined, { x: 120, y: 99 }])
        expect(spreadScale(drawings, { scale: { ...PLAN, factor: 70 }, place })?.given?.id).toBe('drawing 1')
    })

    it('is replaced by a chosen one, twice, and its details follow', async () => {
      const document = await open(paper, part('9 9 199 199', 100 * MM), part('9 200 99 280', 10 * MM))
      const look = () => getPageDrawings(document, 0).drawings.map(({ scale }) => [scale.factor, scale.isOfDetail])
      expect(look()).toEqual([
        [100, undefined],
        [10, true],
      ])
      for (const factor of [50, 20]) {
        setPageViewport(document, 0, { ...PLAN, factor })
        expect(look()).toEqual([
          [factor, undefined],
          [factor / 10, true],
        ])
      }
    })
  })

  it('counts in the units of a sheet that is too long for points', async () => {
    const document = await EngineDocument.open(samplePdf([{ entries: '/UserUnit 2' }]))
    setPageViewport(document, 0, PLAN)
    const measure = document.page(0).dictionary.dictionaries('VP')[0]?.dictionary('Measure')
    expect(measure?.dictionaries('X')[0]?.number('C')).toBeCloseTo((2 * 50 * 0.0254) / 72)
    measure?.remove('__QLScale')
    measure?.dictionaries('X')[0]?.set('C', 0.03527778)
    expect(readPageMeasurementScale(document, 0)?.factor).toBe(50)
    const line = { Subtype: name('Line'), L: [10, 50, 60, 50], Rect: [10, 50, 60, 51], Measure: measure }
    const measured = await readPdfAnnotation(document, document.objects.add(line), 0)
    expect(measured?.scale).toMatchObject({ factor: 50, pointsPerUnit: 2 })
  })

  it.each<[string, Partial<MeasurementScale> | null]>([
    ['/X[<</U(mm)/C 0>>]', null],
    ['/X[<</U(mm)/C -17.6>>]', null],
    ['/X[<</U(mm)/C 9999999999999999>>]', null],
    ['/X[<</U( )/C 389021696>>]', null],
    ['/X[<</U(mm)/C 17.63889>>]/__QLScale<</Factor -20>>', { factor: 50 }],
    ['/X[<</U(in)/C 1/F/F/D -8>>]', { factor: 72, precision: 2 }],
  ])('is never one by which lengths are negative or endless: %s', async (measure, scale) => {
    const entries = `/VP[<</BBox[0 0 200 300]/Measure<<${measure}>>>>]`
    const read = readPageMeasurementScale(await EngineDocument.open(samplePdf([{ entries }])), 0)
    expect(read).toEqual(scale && expect.objectContaining(scale))
  })

  it('is unknown on a page without one', async () => {
    const document = await EngineDocument.open(samplePdf([{}]))
    setPageViewport(document, 0, { ...PLAN, factor: 0 })
    expect(readPageMeasurementScale(document, 0)).toBeNull()
  })
})
