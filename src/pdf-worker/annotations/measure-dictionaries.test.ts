import { beforeAll, describe, expect, it } from 'vitest'
import { IMPERIAL_IDENTITY, METRIC_IDENTITY, type MeasurementScale } from '@/annotations/measurement/scales'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { readPageMeasurementScale, setPageViewport } from './measure-dictionaries'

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

  it('is unknown on a page without one', async () => {
    const document = await EngineDocument.open(samplePdf([{}]))
    setPageViewport(document, 0, { ...PLAN, factor: 0 })
    expect(readPageMeasurementScale(document, 0)).toBeNull()
  })
})
