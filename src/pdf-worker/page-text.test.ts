import { beforeAll, expect, test } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { searchPage } from './page-search'
import { getPageText } from './page-text'

beforeAll(loadNodeEngine)

/**
 * /F2 has Hebrew letters from "a", brackets as they look, digits, "X" for two Arabic letters drawn as one, and "Y" for an
 * Arabic comma. /F3 has Chinese ones, their brackets, and "V" for the sign of a variant, /F4 a hyphen at which no line
 * should end.
 */
const FONTS = {
  inherited: '/MediaBox[0 0 400 300]/Resources<</Font<</F1 3 0 R/F2 1000 0 R/F3 1002 0 R/F4 1004 0 R>>>>',
  objects: {
    1004: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 1005 0 R>>',
    1005: [
      '',
      '/CMapName/X def begincmap 1 begincodespacerange<00><ff>endcodespacerange 1 beginbfchar<2d><2011>endbfchar endcmap',
    ],
    1002: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 1003 0 R>>',
    1003: [
      '',
      '/CMapName/X def begincmap 1 begincodespacerange<00><ff>endcodespacerange 2 beginbfrange<28><29><ff08>' +
        '<61><7a><4e00>endbfrange 1 beginbfchar<56><db40dd00>endbfchar endcmap',
    ],
    1000: '<</Type/Font/Subtype/Type1/BaseFont/Helvetica/ToUnicode 1001 0 R>>',
    1001: [
      '',
      '/CMapName/X def begincmap 1 begincodespacerange<00><ff>endcodespacerange 2 beginbfrange<20><40><0020>' +
        '<61><7a><05d0>endbfrange 2 beginbfchar<58><06440627><59><060c>endbfchar endcmap',
    ],
  },
} as const

const open = (content: string, entries = '') => EngineDocument.open(samplePdf([{ content, entries }], FONTS))
const linesOf = (document: EngineDocument) => getPageText(document, 0).lines.map(({ text }) => text)

test('gives letters and gaps with their places', async () => {
  const { rects, lines } = getPageText(await open('BT /F1 10 Tf 20 200 Td (ab   cd) Tj 0 -12 Td (e) Tj ET'), 0)
  expect(rects.map(({ text, lineIndex }) => text + lineIndex)).toEqual(['a0', 'b0', ' 0', 'c0', 'd0', 'e1'])
  expect(lines.map(({ text, startIndex, endIndex }) => [text, startIndex, endIndex])).toEqual([
    ['ab cd\n', 0, 4],
    ['e\n', 5, 5],
  ])
  const [a, b, gap, c] = rects
  expect([gap?.topLeft, gap?.bottomRight]).toEqual([b?.topRight, c?.bottomLeft])
  expect(a?.topLeft.x).toBeCloseTo(20, 0)
  expect(a?.topLeft.y).toBeGreaterThan(200)
  expect(a?.segments[1]).toEqual([a?.topRight, a?.bottomRight])
  expect(getPageText(await open(''), 0)).toEqual({ rects: [], lines: [] })
})

test.each([
  ['upwards', '0 1 -1 0 100 50'],
  ['downwards', '0 -1 1 0 100 250'],
  ['head first', '-1 0 0 -1 200 100'],
  ['slanted', '0.8 0.6 -0.6 0.8 100 50'],
])('reads text written %s as one line', async (_, matrix) => {
  const content = `BT /F1 12 Tf ${matrix} Tm (Turn ri) Tj 5 Ts /F1 8 Tf (2) Tj 0 Ts /F1 12 Tf (ght on) Tj ET`
  const document = await open(content, '/Rotate 90')
  expect(linesOf(document)).toEqual(['Turn ri2ght on\n'])
  const [line] = getPageText(document, 0).lines
  const [a = 0, b = 0, c = 0, d = 0] = matrix.split(' ').map(Number)
  const along = [(line?.topRight.x ?? 0) - (line?.topLeft.x ?? 0), (line?.topRight.y ?? 0) - (line?.topLeft.y ?? 0)]
  const up = [(line?.topLeft.x ?? 0) - (line?.bottomLeft.x ?? 0), (line?.topLeft.y ?? 0) - (line?.bottomLeft.y ?? 0)]
  for (const [side, direction] of [
    [along, [a, b]],
    [up, [c, d]],
  ] as const) {
    const length = Math.hypot(...side)
    expect(side[0]).toBeCloseTo((direction[0] ?? 0) * length, 3)
    expect(side[1]).toBeCloseTo((direction[1] ?? 0) * length, 3)
  }
})

