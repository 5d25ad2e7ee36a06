import { inflateSync } from 'node:zlib'
import { beforeAll, expect, it } from 'vitest'
import { readOutline } from './destinations'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { readPageLabels } from './page-labels'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

/** All that can be found in a file, packed or not. */
function everythingIn(document: EngineDocument): string {
  const file = Buffer.from(document.save()).toString('latin1')
  const packed = [...file.matchAll(/FlateDecode[^>]*>>\s*stream\r?\n([\s\S]*?)\r?\nendstream/g)]
  const unpack = ([, data = '']: RegExpMatchArray) => inflateSync(Buffer.from(data, 'latin1')).toString('latin1')
  return file + packed.map(unpack).join('\n')
}

const PAGES = [100_000, 100_002, 100_004].map((number) => `${number} 0 R`)

/** What says "Secret" belongs to the second of three pages alone. */
const talkative = () =>
  samplePdf(
    [
      {
        entries: '/StructParents 0/Annots[1010 0 R 1013 0 R]/PieceInfo<</X<</Private(SecretSource)>>>>/DPart 1070 0 R',
      },
      { entries: '/StructParents 1/Annots[1011 0 R 1012 0 R 1013 0 R 1015 0 R]' },
      { entries: '/StructParents 2' },
    ],
    {
      catalog: `/AcroForm<</Fields[1014 0 R 1012 0 R]/CO[1012 0 R]/XFA[(datasets)1016 0 R]>>/StructTreeRoot 1020 0 R/MarkInfo<</Marked true>>
/Outlines 1040 0 R/Names<</Dests<</Names[(First)[${PAGES[0]}/Fit](SecretPlace)[${PAGES[1]}/Fit]]>>
/IDTree<</Names[(SecretId)1023 0 R]>>/IDS<</Names[(1)<</S/SIS/O[1016 0 R]/T(SecretAddress)>>]>>>>
/PageLabels<</Nums[0<</P(A)>>1<</P(SecretLabel)>>2<</P(C)>>]>>/OpenAction[${PAGES[1]}/Fit]
/Threads[1050 0 R 1051 0 R]/Metadata 1060 0 R/DPartRoot<</DPartRootNode 1071 0 R>>`,
      objects: {
        // One field on two pages, one on the second alone, and a note that both pages show.
        1010: '<</Subtype/Widget/Parent 1014 0 R/Rect[0 0 9 9]>>',
        1011: '<</Subtype/Widget/Parent 1014 0 R/Rect[0 0 9 9]/StructParent 3/TU(SecretWidget)>>',
        1012: '<</Subtype/Widget/FT/Tx/T(SecretField)/V(SecretValue)/Rect[0 0 9 9]/StructParent 4>>',
        1013: '<</Subtype/Text/Contents(Everywhere)/Rect[0 0 9 9]>>',
        1014: '<</FT/Tx/T(name)/V(Ada)/Kids[1010 0 R 1011 0 R]>>',
        1015: '<</Subtype/Text/Contents(SecretNote)/Rect[0 0 9 9]/StructParent 5>>',
        1016: ['', 'SecretData'],
        1020: '<</Type/StructTreeRoot/K 1021 0 R/ParentTree 1030 0 R/IDTree<</Names[(SecretId)1023 0 R]>>>>',
        1021: '<</S/Document/P 1020 0 R/K[1022 0 R 1023 0 R 1024 0 R 1025 0 R]/T(Book)>>',
        1022: `<</S/H1/P 1021 0 R/Pg ${PAGES[0]}/K 0/Alt(Kept)>>`,
        1023: `<</S/Sect/P 1021 0 R/T(SecretTitle)/ID(SecretId)/K[1026 0 R 1027 0 R]>>`,
        // Goes on over the end of the page.
        1024: `<</S/P/P 1021 0 R/Pg ${PAGES[1]}/K[1<</Type/MCR/Pg ${PAGES[2]}/MCID 0>>]/ActualText(SecretEnd)>>`,
        1025: `<</S/Form/P 1021 0 R/K<</Type/OBJR/Pg ${PAGES[1]}/Obj 1012 0 R>>/Alt(SecretForm)>>`,
        1026: `<</S/Figure/P 1023 0 R/Pg ${PAGES[1]}/K 0/Alt(SecretPicture)>>`,
        1027: '<</S/Span/P 1023 0 R/E(SecretEmpty)>>',
        1030: '<</Kids[1031 0 R 1032 0 R]>>',
        1031: '<</Limits[0 1]/Nums[0[1022 0 R]1[1026 0 R 1024 0 R]]>>',
        1032: '<</Limits[2 4]/Nums[2[1024 0 R]4 1025 0 R]>>',
        1040: '<</First 1041 0 R/Last 1041 0 R>>',
        1041: '<</Title(SecretChapter)/Parent 1040 0 R/Dest(SecretPlace)/First 1042 0 R/Last 1042 0 R>>',
        1042: `<</Title(End)/Parent 1041 0 R/Dest[${PAGES[2]}/Fit]>>`,
        1050: '<</I<</Title(SecretThread)>>/F 1052 0 R>>',
        1051: '<</I<</Title(Story)>>/F 1053 0 R>>',
        1052: `<</T 1050 0 R/P ${PAGES[1]}/N 1052 0 R/V 1052 0 R>>`,
        1053: `<</T 1051 0 R/P ${PAGES[1]}/N 1054 0 R/V 1054 0 R>>`,
        1054: `<</T 1051 0 R/P ${PAGES[2]}/N 1053 0 R/V 1053 0 R>>`,
        1060: ['/Type/Metadata', '<x><xmp:Thumbnails>SecretImage</xmp:Thumbnails>é</x>'],
        1070: '<</Type/DPart/Parent 1071 0 R>>',
        1071: '<</Type/DPart/DParts[[1070 0 R<</Type/DPart/DPM<</To(SecretRecipient)>>>>]]>>',
      },
    },
  )

