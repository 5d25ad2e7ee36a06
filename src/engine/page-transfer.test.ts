import { beforeAll, expect, it } from 'vitest'
import { readOutline, readTarget } from './destinations'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { nameOf } from './objects/values'
import type { LayerNode } from './optional-content'
import type { EnginePage } from './page'
import { readPageLabels } from './page-labels'
import { fontFileOf } from './page-resources'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const link = (to: string) => `<</Type/Annot/Subtype/Link/Rect[0 0 9 9]${to}>>`
const FONT_SIZE = 50_000

/** Three pages with a large font and a layer in common, and links between them. */
const sourceFile = () =>
  samplePdf([{ entries: '/Annots[1000 0 R 1001 0 R]' }, { entries: '/Annots[1002 0 R]' }, {}], {
    inherited: '/MediaBox[0 0 9 9]/Resources<</Font<</F1 1003 0 R>>/Properties<</L 1004 0 R>>>>',
    catalog: '/Names<</Dests<</Names[(end)[100004 0 R/XYZ 1 2 0]]>>>>/OCProperties<</OCGs[1004 0 R]/D<<>>>>',
    objects: {
      1000: link('/Dest(end)'),
      1001: link('/A<</S/GoTo/D[100002 0 R/Fit]>>'),
      1002: link('/Dest[100000 0 R/FitH 5]'),
      1003: ['/Type/Font', Array.from({ length: FONT_SIZE }, (_, i) => (i * i * 7919) % 10).join('')],
      1004: '<</Type/OCG/Name(Walls)/__QLOcgUniqueId(walls)>>',
    },
  })

it('takes pages over one by one with what they share, and their links lead on', async () => {
  const target = await EngineDocument.create()
  const sources = [await EngineDocument.open(sourceFile()), await EngineDocument.open(sourceFile())]
  for (const source of sources) for (const page of source.pages) target.insertPages(target.pageCount, [page])
  // One font for each file, and one layer for all.
  expect(target.save('append').length).toBeLessThan(2.5 * FONT_SIZE)
  // Saved anew, equal ones of different files become one. Digits pack to less than half.
  expect(target.save().length).toBeLessThan(0.6 * FONT_SIZE)
  expect(target.layers.groups.map(({ name }) => name)).toEqual(['Walls'])
  const targets = target.pages.map((page) => page.annotations.map((entry) => readTarget(target, entry)))
  const destinations = (first: number) => [
    [
      { pageIndex: first + 2, fit: 'XYZ', values: [1, 2, 0] },
      { pageIndex: first + 1, fit: 'Fit', values: [] },
    ],
    [{ pageIndex: first, fit: 'FitH', values: [5] }],
    [],
  ]
  expect(targets).toEqual([...destinations(0), ...destinations(3)])
})

it('a layer that one variant of a sheet hides and another shows is two; what they agree on stays one', async () => {
  const variant = (hidden: string) =>
    samplePdf([{ entries: '/Resources<</Properties<</W 1000 0 R/D 1001 0 R/M 1002 0 R>>>>' }], {
      catalog: `/OCProperties<</OCGs[1000 0 R 1001 0 R]/D<</Order[1000 0 R[1001 0 R]]/OFF[${hidden}]>>>>`,
      objects: {
        1000: '<</Type/OCG/Name(Walls)/__QLOcgUniqueId(walls)>>',
        1001: '<</Type/OCG/Name(Doors)/__QLOcgUniqueId(doors)>>',
        1002: '<</Type/OCMD/OCGs[1001 0 R]>>',
      },
    })
  const target = await EngineDocument.create()
  for (const hidden of ['1001 0 R', '', '1001 0 R', '']) {
    const source = await EngineDocument.open(variant(hidden))
    target.insertPages(target.pageCount, source.pages)
    source.close()
  }

  const saved = await EngineDocument.open(target.save())
  const layersOf = (page: EnginePage) => {
    const properties = page.dictionary.dictionary('Resources')?.dictionary('Properties')
    const [member] = properties?.dictionary('M')?.dictionaries('OCGs') ?? []
    return [properties?.dictionary('W'), properties?.dictionary('D'), member].map((layer) => {
      const group = saved.layers.findByDictionary(layer)
      return `${group?.name}${group?.isVisible ? '' : ', hidden'}`
    })
  }
  const hiding = ['Walls', 'Doors, hidden', 'Doors, hidden']
  const showing = ['Walls', 'Doors (2)', 'Doors (2)']
  expect(saved.pages.map(layersOf)).toEqual([hiding, showing, hiding, showing])
  const namesOf = ({ group, children }: LayerNode): unknown => [group?.name, ...children.map(namesOf)]
  expect(saved.layers.tree.map(namesOf)).toEqual([['Walls', ['Doors'], ['Doors (2)']]])
  expect(new Set(saved.layers.groups.map(({ id }) => id)).size).toBe(3)
})