test.each([
  ['upright on an upright page', '1 0 0 1 50 250', 0],
  ['sideways on a turned page', '1 0 0 1 50 250', 90],
  ['sideways on a page that is turned back', '1 0 0 1 50 250', 270],
  ['head first on a page that is turned over', '1 0 0 1 50 250', 180],
  ['downwards on an upright page', '0 -1 1 0 200 250', 0],
  ['upwards on an upright page', '0 1 -1 0 50 50', 0],
])('gives lines in the order of reading: %s', async (_, matrix, rotation) => {
  const content = `BT /F1 10 Tf 12 TL ${matrix} Tm (First line) Tj T* (second) Tj ( one) Tj T* (third) Tj T* (fourth) Tj ET`
  const document = await open(content, `/Rotate ${rotation}`)
  expect(linesOf(document)).toEqual(['First line\n', 'second one\n', 'third\n', 'fourth\n'])
})

test('reads Chinese that is written downwards, with its brackets', async () => {
  const letters = Array.from('a(bc)', (letter) => `<${letter.charCodeAt(0).toString(16)}> Tj 0 -12 Td`).join(' ')
  expect(linesOf(await open(`BT /F3 12 Tf 100 200 Td ${letters} ET`))).toEqual(['\u4e00（\u4e01\u4e02）\n'])
})

test('gives letters the accents that are drawn over them', async () => {
  // The way of older typesetting programs: the accent, a step back, the letter.
  const document = await open('BT /F1 10 Tf 20 200 Td [(Universit\\264) 440 (e ) ] TJ (\\264 alone) Tj ET')
  expect(linesOf(document)).toEqual(['Université ´ alone\n'])
  expect(searchPage(document, 0, 'université')).toHaveLength(1)
})

test('gives capitals the accents that are drawn higher than others', async () => {
  const text = '(Keine ) Tj 32 2.3 Td (\\250) Tj -2 -2.3 Td (Anderung) Tj 50 0 Td (mehr) Tj'
  const document = await open(`BT /F1 10 Tf 20 200 Td ${text} ET`)
  expect(linesOf(document)).toEqual(['Keine Änderung mehr\n'])
  expect(searchPage(document, 0, 'Änderung')).toHaveLength(1)
})

test('reads Hebrew from right to left, with the numbers and words in it', async () => {
  // As it stands on the page: the first word is the last one drawn.
  const document = await open('BT /F2 12 Tf 20 200 Td (f\\(ed\\) ) Tj /F1 12 Tf (ok 12 ) Tj /F2 12 Tf (cba) Tj ET')
  expect(linesOf(document)).toEqual(['אבג ok 12 (דה)ו\n'])
  const letters = getPageText(document, 0).rects
  expect(letters.map(({ text }) => text).join('')).toBe('אבג ok 12 (דה)ו')
  expect(letters[0]?.topLeft.x).toBe(Math.max(...letters.map(({ topLeft }) => topLeft.x)))
  expect(searchPage(document, 0, 'אבג ok')?.[0]?.quads).toHaveLength(1)
})

test.each([
  [',', ','],
  ['Y', '\u060c'],
])('reads the numbers of a Hebrew list from right to left: %s', async (drawn, comma) => {
  const document = await open(`BT /F2 12 Tf 20 200 Td (c 1${drawn}600 ${drawn}5 ba) Tj ET`)
  expect(linesOf(document)).toEqual([`אב 5${comma} 1${comma}600 ג\n`])
})

test('keeps the sides of a list of words in two languages', async () => {
  const words =
    '/F1 9 Tf (door) Tj /F2 9 Tf 99 0 Td (edcba) Tj -99 -12 Td /F1 9 Tf (window) Tj /F2 9 Tf 99 0 Td (ba) Tj'
  expect(linesOf(await open(`BT 20 200 Td ${words} ET`))).toEqual(['door\n', 'אבגדה\n', 'window\n', 'אב\n'])
})

