import { spawnSync } from 'node:child_process'
import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { unzipSync } from 'fflate'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { newId } from '@/core/values/ids'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { readPlainText } from '@/engine/page-characters'
import { eachPlacedPicture } from '@/engine/placed-pictures'
import { samplePdf } from '@/engine/sample-pdf'
import { readTextLines } from '@/pdf-worker/text-lines'
import { OutOfMemory, TookTooLong } from '../files/worker-pool'
import { startTestServer } from '../testing/test-server'
import { createConverter } from './converter'
import { rectangle, SampleDrawing, text } from './drawings/sample-drawing'
import { toOfficeDocument } from './office-document'
import { createPdfReader, type PdfReader } from './pdf-reader'
import { foundPrograms, withFolder } from './programs'
import { runShutIn } from './shut-in'

const has = await foundPrograms
const missing = Object.entries(has).flatMap(([name, isThere]) => (isThere ? [] : [name]))
if (missing.length > 0) console.warn(`Not installed, so not tested: ${missing.join(', ')}`)

let server: Awaited<ReturnType<typeof startTestServer>>
let ann: Awaited<ReturnType<typeof server.register>>
beforeAll(async () => {
  await loadNodeEngine()
  server = await startTestServer()
})
// A quick machine converts more in a minute than one person may.
beforeEach(async ({ task }) => {
  ann = await server.register(`ann-${task.id}`)
})
afterAll(() => server.stop())

const plotter = { plot: () => Promise.reject(new Error('No drawing was sent.')) }

const write = (...lines: string[]) =>
  `BT /F1 12 Tf 72 700 Td 14 TL ${lines.map((line) => `(${line}) Tj T*`).join(' ')} ET`
const walls = Array.from({ length: 12 }, (_, at) => `${at * 100 + 60} 60 m ${at * 90 + 200} 900 l S`).join('\n')

/** Two pages of text and a plan that lies on its side */
const CONTRACT = samplePdf(
  [
    {
      content: write(
        'The seller gives the buyer the house that stands',
        'at the end of the street, with its gar-',
        'den.',
      ),
    },
    // Its foot is written first.
    { content: `BT /F1 9 Tf 72 30 Td (Page 2) Tj ET ${write('Signed in May')}` },
    { content: `${walls} ${write('Kitchen')}`, entries: '/MediaBox[0 0 1500 1125]' },
  ],
  {
    inherited: '/MediaBox[0 0 612 792]',
    catalog: '/Outlines 1000 0 R',
    objects: {
      1000: '<</Type/Outlines/First 1001 0 R/Last 1001 0 R/Count 1>>',
      1001: '<</Title(Plan)/Parent 1000 0 R/Dest[100004 0 R/Fit]>>',
    },
  },
)

async function convert(from: string, to: string, content: BlobPart) {
  const form = new FormData()
  form.set('data', JSON.stringify({ from, to, tool: '' }))
  form.set('file', new Blob([content]), `a.${from}`)
  const headers = { Authorization: `Bearer ${ann.token}` }
  const response = await fetch(`${server.url}/api/v1/documents/convert`, { method: 'POST', body: form, headers })
  const bytes = new Uint8Array(await response.arrayBuffer())
  if (response.status !== 200) throw new Error(`${response.status} ${new TextDecoder().decode(bytes)}`)
  return bytes
}

async function readPages(bytes: Uint8Array) {
  const document = await EngineDocument.open(bytes)
  return document.pages.map((page) => {
    const { width, height } = page.view()
    return { size: [width, height].map(Math.round), text: readPlainText(page).replace(/\s+/g, ' ').trim() }
  })
}

const SIZES = [
  [612, 792],
  [612, 792],
  [1500, 1125],
]

it('reads text in its order, page by page, and shows drawings where they can be shown', async () => {
  const plain = new TextDecoder().decode(await convert('pdf', 'txt', CONTRACT))
  expect(plain.split('\f').map((page) => page.trim())).toEqual([
    'The seller gives the buyer the house that stands at the end of the street, with its garden.',
    'Signed in May\n\nPage 2',
    'Kitchen',
  ])
  const page = new TextDecoder().decode(await convert('pdf', 'html', CONTRACT))
  expect(page.match(/<section|<img/g)).toEqual(['<section', '<section', '<section', '<img'])
})