it('what the user has decided of a layer holds on the pages of all files', async () => {
  const source = await EngineDocument.open(sourceFile())
  const target = await EngineDocument.create()
  target.layers.add('Walls', 'walls').isVisible = false
  target.insertPages(0, source.pages)
  expect(target.layers.groups.map(({ isVisible }) => isVisible)).toEqual([false])
})

it('keeps what was filled into two copies of one form apart', async () => {
  const filled = (value: string) =>
    samplePdf([{ entries: '/Annots[1000 0 R]' }, { entries: '/Annots[1001 0 R]' }], {
      catalog: '/AcroForm<</Fields[1002 0 R]/NeedAppearances true>>',
      objects: {
        1000: '<</Subtype/Widget/Parent 1002 0 R/Rect[0 0 9 9]>>',
        1001: '<</Subtype/Widget/Parent 1002 0 R/Rect[0 0 9 9]>>',
        1002: `<</FT/Tx/T(city)/V(${value})/Kids[1000 0 R 1001 0 R]>>`,
      },
    })
  const target = await EngineDocument.create()
  for (const value of ['Rome', 'Paris']) {
    const source = await EngineDocument.open(filled(value))
    for (const page of source.pages) target.insertPages(target.pageCount, [page])
  }
  const form = target.objects.catalog.dictionary('AcroForm')
  // Without it, what was filled in isn't seen where the file has no drawing of it.
  expect(form?.boolean('NeedAppearances')).toBe(true)
  const fields = form?.dictionaries('Fields') ?? []
  expect(fields.map((field) => `${field.text('T')}: ${field.text('V')}`)).toEqual(['city: Rome', 'city (2): Paris'])
  expect(fields.flatMap((field) => field.dictionaries('Kids'))).toEqual(
    target.pages.flatMap((page) => page.annotations),
  )
})

it.each([
  ['the whole document', [0, 1, 2, 3], ['i', 'ii', 'A-5', 'A-6'], 'Heading'],
  // The tags repeat what stands on the page that was taken out.
  ['all but one page', [3, 0, 2], ['A-6', 'i', 'A-5'], undefined],
])('takes over what %s says of itself', async (_, indexes, labels, heading) => {
  const file = samplePdf([{ entries: '/StructParents 0' }, {}, {}, {}], {
    catalog: `/Lang(en)/PageLabels<</Nums[0<</S/r>>2<</P(A-)/S/D/St 5>>]>>/Names<</EmbeddedFiles<</Names[(a.txt)1000 0 R]>>>>
/StructTreeRoot 1001 0 R`,
    objects: {
      1000: '<</Type/Filespec/F(a.txt)>>',
      1001: '<</Type/StructTreeRoot/K 1002 0 R>>',
      1002: '<</S/H1/P 1001 0 R/Pg 100000 0 R/ActualText(Heading)/K 0>>',
    },
  })
  const source = await EngineDocument.open(file)
  source.objects.info = source.objects.add({ Title: 'Plan' })
  const target = await EngineDocument.create()
  for (const index of indexes) target.insertPages(target.pageCount, [source.page(index)])
  target.takeProperties(source)

  const saved = await EngineDocument.open(target.save())
  const { catalog, info } = saved.objects
  expect([info?.text('Title'), catalog.text('Lang')]).toEqual(['Plan', 'en'])
  expect(catalog.dictionary('Names')?.dictionary('EmbeddedFiles')?.list('Names')?.[0]).toBe('a.txt')
  const numerals = ['', 'i', 'ii']
  expect(
    readPageLabels(saved)?.map(
      (label) => `${label?.prefix ?? ''}${label?.style === 'r' ? numerals[label.number] : label?.number}`,
    ),
  ).toEqual(labels)
  const tag = catalog.dictionary('StructTreeRoot')?.dictionary('K')
  expect(tag?.text('ActualText')).toBe(heading)
  expect(tag?.dictionary('Pg')).toBe(heading && saved.page(0).dictionary)
  expect(saved.page(0).dictionary.number('StructParents')).toBe(heading && 0)
})