test.each([
  ['the number before the text', '1 -170 (2) 1 170 (One) 1 -12 (two)', ['One', 'two', '2']],
  ['the number between head and text', '1 10 (Head) 1 -170 (2) 1 140 (One) 1 -12 (two)', ['Head', 'One', 'two', '2']],
  ['the head after the text', '1 -20 (One) 1 -12 (two) 1 60 (Head)', ['Head', 'One', 'two']],
  ['one column after the other', '1 0 (One) 1 -12 (two) 99 12 (three) 1 -12 (four)', ['One', 'two', 'three', 'four']],
  ['a caption after the text around it', '1 0 (One) 1 -60 (two) 1 30 (caption)', ['One', 'caption', 'two']],
  ['a note beside the text after it', '1 0 (One) 1 -12 (two) 99 9 (note)', ['One', 'two', 'note']],
  [
    'the headings of two columns after both, one of which has a turned word',
    '0 0 (One) 0 -60 (two) 99 60 (three) 0 1 -1 0 200 160 Tm [(turned)] TJ 1 0 0 1 119 80 Tm 0 0 (four) -99 90 (Second) 99 -60 (Fourth)',
    ['One', 'Second', 'two', 'three', 'turned', 'Fourth', 'four'],
  ],
  [
    'a large word behind the text before all of it',
    '/F1 99 Tf 9 -120 (Draft) /F1 10 Tf -9 160 (Heading) 1 -80 (One) 1 -12 (two)',
    ['Draft', 'Heading', 'One', 'two'],
  ],
  [
    'the total of an invoice before its rows',
    '199 6 (Date) -100 -61 (Total) -99 55 (Paint) 99 0 (8) -99 -30 (Work) 99 0 (9) -99 -60 (Thanks)',
    ['Date', 'Paint', '8', 'Work', '9', 'Total', 'Thanks'],
  ],
])('reads a page from top to bottom where the file draws %s', async (_, steps, lines) => {
  const content = steps.replace(/(\S+ \S+) (\(\w+\))/g, '$1 Td $2 Tj')
  expect(linesOf(await open(`BT /F1 10 Tf 20 200 Td ${content} ET`))).toEqual(lines.map((line) => `${line}\n`))
})

