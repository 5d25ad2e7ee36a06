/*
 * Checks which pictures remain in a saved file once pages are copied out of it or deleted, when
 * its pages share one list of resources. Sample files are built as text, with a distinct mark as
 * the data of each picture. The tests then insert or remove pages, save, and search the bytes for
 * those marks. Both directions count: a picture of a page that is gone must vanish, and one that a
 * remaining page reaches, however indirectly, must stay.
 */
import { zlibSync } from 'fflate'
import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from './document'
import { loadNodeEngine } from './node-engine'
import { samplePdf } from './sample-pdf'

beforeAll(loadNodeEngine)

const ALL = '/Resources 1000 0 R'
const hex = '/Filter/ASCIIHexDecode'
/**
 * One gray pixel of 8 bits is one byte, so two hex digits are the whole picture; ">" ends the hex
 * data.
 */
const picture = (mark: string): [string, string] => [
  `/Subtype/Image/Width 1/Height 1/ColorSpace/DeviceGray/BitsPerComponent 8${hex}`,
  `${mark}>`,
]
const form = (entries: string, content: string): [string, string] => [`/Subtype/Form/BBox[0 0 9 9]${entries}`, content]

/** All pages and forms name one list, as office programs write it. Each picture is found by its first digits. */
const sharing = () =>
  samplePdf(
    [
      { content: '/Own Do /Bare Do' },
      { content: '/Two#41 Do', entries: '/Annots[1010 0 R]' },
      { content: '/Glass Do /Soft gs', entries: ALL },
    ],
    {
      inherited: `/MediaBox[0 0 9 9]${ALL}`,
      catalog: '/AcroForm<</Fields[1010 0 R]/DR 1000 0 R>>',
      objects: {
        1000: `<</XObject<</Own 1001 0 R/Guest 1002 0 R/TwoA 1003 0 R/Look 1004 0 R/Deep 1005 0 R/Mask 1006 0 R
/Bare 1007 0 R/Lazy 1012 0 R/Glass 1008 0 R>>/ExtGState<</Soft<</SMask<</S/Alpha/G 1009 0 R>>>>>>>>`,
        1001: picture('a1'),
        1002: picture('b1'),
        1003: picture('a2'),
        1004: picture('b2'),
        1005: picture('a3'),
        1006: picture('b3'),
        // Draws with the resources of the page that shows it.
        1007: form('', '/Lazy Do'),
        1008: form(ALL, '/Deep Do'),
        1009: form(ALL, '/Mask Do'),
        // Viewers also find there what its own list lacks.
        1012: form('/Resources<</XObject<</Own 1001 0 R>>>>', '/Guest Do'),
        1010: '<</Subtype/Widget/FT/Tx/T(a)/Rect[0 0 9 9]/DR 1000 0 R/AP<</N 1011 0 R>>>>',
        1011: form(ALL, '/Look Do'),
      },
    },
  )

/**
 * Finds a mark only while the stream is saved with its hex text as it was. The result follows the
 * order of this list, not that of the file, so expected lists must be written in the same order.
 */
const picturesIn = (document: EngineDocument) =>
  ['a1', 'b1', 'a2', 'b2', 'a3', 'b3'].filter((mark) =>
    new TextDecoder('latin1').decode(document.save()).includes(`stream\n${mark}>`),
  )

// Page 0 reaches b1 through two forms: Bare has no list and Lazy's own lacks Guest, so both names
// are looked up in the page's list. Page 1 spells TwoA as "Two#41" and gets b2 from the look of
// its field. Page 2 gets a3 through a form and b3 through a soft mask.
it.each([
  [[0], ['a1', 'b1']],
  [[1], ['a2', 'b2']],
  [[2], ['a3', 'b3']],
  [
    [2, 0, 2],
    ['a1', 'b1', 'a3', 'b3'],
  ],
  [
    [0, 1, 2],
    ['a1', 'b1', 'a2', 'b2', 'a3', 'b3'],
  ],
])('hands on the pictures of pages %j alone, wherever the file lists them', async (indexes, pictures) => {
  const source = await EngineDocument.open(sharing())
  const target = await EngineDocument.create()
  for (const index of indexes) target.insertPages(target.pageCount, [source.page(index)])
  expect(picturesIn(target)).toEqual(pictures)
  // What came meanwhile changes nothing about that.
  target.insertPages(0, [source.page(0)])
  // The set drops marks that were there already: for page 1 alone the result is a1, b1, a2, b2,
  // for page 0 alone still a1, b1.
  expect(picturesIn(target)).toEqual([...new Set(['a1', 'b1', ...pictures])])
})

it('hands on no more of a file that was closed before pages of the next one came', async () => {
  const target = await EngineDocument.create()
  for (const file of [sharing(), samplePdf([{}])]) {
    const source = await EngineDocument.open(file)
    target.insertPages(target.pageCount, [source.page(0)])
    source.close()
  }
  expect(picturesIn(target)).toEqual(['a1', 'b1'])
})

