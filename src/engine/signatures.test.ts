import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { readPlainText } from './page-characters'
import { samplePdf } from './sample-pdf'
import { endSignatures } from './signatures'

beforeAll(loadNodeEngine)

const field = (entries: string) => `<</Subtype/Widget/Rect[9 9 99 49]${entries}>>`
const look = (text: string) =>
  ['/BBox[0 0 90 40]/Resources<</Font<</F1 3 0 R>>>>', `BT /F1 9 Tf (${text}) Tj ET`] as const

it('what signatures look like stays on its pages, and fields stay that nobody has signed', async () => {
  const file = samplePdf(
    [{ entries: '/Annots[1000 0 R 1001 0 R 1002 0 R 1003 0 R]' }, { entries: '/Annots[1004 0 R]' }],
    {
      catalog: '/AcroForm<</SigFlags 3/Fields[1000 0 R 1001 0 R 1005 0 R]>>/StructTreeRoot 1010 0 R',
      objects: {
        1000: field('/FT/Sig/T(Ann)/V<</Type/Sig>>/AP<</N 1007 0 R>>/StructParent 5'),
        1001: field('/FT/Sig/T(Nobody)'),
        1002: field('/FT/Tx/T(city)/V(Rome)/Parent 1005 0 R'),
        // One signature that is seen on both pages, in a group of fields
        1003: field('/Parent 1006 0 R/AP<</N 1008 0 R>>'),
        1004: field('/Parent 1006 0 R/AP<</N 1008 0 R>>'),
        1005: '<</T(group)/Kids[1002 0 R 1006 0 R]>>',
        1006: '<</FT/Sig/T(Bob)/V<</Type/Sig>>/Parent 1005 0 R/Kids[1003 0 R 1004 0 R]>>',
        1007: look('Ann, in May'),
        1008: look('Bob, in June'),
        1010: '<</Type/StructTreeRoot/K 1011 0 R/ParentTree<</Nums[5 1011 0 R]>>>>',
        1011: '<</S/Form/P 1010 0 R/Pg 100000 0 R/K<</Type/OBJR/Obj 1000 0 R>>>>',
      },
    },
  )
  const signed = await EngineDocument.open(file)
  expect(endSignatures(signed)).toBe(true)
  const { pages, objects } = await EngineDocument.open(signed.save())
  expect(pages.map(readPlainText)).toEqual(['Ann, in May Bob, in June', 'Bob, in June'])
  expect(pages.map((page) => page.annotations.map((left) => left.text('T')))).toEqual([['Nobody', 'city'], []])
  const form = objects.catalog.dictionary('AcroForm')
  expect(form?.number('SigFlags')).toBe(1)
  expect(form?.dictionaries('Fields').map((left) => [left.text('T'), left.dictionaries('Kids').length])).toEqual([
    ['Nobody', 0],
    ['group', 1],
  ])
  const tag = objects.catalog.dictionary('StructTreeRoot')?.dictionary('K')
  expect(tag?.dictionary('K')?.dictionary('Obj')?.name('Subtype')).toBe('Form')
})