it('leaves nothing in the file of what was said of a deleted page, and all of the others', async () => {
  const document = await EngineDocument.open(talkative())
  expect(everythingIn(document)).toContain('SecretValue')
  document.removePage(1)
  expect(everythingIn(document).match(/Secret\w+/g)).toBeNull()

  const saved = await EngineDocument.open(document.save())
  const { catalog } = saved.objects
  const form = catalog.dictionary('AcroForm')
  expect(form?.dictionaries('Fields').map((field) => field.text('V'))).toEqual(['Ada'])
  expect(form?.dictionaries('Fields')[0]?.dictionaries('Kids')).toEqual([saved.page(0).annotations[0]])
  expect(saved.page(0).annotations[1]?.text('Contents')).toBe('Everywhere')
  expect(readOutline(saved)).toMatchObject([{ title: 'End', target: { pageIndex: 1 } }])
  expect(readPageLabels(saved)?.map((label) => label?.prefix)).toEqual(['A', 'C'])
  expect(catalog.dictionaries('Threads').map((thread) => thread.dictionary('F')?.dictionary('P'))).toEqual([
    saved.page(1).dictionary,
  ])

  const root = catalog.dictionary('StructTreeRoot')
  const tags = root?.dictionary('K')?.dictionaries('K') ?? []
  expect(tags.map((tag) => [tag.name('S'), tag.text('Alt')])).toEqual([
    ['H1', 'Kept'],
    ['P', undefined],
  ])
  const kids = root?.dictionary('ParentTree')?.dictionaries('Kids') ?? []
  expect(kids.map((kid) => [kid.numbers('Limits'), kid.list('Nums')])).toEqual([
    [
      [0, 0],
      [0, [tags[0]]],
    ],
    [
      [2, 2],
      [2, [tags[1]]],
    ],
  ])
})

it('takes nothing along that was said of other pages', async () => {
  const source = await EngineDocument.open(talkative())
  const target = await EngineDocument.create()
  for (const index of [0, 2]) target.insertPages(target.pageCount, [source.page(index)])
  target.takeProperties(source)
  expect(everythingIn(target).match(/Secret\w+/g)).toBeNull()
  expect(everythingIn(target)).toContain('Ada')
})

it.each([
  ['a copy', 1],
  ['a copy that another program made', 2],
])('leaves alone what was said of a page when %s of it is deleted', async (_, count) => {
  const file = samplePdf(Array(count).fill({ entries: '/StructParents 0/Annots[1000 0 R]' }), {
    catalog: '/StructTreeRoot 1001 0 R',
    objects: {
      1000: '<</Subtype/Link/Rect[0 0 9 9]/StructParent 1>>',
      1001: '<</K 1002 0 R/ParentTree<</Nums[0[1002 0 R]1 1002 0 R]>>>>',
      1002: '<</S/Link/P 1001 0 R/Pg 100000 0 R/Alt(Home)/K[0<</Type/OBJR/Obj 1000 0 R>>]>>',
    },
  })
  const document = await EngineDocument.open(file)
  if (count === 1) document.insertPages(1, [document.page(0)])
  document.removePage(1)
  const { catalog } = (await EngineDocument.open(document.save())).objects
  const link = catalog.dictionary('StructTreeRoot')?.dictionary('K')
  expect(link?.text('Alt')).toBe('Home')
  expect(catalog.dictionary('StructTreeRoot')?.dictionary('ParentTree')?.list('Nums')).toEqual([0, [link], 1, link])
})

it('keeps all other pages, whatever a damaged file names among the annotations of one', async () => {
  // The catalog, the list of all pages, another page and a wrong window of a comment.
  const entries = '/Annots[1 0 R 2 0 R 100002 0 R 1000 0 R]'
  const objects = { 1000: '<</Subtype/Text/Rect[0 0 9 9]/Popup 100004 0 R>>' }
  const document = await EngineDocument.open(samplePdf([{ entries }, { content: 'A' }, { content: 'B' }], { objects }))
  document.removePage(0)
  const { pages } = await EngineDocument.open(document.save())
  expect(pages.map(({ content }) => new TextDecoder().decode(content).trim())).toEqual(['A', 'B'])
})