it('takes a form field along that names its page as the field above it', async () => {
  const field = '<</Subtype/Widget/FT/Tx/T(city)/Parent 100000 0 R/Rect[0 0 9 9]>>'
  const source = await EngineDocument.open(
    samplePdf([{ entries: '/Annots[1000 0 R]' }], {
      catalog: '/AcroForm<</Fields[1000 0 R]>>',
      objects: { 1000: field },
    }),
  )
  const target = await EngineDocument.create()
  target.insertPages(0, source.pages)
  const { objects, pageCount } = await EngineDocument.open(target.save())
  expect(pageCount).toBe(1)
  expect(objects.catalog.dictionary('AcroForm')?.dictionaries('Fields')).toHaveLength(1)
})

it('has the fonts of all forms that come together, also where several call theirs alike', async () => {
  const target = await EngineDocument.create()
  const faces = [
    ['Helv', 'Helvetica'],
    ['F1', 'Courier'],
    ['F1', 'Times-Roman'],
    ['F1', 'Courier'],
    // Each brings along only the letters that it shows.
    ['F1', 'ABCDEF+Mono', 'some'],
    ['F1', 'ABCDEF+Mono', 'more'],
    ['F1', 'ABCDEF+Mono', 'some'],
    // Writes Czech letters, which the usual one lacks.
    ['F1', 'Courier', '', 'ccaron'],
    ['F1', 'Courier'],
  ]
  for (const [key, face, letters, further = 'egrave'] of faces) {
    const file = samplePdf([{ entries: '/Annots[1000 0 R]' }, { entries: '/Annots[1001 0 R]' }], {
      catalog: `/AcroForm<</Fields[1002 0 R]/DA(/${key} 9 Tf 0 g)/DR<</Font<</${key} 1003 0 R>>>>>>`,
      objects: {
        1000: '<</Subtype/Widget/Parent 1002 0 R/Rect[0 0 9 9]>>',
        1001: `<</Subtype/Widget/Parent 1002 0 R/DA(0 g /${key} 9 Tf)/DR<</Font<</${key} 1003 0 R>>>>/Rect[0 0 9 9]>>`,
        1002: '<</FT/Tx/T(city)/V(Rome)/Kids[1000 0 R 1001 0 R]>>',
        1003: `<</Type/Font/Subtype/Type1/BaseFont/${face}${letters ? '/FontDescriptor<</FontFile 1004 0 R>>' : ''}
/Encoding<</Differences[232/${further}]>>>>`,
        1004: ['', letters ?? ''],
      },
    })
    const source = await EngineDocument.open(file)
    for (const page of source.pages) target.insertPages(target.pageCount, [page])
  }
  const { objects, pages } = await EngineDocument.open(target.save())
  const form = objects.catalog.dictionary('AcroForm')
  const fonts = form?.dictionary('DR')?.dictionary('Font')
  expect(fonts?.keys()).toHaveLength(6)
  const written = pages.map(({ annotations: [field] }) => {
    const [style = ''] = [field, field?.dictionary('Parent'), form].flatMap((owner) => owner?.text('DA') ?? [])
    const key = /\/(\w+) 9 Tf/.exec(style)?.[1] ?? ''
    const font = (field?.dictionary('DR')?.dictionary('Font') ?? fonts)?.dictionary(key)
    const further = font?.dictionary('Encoding')?.list('Differences')?.map(nameOf).join('')
    return [font?.name('BaseFont'), new TextDecoder().decode(font && fontFileOf(font)?.data()), further]
  })
  expect(written).toEqual(
    faces.flatMap(([, face, letters = '', further = 'egrave']) => Array(2).fill([face, letters, further])),
  )
})