it.each([
  ['OpenSymbol', 'F0B7 0020 F061 F0FC', '• α✓'],
  ['OpenSymbol', 'F0A7 0020 F0AE', '▪ →'],
  ['OpenSymbol', 'F095 0020 F095', '• •'],
  ['OpenSymbol', 'F0B3 0020 F06C', '≥ λ'],
  ['OpenSymbol', 'F06C 0020 003D', 'λ ='],
  ['OpenSymbol', 'F06C 0020 F08C', '● ➊'],
  ['Wingdings-Regular', 'F0D8 0020 00FE', '➢ ☑'],
])('signs of %s that no other font has are written as all know them: %s', async (font, signs, text) => {
  const codes = signs.split(' ').map((sign, index) => `<${index + 41}><${sign}>`)
  const names = `1 begincodespacerange<00><ff>endcodespacerange ${codes.length} beginbfchar ${codes.join(' ')} endbfchar`
  const objects = {
    1000: `<</Type/Font/Subtype/TrueType/BaseFont/${font}/Encoding/WinAnsiEncoding/ToUnicode 1001 0 R>>`,
    1001: ['', `/CIDInit/ProcSet findresource begin begincmap ${names} endcmap end`],
  } as const
  const inherited = '/MediaBox[0 0 612 792]/Resources<</Font<</S 1000 0 R>>>>'
  const content = `BT /S 12 Tf 72 700 Td <${codes.map((_, index) => index + 41).join('')}> Tj ET`
  const written = await convert('pdf', 'txt', samplePdf([{ content }], { inherited, objects }))
  expect(new TextDecoder().decode(written).trim()).toBe(text)
})