test.each([
  [
    'a list of results row by row',
    '(Ashby) (Oakfield) (Hill) 99 (8) (7) (5) 20 (:) (:) (:) 20 (1) (2) (3)',
    'Ashby 8 : 1 Oakfield 7 : 2 Hill 5 : 3',
  ],
  [
    'columns of words column by column',
    '(Ashby) (Oakfield) (Hill) 99 (north) (south) (east) 50 (8) (7) (5)',
    'Ashby Oakfield Hill north south east 8 7 5',
  ],
])('reads %s where the file draws its columns', async (_, columns, lines) => {
  const content = columns.replace(/\(\S+\)/g, "$& '").replace(/(\d+) \(/g, '$1 36 Td (')
  expect(
    linesOf(await open(`BT /F1 10 Tf 12 TL 20 200 Td ${content} ET`))
      .join('')
      .trim(),
  ).toBe(lines.replaceAll(' ', '\n'))
})

test('keeps the signs of a list beside its items, where the file draws them later', async () => {
  const list = "(Cheese) ' (Bread) ' (from the baker) ' -12 36 Td (\\225) ' (\\225) '"
  expect(linesOf(await open(`BT /F1 10 Tf 12 TL 40 200 Td ${list} ET`)).join('')).toBe(
    '•\nCheese\n•\nBread\nfrom the baker\n',
  )
})

test('keeps page numbers beside their entries, where the file draws them first', async () => {
  const contents = "(3) ' (7) ' -150 24 Td (Rent....) ' (Repairs....) '"
  expect(
    linesOf(await open(`BT /F1 10 Tf 12 TL 190 200 Td ${contents} ET`.replaceAll('....', '.'.repeat(45)))),
  ).toEqual([expect.stringContaining('Rent'), '3\n', expect.stringContaining('Repairs'), '7\n'])
})

test('reads both of two narrow letters', async () => {
  expect(linesOf(await open('BT /F1 20 Tf 45 Tz 20 200 Td (Wall, still) Tj ET'))).toEqual(['Wall, still\n'])
})

test('reads words with a shadow once', async () => {
  const letters = Array.from('Hill, still', (letter) => `(${letter}) Tj`).join(' ')
  const document = await open(`BT /F1 20 Tf 20 200 Td ${letters} 1.5 -1.5 Td ${letters} ET`)
  expect(linesOf(document)).toEqual(['Hill, still\n'])
})

test('reads a word with a shadow of some of its parts', async () => {
  const part = (text: string, x: number) =>
    [0, 1.5].map((step) => `1 0 0 1 ${x + step} ${200 - step} Tm (${text}) Tj`).join(' ')
  const document = await open(
    `BT /F1 20 Tf ${part('A still o', 20)} ${part('ff', 84.46)} 1 0 0 1 95.58 200 Tm (ice) Tj ET`,
  )
  expect(linesOf(document)).toEqual(['A still office\n'])
})

test('reads all labels of a chart that overlap', async () => {
  const labels = ['gpos1', 'gpos2', 'gpos3'].map((text, index) => `1 0 0 1 20 ${200 - 4 * index} Tm (${text}) Tj`)
  expect(linesOf(await open(`BT /F1 20 Tf ${labels.join(' ')} ET`))).toEqual(['gpos1\n', 'gpos2\n', 'gpos3\n'])
})

test('reads lines whose letters are pictures', async () => {
  const widths = `/FirstChar 97/LastChar 100/Widths[60 60 60 60]/Encoding<</Differences[97/a/b/c/d]>>`
  const drawings = '/CharProcs<</a 1001 0 R/b 1001 0 R/c 1001 0 R/d 1001 0 R>>'
  const font = `<</Type/Font/Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FontBBox[0 -500 60 700]${widths}${drawings}>>`
  const hanging = '1 0 0 -1 200 1000 Tm (ad) Tj'
  const content = `.1 0 0 .1 0 0 cm BT /F 1 Tf 200 2000 Td (ab) Tj 160 0 Td (cd) Tj -160 -120 Td (bc) Tj ${hanging} ET`
  const file = samplePdf([{ content, entries: '/Resources<</Font<</F 1000 0 R>>>>' }], {
    objects: { 1000: font, 1001: ['', '60 0 0 0 50 80 d1 0 0 50 80 re f'] },
  })
  const document = await EngineDocument.open(file)
  expect(linesOf(document)).toEqual(['ab cd\n', 'bc\n', 'ad\n'])
  const [above, below, hung] = getPageText(document, 0).lines
  expect(above?.bottomLeft.y).toBeGreaterThan(below?.topLeft.y ?? Infinity)
  expect(hung?.bottomLeft.y).toBeCloseTo(92, 0)
})

test.each([
  ['upright', ''],
  ['turned', '/Rotate 90'],
  ['cropped', '/CropBox[30 150 90 220]'],
])('reads and finds only what a page shows: %s', async (_, entries) => {
  const text = '(on the edge) Tj 0 -12 Td (shown) Tj 2000 0 Td (yet to come) Tj -2000 -2000 Td (gone) Tj'
  const document = await open(`BT /F1 10 Tf 20 200 Td ${text} ET`, entries)
  expect(linesOf(document)).toEqual(['on the edge\n', 'shown\n'])
  expect(searchPage(document, 0, 'come')).toBeNull()
})

test.each([
  [1200, -500],
  [3000, -2600],
])('a sign of a font that claims to reach from %d to %d makes no line higher', async (up, down) => {
  const traits = `/Type/FontDescriptor/FontName/Tall/Flags 32/Ascent ${up}/Descent ${down}/FontBBox[0 ${down} 1000 ${up}]`
  const tall = `<</Type/Font/Subtype/TrueType/BaseFont/Tall/FontDescriptor<<${traits}>>>>`
  const content = 'BT /F1 10 Tf 12 TL 20 200 Td (1.5) Tj /Tall 10 Tf (-) Tj /F1 10 Tf T* (2.5) Tj ET'
  const document = await open(content, `/Resources<</Font<</F1 3 0 R/Tall ${tall}>>>>`)
  const [above, below] = getPageText(document, 0).lines
  expect(above?.bottomLeft.y).toBeGreaterThan(below?.topLeft.y ?? 0)
})

test('keeps columns and labels apart', async () => {
  const document = await open('BT /F1 10 Tf 20 200 Td (Kitchen sink) Tj 200 0 Td (Hall) Tj -200 -12 Td (Bath) Tj ET')
  expect(linesOf(document)).toEqual(['Kitchen sink\n', 'Hall\n', 'Bath\n'])
})

const PETS =
  'BT /F1 10 Tf 12 TL 20 200 Td (cat, Cats scatter) Tj T* (Cat and a hy-) Tj T* (phen of the well-) Tj T* (Known) Tj ET'

test.each([
  ['Cat', {}, ['cat,', 'Cats', 'scatter', 'Cat']],
  ['Cat', { wholeWord: true }, ['cat,', 'Cat']],
  ['Cat', { wholeWord: true, caseSensitive: true }, ['Cat']],
  ['scatter cat', {}, ['scatter Cat']],
  ['hyphen', { wholeWord: true }, ['hyphen']],
  ['hy-phen', {}, ['hy-phen']],
  ['phen', { wholeWord: true }, ['hy-phen']],
  ['scatter  and', { wholeWord: true }, null],
  ['Cat and a hyphen of the well- Known and more', {}, null],
])('searches "%s" with %j', async (query, options, found) => {
  const hits = searchPage(await open(PETS), 0, query, options)
  if (!found) expect(hits).toBeNull()
  else
    expect(hits).toEqual(
      found.map((text) => expect.objectContaining({ ambient_str: expect.stringContaining(`${text} `) })),
    )
})

test.each([
  ["tenant's", 'tenant’s'],
  ['tenant’s', 'tenant’s'],
  ['"home"', '“home”'],
  ['5-6', '5–6'],
  ['5*6', undefined],
  ['compensation', 'compensation'],
  ['compen-sation', 'compen‑sation'],
  ['\u00ad', undefined],
])('finds %s as it is typed, and quotes it as it stands: %s', async (query, found) => {
  const text = '(The tenant\\222s \\223home\\224, 5\\2266, for a compen) Tj /F4 10 Tf (-) Tj T* (sation) Tj'
  const document = await open(`BT /F1 10 Tf 12 TL 20 200 Td ${text} ET`)
  for (const options of [{}, { caseSensitive: true, wholeWord: true }]) {
    const hits = searchPage(document, 0, query, options)
    expect(hits?.map(({ ambient_str }) => ambient_str)).toEqual(found && [expect.stringContaining(found)])
  }
})

test.each(['\u4e00\u4e01', '\u4e00\u{e0100}\u4e01'])('finds %s where a letter has another shape', async (query) => {
  const document = await open('BT /F3 10 Tf 20 200 Td (aVb) Tj ET')
  for (const wholeWord of [false, true]) expect(searchPage(document, 0, query, { wholeWord })).toHaveLength(1)
})

test('marks what it found line by line, and quotes what stands around', async () => {
  const document = await open(PETS)
  const [hit] = searchPage(document, 0, 'scatter cat') ?? []
  expect(
    hit?.quads.map(({ topLeft, bottomRight }) => [topLeft, bottomRight].map(({ x }) => Math.round(x / 10))),
  ).toEqual([
    [6, 9],
    [2, 4],
  ])
  expect(searchPage(document, 0, 'cat,')?.[0]?.ambient_str).toBe('cat, Cats scatter Cat and a ')
  expect(hit?.ambient_str).toBe('Cats scatter Cat and a hyphen of the ')
  // What was read once is known, until the page changes.
  expect(searchPage(document, 0, 'bird')).toBeNull()
  document.page(0).addContent('BT /F1 10 Tf 20 100 Td (Bird) Tj ET')
  expect(searchPage(document, 0, 'bird')).toHaveLength(1)
})

test.each([
  ['from left to right', '(bXa) Tj'],
  ['from right to left', '(a) Tj -20 0 Td (X) Tj -20 0 Td (b) Tj'],
])('reads letters that are drawn as one in their order, in a word drawn %s', async (_, word) => {
  const [line = ''] = linesOf(await open(`BT /F2 12 Tf 100 200 Td ${word} ET`))
  expect(line.replaceAll(' ', '')).toBe('\u05d0\u0644\u0627\u05d1\n')
})

test('tells headings apart where the file does, whatever it calls them', async () => {
  const tagged = (text: string, id: number) => `/P<</MCID ${id}>>BDC (${text}) ' EMC`
  const content = `BT /F1 10 Tf 20 TL 20 200 Td ${['Lease', 'The flat', 'Rent', 'of the flat'].map(tagged).join(' ')} ET`
  const part = (type: string, kids: string) => `<</S/${type}/P 1001 0 R/Pg 100000 0 R/K ${kids}>>`
  const pages = [0, 1].map((key) => ({ content, entries: `/StructParents ${key}` }))
  const file = samplePdf(pages, {
    catalog: '/MarkInfo<</Marked true>>/StructTreeRoot 1001 0 R',
    objects: {
      1001: '<</Type/StructTreeRoot/K[1002 0 R 1003 0 R 1004 0 R]/ParentTree 1006 0 R/RoleMap<</Chapter/H1>>>>',
      1002: part('Chapter', '0'),
      1003: part('P', '1'),
      1004: part('H2', '[2 1005 0 R]'),
      1005: '<</S/Span/P 1004 0 R/Pg 100000 0 R/K 3>>',
      // Damaged, it runs in circles.
      1006: '<</Kids[1006 0 R 1006 0 R 1006 0 R 1007 0 R]>>',
      1007: '<</Nums[0[1002 0 R 1003 0 R 1004 0 R 1005 0 R]]>>',
    },
  })
  const document = await EngineDocument.open(file)
  const levels = [0, 1].map((page) => getPageText(document, page).lines.map(({ headingLevel }) => headingLevel))
  expect(levels).toEqual([[1, undefined, 2, 2], Array(4)])
})