it('takes the bookmarks along as they are, with all pages', async () => {
  const source = await EngineDocument.open(
    samplePdf([{}, {}], {
      catalog: '/Outlines 1000 0 R',
      objects: {
        1000: '<</First 1001 0 R/Last 1001 0 R>>',
        1001: '<</Title(Roof)/Parent 1000 0 R/Dest[100002 0 R/Fit]>>',
      },
    }),
  )
  const target = await EngineDocument.create()
  target.insertPages(0, source.pages)
  target.takeProperties(source)
  const outline = readOutline(await EngineDocument.open(target.save()))
  expect(outline).toMatchObject([{ title: 'Roof', target: { pageIndex: 1 } }])
})

it('takes no field along that only a button names, nor the tags that a link leads to', async () => {
  const file = samplePdf([{ entries: '/Annots[1000 0 R 1001 0 R 1005 0 R]' }, { entries: '/Annots[1002 0 R]' }], {
    catalog: '/AcroForm<</Fields[1000 0 R 1003 0 R]>>',
    objects: {
      1000: '<</Subtype/Widget/FT/Btn/T(clear)/Rect[0 0 9 9]/A<</S/ResetForm/Fields[1002 0 R(other)]>>>>',
      1001: link('/A<</S/GoTo/D[100002 0 R/Fit]/SD[1004 0 R/Fit]>>'),
      1002: '<</Subtype/Widget/T(city)/V(Rome)/Parent 1003 0 R/Rect[0 0 9 9]>>',
      1003: '<</FT/Tx/T(home)/Kids[1002 0 R]>>',
      1004: '<</S/Figure/Alt(Rome)/Pg 100002 0 R/K 0>>',
      1005: '<</Subtype/Widget/FT/Btn/T(hide)/Rect[0 0 9 9]/A<</S/Hide/T 1002 0 R>>>>',
    },
  })
  const source = await EngineDocument.open(file)
  const target = await EngineDocument.create()
  target.insertPages(0, [source.page(0)])
  expect(new TextDecoder('latin1').decode(target.save('append'))).not.toContain('Rome')
  const fieldsOf = (button: number, key: string) => target.page(0).annotations[button]?.dictionary('A')?.list(key)
  expect(fieldsOf(0, 'Fields')).toEqual(['other'])
  // Once it is there, the button works.
  target.insertPages(1, [source.page(1)])
  const [city] = target.page(1).annotations
  expect([fieldsOf(0, 'Fields'), fieldsOf(2, 'T')]).toEqual([['other', city], [city]])
})

it('keeps the place of a bookmark that has it in common with a link on an earlier page', async () => {
  const file = samplePdf([{ entries: '/Annots[1000 0 R]' }, {}], {
    catalog: '/Outlines 1001 0 R',
    objects: {
      1000: link('/A 1003 0 R'),
      1001: '<</First 1002 0 R/Last 1002 0 R>>',
      1002: '<</Title(Roof)/Parent 1001 0 R/A 1003 0 R>>',
      1003: '<</S/GoTo/D[100002 0 R/Fit]>>',
    },
  })
  const source = await EngineDocument.open(file)
  const target = await EngineDocument.create()
  for (const page of source.pages) target.insertPages(target.pageCount, [page])
  target.takeProperties(source)
  expect(readOutline(target)).toMatchObject([{ title: 'Roof', target: { pageIndex: 1 } }])
})