it.each([
  ['a scan keeps', 'q 200 0 0 300 0 0 cm /I Do Q', 'jpeg'],
  ['a photo between lines of text keeps', 'BT /F1 9 Tf 20 250 Td (Above) Tj ET q 90 0 0 90 50 50 cm /I Do Q', 'jpeg'],
  [
    'a photo with words on it loses',
    // What stands there for its bytes can't be drawn.
    'q 90 0 0 90 50 50 cm /I Do BI /W 1 /H 1 /BPC 8 /CS /G ID 0 EI Q BT /F1 9 Tf 60 90 Td (Kitchen) Tj ET',
    'png',
  ],
  [
    'a long strip on a plan keeps',
    'q 13900 0 0 16.2 50 50.4 cm /I Do Q 0 0 9 9 re f',
    'jpeg',
    '/MediaBox[0 0 14000 300]',
  ],
])('%s the form in which it is stored, and fills its place', async (_name, content, type, size = '') => {
  const jpeg = '\xff\xd8\xff and so on'
  const picture =
    '/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/DCTDecode'
  const page = { content, entries: `/Resources<</Font<</F1 3 0 R>>/XObject<</I 1000 0 R>>>>${size}` }
  const file = samplePdf([page], { inherited: '/MediaBox[0 0 200 300]', objects: { 1000: [picture, jpeg] } })
  const written = new TextDecoder().decode(await convert('pdf', 'html', file))
  const [, kind, bytes] = /data:image\/(\w+);base64,([^"]*)/.exec(written) ?? []
  expect(kind).toBe(type)
  if (type === 'jpeg') expect(bytes).toBe(Buffer.from(jpeg, 'latin1').toString('base64'))
  const [, width, height] = /(\S+) 0 0 (\S+) \S+ \S+ cm/.exec(content) ?? []
  expect(written).toContain(`aspect-ratio:${width}/${height}"`)
})

it('stops what nobody waits for any more, and goes on with the next', async () => {
  const stopped = (end: AbortSignal) =>
    new Promise<string>((_, reject) => end.addEventListener('abort', () => reject(new TookTooLong())))
  const write = vi
    .fn<PdfReader['write']>(async () => 'A text')
    .mockImplementationOnce((_path, _to, end) => stopped(end))
  const reader = { checkOpening: async () => 1, write } as Partial<PdfReader> as PdfReader
  const { convert } = await createConverter(reader, plotter)
  const [given, kept] = [new AbortController(), new AbortController().signal]
  const first = convert(import.meta.filename, 'pdf', 'txt', 'ann', given.signal)
  const others = [given.signal, kept].map((signal) => convert(import.meta.filename, 'pdf', 'txt', 'ann', signal))
  await vi.waitFor(() => expect(write).toHaveBeenCalledOnce())
  given.abort()
  const results = await Promise.allSettled([first, ...others])
  expect(results.map(({ status }) => status)).toEqual(['rejected', 'rejected', 'fulfilled'])
  expect(write).toHaveBeenCalledTimes(2)
})

it.each([
  ['heading', '(What we see) Tj', true],
  ['list', '(What we see) Tj 0 -20 Td (Cost) Tj', false],
])('a %s that ends in the middle of the text is centred: %s', async (_name, lines, isCentred) => {
  const content = `BT /F1 12 Tf 72 700 Td (Our goals for the quarter) Tj 31 -40 Td ${lines} ET`
  const page = await convert('pdf', 'html', samplePdf([{ content }], { inherited: '/MediaBox[0 0 612 792]' }))
  expect(new TextDecoder().decode(page).includes('text-align:center">What we see')).toBe(isCentred)
})

it.runIf(has.office).each(['docx', 'rtf'])('a PDF as %s has its pages, in their sizes', async (kind) => {
  const bytes = await convert('pdf', kind, CONTRACT)
  if (kind === 'docx') expect(Object.keys(unzipSync(bytes))).toContain('word/document.xml')
  const pages = await readPages(await convert(kind, 'pdf', bytes))
  expect(pages.map(({ size }) => size)).toEqual(SIZES)
  expect(pages[0]?.text).toContain('with its garden.')
  expect(pages[1]?.text).toBe('Signed in May Page 2')
})

it.runIf(has.office)('a Word file has pictures side by side, and letters as large as they were', async () => {
  const pictures = [72, 400].map((x) => `q 120 0 0 80 ${x} 690 cm /I Do Q`).join(' ')
  // Closer than any letters of 12 points fit, also much smaller ones
  const lines = Array.from({ length: 80 }, (_, line) => `1 0 0 1 72 ${670 - line * 8} Tm (Name ${line}) Tj`).join(' ')
  const inherited = '/MediaBox[0 0 612 792]/Resources<</Font<</F1 3 0 R>>/XObject<</I 1000 0 R>>>>'
  const objects = {
    1000: ['/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray', '\x80'],
  } as const
  const file = samplePdf([{ content: `${pictures} BT /F1 12 Tf ${lines} ET` }], { inherited, objects })
  const made = await convert('pdf', 'docx', file)
  expect(new TextDecoder().decode(unzipSync(made)['word/document.xml'])).toContain('<w:sz w:val="24"/>')
  const [page] = (await EngineDocument.open(await convert('docx', 'pdf', made))).pages
  const places: number[][] = []
  if (page) eachPlacedPicture([page], (_picture, [width, , , , x, y]) => places.push([width, x, y]))
  const height = places[0]?.[2]
  expect(places).toEqual([72, 400].map((x) => [expect.closeTo(120, 0), expect.closeTo(x, -1), height]))
})

it.runIf(has.office)('a Word file with a page too many is better than none, where smaller letters fail', async () => {
  const writeOffice = async (_path: string, scale: number) => {
    if (scale < 1) throw new TookTooLong()
    return toOfficeDocument([{ width: 600, height: 800, left: 72, right: 72, blocks: [] }], scale)
  }
  const summarize = async (path: string) =>
    Array.from({ length: path.includes('source') ? 1 : 2 }, () => ({ width: 600, height: 800, isBlank: false }))
  const reader = { checkOpening: async () => 1, writeOffice, summarize } as Partial<PdfReader> as PdfReader
  const { convert } = await createConverter(reader, plotter)
  await withFolder(async (folder) => {
    const path = join(folder, 'a.pdf')
    await writeFile(path, CONTRACT)
    const { bytes } = await convert(path, 'pdf', 'docx', 'ann', new AbortController().signal)
    expect(unzipSync(bytes)).toHaveProperty(['word/document.xml'])
  })
})

/** Helvetica's digits and signs have these widths: the numbers end at one place. */
const endAt = (right: number, y: number, text: string) =>
  `1 0 0 1 ${right - 12 * [...text].reduce((sum, sign) => sum + (/\d/.test(sign) ? 0.556 : 0.278), 0)} ${y} Tm (${text}) Tj`

it.runIf(has.office)('numbers of a table stay under their headings, also where a cell is empty', async () => {
  const rows = [
    `${endAt(250, 700, '2023')} ${endAt(350, 700, '2024')}`,
    `1 0 0 1 72 680 Tm (May) Tj ${endAt(250, 680, '1.50')} ${endAt(350, 680, '12,000.00')}`,
    `1 0 0 1 72 660 Tm (June) Tj ${endAt(350, 660, '7.25')}`,
  ]
  const table = samplePdf([{ content: `BT /F1 12 Tf ${rows.join('\n')} ET` }], { inherited: '/MediaBox[0 0 612 792]' })
  const made = await EngineDocument.open(await convert('docx', 'pdf', await convert('pdf', 'docx', table)))
  const ends = made.pages
    .flatMap((page) => readTextLines(page))
    .map(({ letters }) => [letters.map(({ text }) => text).join(''), letters.at(-1)?.end])
  const [years, sums] = [250, 350].map((place) => expect.closeTo(place, -1))
  expect(ends).toEqual([
    ['2023', years],
    ['2024', sums],
    ['May', expect.anything()],
    ['1.50', years],
    ['12,000.00', sums],
    ['June', expect.anything()],
    ['7.25', sums],
  ])
})

it.each([
  [
    'goes on in its cell',
    '72 700 Td (nseq) Tj 60 0 Td (How many sequences were found for this pro-) Tj 0 -14 Td (file, or any other) Tj',
    'nseq\tHow many sequences were found for this profile, or any other',
  ],
  [
    'is parted by a hyphen of another kind',
    '72 700 Td (How many sequences were found for this pro) Tj /Span<</ActualText<feff2011>>>BDC (-) Tj EMC 0 -14 Td (file) Tj',
    'How many sequences were found for this profile',
  ],
  [
    'has wide gaps between its sentences',
    '72 700 Td [(We have seen it all. )-700(The rest comes)] TJ 0 -14 Td [(when we have it all. )-700(Then we go)] TJ',
    'We have seen it all. The rest comes when we have it all. Then we go',
  ],
  [
    'is justified in a narrow column',
    '72 700 Td [(as )-500(given. )-1700(This )-500(is )-500(done)] TJ 0 -14 Td [(by those )-500(who )-500(are )-500(here)] TJ',
    'as given. This is done by those who are here',
  ],
])('a text that %s stays whole', async (_name, lines, text) => {
  const file = samplePdf([{ content: `BT /F1 12 Tf ${lines} ET` }], { inherited: '/MediaBox[0 0 400 792]' })
  expect(new TextDecoder().decode(await convert('pdf', 'txt', file)).trim()).toBe(text)
})

/** Each letter of this font is 7.2 points wide. Small ones are Hebrew in the other, and the last ones Japanese. */
const EVEN_FONTS = {
  inherited: '/MediaBox[0 0 576 792]/Resources<</Font<</F1 1000 0 R/F2 1001 0 R>>>>',
  objects: {
    1000: '<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>',
    1001: '<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding/ToUnicode 1002 0 R>>',
    1002: [
      '',
      '/CIDInit/ProcSet findresource begin begincmap 1 begincodespacerange<00><ff>endcodespacerange 4 beginbfrange <20><40><0020> <61><70><05d0> <71><79><3042> <7a><7a><ff0e> endbfrange endcmap end',
    ],
  },
} as const

/** From 72 to 504 */
const entry = (title: string, page: string) => `${title.padEnd(60 - page.length, '.')}${page}`
const flushRight = (lines: readonly string[]) =>
  lines.map((line, at) => `1 0 0 1 ${504 - 7.2 * line.length} ${700 - at * 14} Tm (${line}) Tj`).join(' ')

it.each([
  [
    'a table of contents',
    `72 700 Td 14 TL ${[entry('Preface', 'xi'), entry('A long way', '1'), entry('Annex', 'A-3'), entry('Coffee', '3.50 \\200'), entry('Width', 'cm')].map((line) => `(${line}) Tj T*`).join(' ')}`,
    ['Preface\txi', 'A long way\t1', 'Annex\tA-3', 'Coffee\t3.50 €', entry('Width', 'cm')],
  ],
  [
    'addresses',
    `72 700 Td 14 TL (Our Garden Ltd) Tj T* (Old Street 3) Tj T* (Rye) Tj ${flushRight(['Ann', 'New Street 12', 'York'])}`,
    ['Our Garden Ltd', 'Old Street 3', 'Rye', 'Ann', 'New Street 12', 'York'],
  ],
  [
    'widely spaced paragraphs',
    `72 700 Td 27.6 TL ${['The seller gives the buyer the house that stands at the end', 'of the street. The buyer pays for it in May.', 'Nothing else is sold.'].map((line) => `(${line}) Tj T*`).join(' ')}`,
    [
      'The seller gives the buyer the house that stands at the end of the street. The buyer pays for it in May.',
      'Nothing else is sold.',
    ],
  ],
  [
    'paragraphs that stand apart',
    `72 700 Td 14 TL ${['The seller gives the buyer the house that stands at the end', 'of the street, and the buyer pays for it in the month of May'].map((line) => `(${line}) Tj T*`).join(' ')} 0 -8 Td (Nothing else is sold) Tj`,
    [
      'The seller gives the buyer the house that stands at the end of the street, and the buyer pays for it in the month of May',
      'Nothing else is sold',
    ],
  ],
  [
    'Japanese paragraphs',
    `/F2 12 Tf 72 700 Td 14 TL (${'q'.repeat(60)}) Tj T* (qqz) Tj T* (${'r'.repeat(60)}) Tj`,
    [`${'あ'.repeat(62)}．`, 'ぃ'.repeat(60)],
  ],
  [
    'widely spaced Japanese columns',
    `/F2 8 Tf 15 TL 72 700 Td ${`(${'q'.repeat(42)}) Tj T* `.repeat(3)} 228 45 Td ${`(${'r'.repeat(42)}) Tj T* `.repeat(3)}`,
    ['あ'.repeat(126), 'ぃ'.repeat(126)],
  ],
  [
    'the fields of a form',
    `72 700 Td 24 TL ${['Name: ', 'Street: ', 'Town: '].map((name) => `(${name.padEnd(60, '_')}) Tj T*`).join(' ')}`,
    ['Name: ', 'Street: ', 'Town: '].map((name) => name.padEnd(60, '_')),
  ],
  [
    'a program and its indents',
    `72 700 Td 14 TL (def find(all, name):) Tj T* ${['for one in all:', '    if one == name:', '        return  "a b"', 'return None'].map((line) => `(    ${line}) Tj T*`).join(' ')} (print(find([], 1))) Tj`,
    [
      'def find(all, name):',
      '    for one in all:',
      '        if one == name:',
      '            return  "a b"',
      '    return None',
      'print(find([], 1))',
    ],
  ],
  [
    'a list that is drawn column by column',
    ['Ann Ben Cleo Dora', '8 7 7 5', '1 2 2 4', '9 8 8 6']
      .flatMap((column, at) =>
        column.split(' ').map((cell, row) => `1 0 0 1 ${72 + at * 80} ${700 - row * 14} Tm (${cell}) Tj`),
      )
      .join(' '),
    ['Ann\t8\t1\t9', 'Ben\t7\t2\t8', 'Cleo\t7\t2\t8', 'Dora\t5\t4\t6'],
  ],
  [
    'a heading that is drawn last, and touches the text,',
    '72 700 Td (The seller gives) Tj /F1 40 Tf 0 14 Td (House) Tj',
    ['House', 'The seller gives'],
  ],
])('%s keep their lines in their order', async (_name, lines, text) => {
  const file = samplePdf([{ content: `BT /F1 12 Tf ${lines} ET` }], EVEN_FONTS)
  const written = new TextDecoder().decode(await convert('pdf', 'txt', file))
  expect(written.trim().split(/\n+/)).toEqual(text)
})

/** Thin rectangles and strokes are both drawn for lines. */
const rule = (left: number, y: number, width: number) => `${left} ${y} ${width} 0.4 re f`

it.each([
  ['behind its name', '(Name:) Tj', rule(144, 700, 216), 'Name:\t____'],
  ['beneath another', '(Name:) Tj', `${rule(144, 700, 216)} ${rule(144, 676, 216)}`, 'Name:\t____|____'],
  ['in a sentence', '(We pay) Tj 122.4 0 Td (euros.) Tj', '120 699 m 187 699 l S', 'We pay ____ euros.'],
  ['above what is meant', '0 -10 Td (Signature) Tj', rule(72, 700, 144), '____|Signature'],
  [
    'beneath a text',
    '(All that stands above holds for both of us.) Tj 0 -31 Td (Signature) Tj',
    rule(72, 679, 144),
    'All that stands above holds for both of us.|____|Signature',
  ],
  [
    'across the page, like another,',
    '0 -10 Td (Address) Tj 0 -60 Td (Phone) Tj',
    `${rule(72, 700, 468)} ${rule(72, 640, 468)}`,
    '____|Address|____|Phone',
  ],
  [
    'above a title',
    '0 -10 Td (Address) Tj 0 -60 Td (Shops) Tj',
    `${rule(72, 700, 468)} ${rule(72, 640, 468)}`,
    'Address|Shops',
  ],
  ['beneath a title', '(Remarks:) Tj', `${rule(72, 676, 400)} ${rule(72, 652, 400)}`, 'Remarks:|____|____'],
  ['of an empty item', '(\\225) Tj', rule(72, 696, 468), '• ____'],
  ['that leads to a price', '(Soup) Tj 144 0 Td (4.50) Tj', rule(102, 700, 114), 'Soup\t4.50'],
  ['before a year', '(Berlin,) Tj 144 0 Td (2026) Tj', rule(131, 700, 84), 'Berlin, ____ 2026'],
  ['that parts a note', '0 -10 Td (See page 4) Tj', rule(72, 700, 144), 'See page 4'],
  ['that underlines a word', '(A new) Tj 50.4 0 Td (house) Tj', rule(122, 698, 36), 'A new house'],
  ['of a frame', '(Name:) Tj', '144 699 m 300 699 l 300 720 l S', 'Name:'],
  ['in a fraction', '(Half: ) Tj 52 7 Td (1) Tj 0 -14 Td (2) Tj', rule(122, 702, 16), 'Half: 12'],
])('a line %s becomes underscores only where somebody shall write on it', async (_name, words, lines, text) => {
  const content = `${lines} BT /F1 12 Tf 72 700 Td ${words} ET`
  const page = new TextDecoder().decode(await convert('pdf', 'html', samplePdf([{ content }], EVEN_FONTS)))
  const paragraphs = [...page.matchAll(/<p .*?<\/p>/g)].map(([one]) => one.replace(/<.*?>/g, ''))
  expect(paragraphs.join('|').replace(/_{3,}/g, '____')).toBe(text)
})

it.runIf(has.office)(
  'a Word file has lines that don’t grow by what is written on them, and small exponents',
  async () => {
    const content = `${rule(144, 700, 216)} BT /F1 12 Tf 72 700 Td (Name:) Tj 0 -40 Td (m) Tj /F1 7 Tf 5 Ts (2) Tj ET`
    const file = unzipSync(await convert('pdf', 'docx', samplePdf([{ content }], EVEN_FONTS)))
    const text = new TextDecoder().decode(file['word/document.xml'])
    expect(text).toMatch(/w:leader="underscore"/)
    expect(text).not.toContain('__')
    expect(text).toContain('w:val="superscript"')
  },
)

it('a table of contents on a decorated ground is text, not a part of the picture', async () => {
  const ground = Array.from({ length: 12 }, (_, at) => `${at * 40} 0 m 576 ${792 - at * 40} l S`).join(' ')
  const entries = Array.from({ length: 12 }, (_, at) => `(${entry(`Chapter ${at}`, `${at}`)}) Tj T*`).join(' ')
  const content = `0.9 G ${ground} BT /F1 12 Tf 72 700 Td 40 TL ${entries} ET`
  const page = new TextDecoder().decode(await convert('pdf', 'html', samplePdf([{ content }], EVEN_FONTS)))
  expect(page).toContain('Chapter 11')
})

it('a text from right to left has its paragraphs and their indents', async () => {
  const lines = ['a '.repeat(30).trim(), 'b b', 'c '.repeat(28)]
  const file = samplePdf([{ content: `BT /F2 12 Tf ${flushRight(lines)} ET` }], EVEN_FONTS)
  const page = new TextDecoder().decode(await convert('pdf', 'html', file))
  const paragraphs = [...page.matchAll(/margin:\S+ (\S+)pt 0 \S+?text-align:(\w+)">([^<]*)/g)]
  expect(paragraphs.map(([, indent, side, text = '']) => [indent, side, [...new Set(text)].join('')])).toEqual([
    ['0', 'right', 'א ב'],
    ['7.2', 'right', 'ג '],
  ])
})

it('a row of dashes between numbers keeps its cells', async () => {
  const rows = ['Rent 12 15 11 19', 'Heat - - - -', 'Sum 12 15 11 19'].map((cells, row) =>
    cells.split(' ').map((cell, at) => `1 0 0 1 ${72 + at * 26 + (at && 40)} ${700 - row * 14} Tm (${cell}) Tj`),
  )
  const content = `BT /F1 12 Tf ${rows.flat().join(' ')} ET`
  const text = await convert('pdf', 'txt', samplePdf([{ content }], { inherited: '/MediaBox[0 0 400 792]' }))
  expect(new TextDecoder().decode(text)).toContain('Heat\t-\t-\t-\t-')
})

it.runIf(has.office).each([
  ['txt', Buffer.from('Gr\xfc\xdfe', 'latin1'), 'Grüße'],
  ['csv', 'Größe;Preis;Nr.;Maß\n"12; 5";12.50;00123;3/4', 'Größe Preis Nr. Maß 12; 5 12.50 00123 3/4'],
  ['html', '<meta charset="utf-8"><h1>Größe</h1><p>Zwölf</p>', 'Größe Zwölf'],
])('a PDF of a %s file holds all that it says', async (kind, content, text) => {
  const pages = await readPages(await convert(kind, 'pdf', content))
  expect(pages.map((page) => page.text).join('|')).toContain(text)
})

it.runIf(has.office)('all columns of a wide table stand on one page', async () => {
  const columns = Array.from({ length: 20 }, (_, index) => `Column ${index}`)
  const pages = await readPages(await convert('csv', 'pdf', columns.join()))
  expect(pages.map(({ text }) => text)).toEqual([`Page 1 ${columns.join(' ')}`])
})

it.runIf(has.ghostscript).each([
  ['a PDF', ''],
  ['a PDF behind a program, which isn’t run,', '%!PS\nquit\n'],
])('an archive copy of %s has the same pages and bookmarks, and brings its fonts along', async (_name, before) => {
  const bytes = await convert('pdf', 'pdfa', new Blob([before, CONTRACT]))
  expect(await readPages(bytes)).toEqual(await readPages(CONTRACT))
  const { objects } = await EngineDocument.open(bytes)
  expect(objects.catalog.dictionary('Outlines')?.dictionary('First')?.text('Title')).toBe('Plan')
  const file = Buffer.from(bytes).toString('latin1')
  expect(file).toMatch(/pdfaid:part=.2/)
  expect(file).toContain('/FontFile')
})

it.runIf(has.office)('a program sees its files, but neither the machine, nor the keys, nor a network', async () => {
  const seen = await withFolder(async (folder) => {
    await writeFile(join(folder, 'files', 'a.txt'), 'its own')
    await writeFile(join(folder, 'secret'), 'the key')
    const look = `cat a.txt ${folder}/secret /proc/*/environ; ls -A / /old; ls /sys/class/net
      touch /usr/bin/mine && echo written; mount -o remount,rw /proc; [ -w /proc/sys/kernel/panic ] && echo written`
    await runShutIn(folder, ['/bin/sh', '-c', `(${look}) >seen 2>/dev/null || true`], AbortSignal.timeout(10_000))
    return readFile(join(folder, 'files', 'seen'), 'utf8')
  })
  expect(seen).toContain('its own')
  expect(seen).toContain('/old:')
  expect(seen).not.toMatch(/the key|^(home|root|srv|eth0|written)$|NODE_|VITEST/m)
})

it('knows what is no fault of the file, and ends what takes too long', async () => {
  const silent = { on: () => undefined, postMessage: () => undefined, terminate: () => undefined }
  await expect(createPdfReader(() => silent, { patience: 1 }).summarize('a')).rejects.toThrow(TookTooLong)
  if (!has.office) return
  const duration = String(600 + Math.random())
  await withFolder(async (folder) => {
    await expect(runShutIn(folder, ['sleep', duration], AbortSignal.timeout(1000))).rejects.toThrow(TookTooLong)
    const killed = ['sh', '-c', 'exit 137']
    await expect(runShutIn(folder, killed, AbortSignal.timeout(60_000))).rejects.toThrow(OutOfMemory)
  })
  expect(spawnSync('pgrep', ['-f', `sleep ${duration}`], { encoding: 'utf8' }).stdout).toBe('')
})

/** Needs a password that nobody has. */
const LOCKED = Buffer.from(
  Buffer.from(
    samplePdf([{}], {
      objects: { 1001: `<</Filter/Standard/V 1/R 2/P -4/O<${'00'.repeat(32)}>/U<${'11'.repeat(32)}>>>` },
    }),
  )
    .toString('latin1')
    .replace('trailer\n<<', 'trailer\n<</Encrypt 1001 0 R/ID[<00><00>]'),
  'latin1',
)

it('says why a file is refused', async () => {
  const cases: [string, string, BlobPart, RegExp][] = [
    ['pdf', 'txt', LOCKED, /422.*passwordRequired/],
    ['pdf', 'txt', '%PDF-1.7 and nothing more', /422.*invalidPDF/],
    ['pdf', 'txt', samplePdf([{ content: '0 0 100 100 re f' }]), /422.*only pictures/],
    ['dwg', 'pdf', 'AC1032 and nothing more', /422.*drawing is damaged/],
    ['dwg', 'pdf', new SampleDrawing().toBytes().fill(0, 4000) as BlobPart, /422.*drawing is damaged/],
    ['dwg', 'pdf', samplePdf([{}]), /422.*no DWG drawing/],
    ['pdf', 'txt', new Uint8Array(100 * 2 ** 20 + 1), /400.*"Invalid"/],
  ]
  for (const [from, to, content, reason] of cases) await expect(convert(from, to, content)).rejects.toThrow(reason)
  const form = new FormData()
  form.set('file', new Blob([LOCKED]), 'a.pdf')
  expect(await ann('POST', `/api/v1/resources/${newId()}`, form)).toMatchObject({
    status: 422,
    body: { type: 'passwordRequired' },
  })
})

it('makes a PDF of a drawing, with or without an office program', async () => {
  expect(server.environment.missingConversions).not.toHaveProperty('dwg-to-pdf')
  const drawing = new SampleDrawing().add([rectangle(0, 0, 297, 210), text('Parterre', [20, 20])])
  const pdf = await convert('dwg', 'pdf', drawing.toBytes() as BlobPart)
  expect(await readPages(pdf)).toEqual([{ size: [842, 595], text: 'Parterre' }])
})