it('leaves nothing of a deleted page in the file, and all of the others', async () => {
  const document = await EngineDocument.open(sharing())
  document.removePage(0)
  expect(picturesIn(document)).toEqual(['a2', 'b2', 'a3', 'b3'])
  // The former third page has index 1 by now, so its a3 and b3 go and those of the second page
  // stay.
  document.removePage(1)
  expect(picturesIn(document)).toEqual(['a2', 'b2'])
})

it('leaves nothing of a deleted page in a file whose pages were numbered before', async () => {
  const before = await EngineDocument.open(sharing())
  // Adding a resource gives each page its own copy of the list, so the pages have only the entries
  // in common, no longer the list itself.
  for (const page of before.pages) page.addResource('XObject', before.objects.addStream({}, new Uint8Array()))
  const document = await EngineDocument.open(before.save())
  document.removePage(0)
  expect(picturesIn(document)).toEqual(['a2', 'b2', 'a3', 'b3'])
})

it('leaves nothing of a deleted page in a long file whose pages all show one large logo', async () => {
  const entries = '/Resources<</XObject<</Logo 1000 0 R/Own 1001 0 R>>>>'
  const others = Array.from({ length: 60 }, () => ({ content: '/Logo Do', entries }))
  // The logo takes 130,000 bytes. Counted for each of the 60 pages left it would come to 7.8
  // million, above the limit of 5 million for reading on suspicion, and lists would be kept whole,
  // with a1 in them. Counted once, it stays far below.
  const file = samplePdf([{ content: '/Logo Do /Own Do', entries }, ...others], {
    objects: { 1000: form('', '0 0 9 9 re f '.repeat(10_000)), 1001: picture('a1') },
  })
  const document = await EngineDocument.open(file)
  document.removePage(0)
  expect(picturesIn(document)).toEqual([])
})

it('leaves behind what earlier versions left of a deleted page', async () => {
  const before = await EngineDocument.open(sharing())
  // Removing the page from the tree alone leaves its pictures in the file, as the check for a1
  // below confirms.
  before.pageTree.remove(0)
  const file = before.save()
  expect(new TextDecoder('latin1').decode(file)).toContain('stream\na1>')
  const source = await EngineDocument.open(file)
  const copy = await EngineDocument.create()
  copy.insertPages(0, source.pages)
  // The source is checked as well: handing on its pages must rid it of a1, too.
  for (const document of [copy, source]) expect(picturesIn(document)).toEqual(['a2', 'b2', 'a3', 'b3'])
})

/**
 * Latin-1 turns each byte into one character, so packed data can pass through the text of the
 * sample.
 */
const packed = (content: string) => Buffer.from(zlibSync(new TextEncoder().encode(content))).toString('latin1')

// The unreadable content has 45 bytes, more than the 16 that may pass for an empty stream, so all
// pictures are kept. The last case lacks the four bytes of the zlib checksum, yet the name at its
// start must be found.
it.each([
  ['all of an unreadable page', '/Filter/Unknown', '/P Do'.repeat(9), ['a1']],
  ['nothing of an empty one', '/Filter/FlateDecode', packed(''), []],
  // Some programs leave out the last bytes.
  ['what a long one shows first', '/Filter/FlateDecode', packed(`/P Do${' '.repeat(200_000)}`).slice(0, -4), ['a1']],
])('keeps %s', async (_, filter, data, pictures) => {
  const file = samplePdf([{ entries: '/Contents 1001 0 R' }, {}], {
    inherited: '/MediaBox[0 0 9 9]/Resources<</XObject<</P 1000 0 R>>>>',
    objects: { 1000: picture('a1'), 1001: [filter, data] },
  })
  const document = await EngineDocument.open(file)
  document.removePage(1)
  expect(picturesIn(document)).toEqual(pictures)
})

it('keeps what drawings and annotations take from the list of their page, though they have one of their own', async () => {
  const file = samplePdf([{ content: '/Outer Do', entries: '/Annots[1005 0 R]' }, { content: '/Other Do' }], {
    inherited: `/MediaBox[0 0 9 9]${ALL}`,
    objects: {
      1000: '<</XObject<</Outer 1001 0 R/Deep 1003 0 R/Seal 1004 0 R/Other 1007 0 R>>>>',
      1001: form('/Resources<</XObject<</Inner 1002 0 R>>>>', '/Inner Do'),
      1002: form('', '/Deep Do'),
      1003: picture('a1'),
      1004: picture('b1'),
      1005: '<</Subtype/Stamp/Rect[0 0 9 9]/AP<</N 1006 0 R>>>>',
      1006: form('/Resources<</ExtGState<<>>>>', '/Seal Do'),
      1007: picture('a2'),
    },
  })
  // Outer lists only Inner, and Inner has no list, so Deep comes from the page's. The stamp's list
  // has no Seal, which also comes from there. Only a2 belongs to the deleted page alone.
  const document = await EngineDocument.open(file)
  document.removePage(1)
  expect(picturesIn(document)).toEqual(['a1', 'b1'])
})
