import { beforeAll, expect, it } from 'vitest'
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { readFlowingPage } from './flowing-pages'
import { textOfParagraph } from './written-pages'

beforeAll(loadNodeEngine)

const OPTIONS = {
  inherited:
    '/MediaBox[0 0 600 800]/Resources<</Font<</F1 3 0 R/M 1000 0 R/C 1002 0 R/W 1004 0 R>>/XObject<</I 1001 0 R/P 1005 0 R>>>>',
  objects: {
    1000: '<</Type/Font/Subtype/Type1/BaseFont/CMMI10/Encoding/WinAnsiEncoding>>',
    1002: '<</Type/Font/Subtype/Type1/BaseFont/CambriaMath/Encoding/WinAnsiEncoding>>',
    1001: ['/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray', '\x80'],
    1004: '<</Type/Font/Subtype/Type1/BaseFont/Wingdings/Encoding/WinAnsiEncoding>>',
    1003: ['/Type/XObject/Subtype/Form/BBox[0 0 99 9]', '/Tx BMC BT /F1 9 Tf (1,200.00 \\200) Tj ET EMC'],
    1005: ['/Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray', '\xf0'],
  },
} as const

/** Texts by their words, figures by how many stand side by side, what was written by pen as such */
async function read(content: string, entries = '', withFigures = true) {
  const { pages } = await EngineDocument.open(samplePdf([{ content, entries }], OPTIONS))
  return pages
    .flatMap((page) => readFlowingPage(page, { withFigures }).blocks)
    .map((block) => {
      if (block.kind === 'text') return textOfParagraph(block)
      return block.kind === 'figures' ? block.boxes.length : block.kind
    })
}

const write = (x: number, y: number, text: string) => `/F1 12 Tf 1 0 0 1 ${x} ${y} Tm (${text}) Tj`
/** "x", a raised 2, "= y" */
const formula = (x: number, y: number) =>
  `/M 12 Tf 1 0 0 1 ${x} ${y} Tm (x) Tj /F1 7 Tf 5 Ts (2) Tj 0 Ts /F1 12 Tf ( = ) Tj /M 12 Tf (y) Tj`

const ABOVE = write(72, 700, 'Whoever looks at both of them sees at once that')
const BELOW = write(72, 640, 'holds for all numbers that we know of.')

it.each([
  ['between two lines of text', `${ABOVE} ${formula(280, 670)} ${write(500, 670, '\\(3\\)')} ${BELOW}`, 1],
  ['in a sentence', `${ABOVE} ${write(72, 670, 'the number')} ${formula(137, 670)} ${BELOW}`, 'the number x2 = y'],
  ['that begins a paragraph', `${ABOVE} ${formula(72, 653)} ${BELOW}`, undefined],
  ['in a table', `${ABOVE} ${write(72, 670, 'Square')} ${formula(280, 670)} ${BELOW}`, 'Square\tx2 = y'],
  ['of chemistry', `${ABOVE} ${write(250, 670, 'H2O + CO2 = H2CO3')} ${BELOW}`, 'H2O + CO2 = H2CO3'],
  [
    'of words, in a font that has letters, too',
    `${ABOVE} /C 12 Tf 1 0 0 1 200 670 Tm (Price + tax = total) Tj 7 Ts /C 7 Tf (1) Tj 0 Ts ${BELOW}`,
    'Price + tax = total1',
  ],
])('a formula %s is a picture only where it stands by itself', async (_name, content, between) => {
  const blocks = await read(`BT ${content} ET`)
  if (between === undefined) expect(blocks).not.toContain(1)
  else expect(blocks[1]).toBe(between)
})

it.each([
  ['exponents stay raised', formula(72, 670), [['x'], ['2 ', 1], ['= '], ['y']]],
  [
    'small words and prices beside a larger one don’t',
    '/F1 20 Tf 72 670 Td (Total ) Tj /F1 12 Tf 4 Ts (9.50) Tj',
    [['Total 9.50']],
  ],
  ['nor do those with their sign', '/F1 20 Tf 72 670 Td (Total ) Tj /F1 12 Tf 4 Ts ($40) Tj', [['Total $40']]],
  ['nor does a time', '/F1 20 Tf 72 670 Td (Lunch ) Tj /F1 12 Tf 3 Ts (12:30) Tj', [['Lunch 12:30']]],
])('%s', async (_name, content, runs) => {
  const [page] = (await EngineDocument.open(samplePdf([{ content: `BT ${content} ET` }], OPTIONS))).pages
  const blocks = page && readFlowingPage(page, { withFigures: false }).blocks
  expect(blocks).toMatchObject([{ runs: runs.map(([text, rise]) => (rise ? { text, rise } : { text })) }])
})

const picture = (x: number, y: number, width = 90, height = 90) => `q ${width} 0 0 ${height} ${x} ${y} cm /I Do Q`
const column = (x: number) =>
  Array.from({ length: 20 }, (_, line) => write(x, 560 - line * 14, 'these words fill the whole column')).join(' ')

it.each([
  ['in a row', `${picture(400, 600)} ${picture(72, 610)} ${picture(200, 600, 90, 60)}`, [3]],
  ['below each other', `${picture(72, 600)} ${picture(72, 480)}`, [1, 1]],
  ['in two columns of text', `${picture(72, 600)} ${picture(330, 600)} BT ${column(72)} ${column(330)} ET`, [1, 1]],
])('pictures %s stay so', async (_name, content, rows) => {
  const blocks = await read(content)
  expect(blocks.filter((block) => typeof block === 'number')).toEqual(rows)
})

it.each([
  ['bars on one line are a chart', '100 600 20 40 re f 140 600 20 70 re f', ['4', '7'], [1]],
  ['so are those with units', '100 600 35 40 re f 140 600 35 70 re f', ['4 kWh', '7 kWh'], [1]],
  ['and narrow ones far apart', '100 600 5 10 re f 140 600 5 70 re f', ['4', '7'], [2]],
  ['boxes of a timetable are text', '100 600 35 40 re f 140 600 35 70 re f', ['Maths', 'Music'], ['Maths Music']],
  ['cells are a table', '100 600 20 40 re S 120 600 20 40 re S', ['4', '7'], ['4\t7']],
  ['their grounds and lines, too', '100 600 35 40 re f 140 600 35 .5 re f', ['4', '7'], ['4\t7']],
  ['so are the sides of a frame', '80 600 9 70 re f 170 600 9 60 re f', ['4', '7'], ['4\t7']],
])('%s', async (_name, drawn, [first = '', second = ''], blocks) => {
  expect(await read(`${drawn} BT ${write(107, 610, first)} ${write(147, 610, second)} ET`)).toEqual(blocks)
})

const box = (x: number, y: number) => `${x} ${y} 9 9 re S`
const NAMES = `BT ${write(90, 700, 'Married')} ${write(190, 700, 'Single')} ET`

it.each([
  ['beside words', `${box(76, 699)} ${box(176, 699)}`, '☐ Married\t☐ Single'],
  ['that was ticked', `${box(76, 699)} 76 699 m 85 708 l 76 708 m 85 699 l S ${box(176, 699)}`, '☒ Married\t☐ Single'],
  ['with a letter in it', `${box(76, 699)} BT ${write(76.5, 699.5, 'X')} ET`, '☒ Married\tSingle'],
  ['that is a bullet', '76 699 9 9 re f 176 699 9 9 re f', 'Married\tSingle'],
  ['of a legend', '1 0 0 rg 76 699 9 9 re B 0 0 1 rg 176 699 9 9 re B 0 g', 'Married\tSingle'],
  ['of a table', `${box(76, 699)} ${box(67, 699)} ${box(176, 699)} ${box(176, 708)}`, 'Married\tSingle'],
])('a square %s becomes a letter only where somebody shall tick it', async (_name, drawn, text) => {
  expect(await read(`${drawn} ${NAMES}`)).toEqual([text])
})

it('answers that are written after all questions stand beside their own', async () => {
  const [questions, answers] = [
    ['Do you smoke?', 'Do you drink?'].map((text, row) => write(72, 700 - 40 * row, text)),
    [700, 660].map((y) => `${write(314, y, 'Yes')} ${write(364, y, 'No')}`),
  ]
  const boxes = [700, 660].map((y) => `${box(300, y - 1)} ${box(350, y - 1)}`)
  expect(await read(`${boxes.join(' ')} BT ${questions.join(' ')} ${answers.join(' ')} ET`)).toEqual([
    'Do you smoke?\t☐ Yes\t☐ No',
    'Do you drink?\t☐ Yes\t☐ No',
  ])
})

it('what was filled into a form or written on it stands behind its question', async () => {
  const questions = `BT ${write(72, 700, 'Name')} ${write(72, 680, 'Town')} ${write(72, 660, 'Country')} ${write(72, 640, 'Rent')} ${write(72, 625, 'Remarks')} ET`
  const answers = [
    '/Subtype/Widget/FT/Tx/Parent<</V(Anna)>>/Rect[150 696 300 712]',
    '/Subtype/FreeText/Contents(Paris)/Rect[150 676 300 692]',
    '/Subtype/Widget/FT/Ch/V(FR)/Opt[[(DE)(Germany)][(FR)(France)]]/Rect[150 656 300 672]',
    '/Subtype/Widget/FT/Tx/V(1200)/AP<</N 1003 0 R>>/Rect[150 636 300 652]',
    '/Subtype/Widget/FT/Tx/V(None)/Rect[72 600 300 616]',
    '/Subtype/Widget/FT/Tx/Ff 8192/V(secret)/Rect[72 580 300 596]',
  ]
  const annotations = `/Annots[${answers.map((entries) => `<</Type/Annot${entries}>>`).join('')}]`
  expect(await read(questions, annotations)).toEqual([
    'Name\tAnna',
    'Town\tParis',
    'Country\tFrance',
    'Rent\t1,200.00 €',
    'Remarks',
    'None',
  ])
})

const GAP = '_'.repeat(50)
const PROSE = `${write(72, 700, 'Whoever wants to be a member shall write')} ${write(72, 686, 'to the board.')}`

const DRAWING = Array.from({ length: 9 }, (_, at) => `${100 + at * 20} 640 m ${80 + at * 20} 720 l S`).join(' ')

const BOXES = Array.from({ length: 20 }, (_, row) => [72, 680 - row * 16])

it.each([
  ['takes the place of the line for it', '106 698 200 .5 re f', write(72, 700, 'Name:'), [[106, 698]], ['Name:\tA B']],
  ['belongs to its sentence', '', write(72, 700, 'I, ________, agree.'), [[80, 698]], ['I, A B, agree.']],
  [
    'ends its question',
    '',
    `${write(72, 700, 'Name of the child:________')} ${write(72, 686, 'Your own: ________')}`,
    [[170, 698]],
    ['Name of the child: A B', 'Your own: ________'],
  ],
  [
    'stays together in a long gap',
    '',
    `${write(72, 700, `Name of the child:${GAP}`)} ${write(72, 686, `Town of the child:${GAP}`)}`,
    [
      [200, 698],
      [200, 684],
    ],
    ['Name of the child: A B', 'Town of the child: A B'],
  ],
  [
    'stays in its row beneath the headings',
    '',
    `${write(72, 700, 'Hours')} ${write(200, 700, 'Rate')}`,
    [
      [72, 680],
      [200, 680.5],
    ],
    ['Hours\tRate', 'A B\tA B'],
  ],
  [
    'parts no text beside it',
    '',
    `${PROSE} ${write(400, 716, 'Number')}`,
    [[400, 696]],
    ['Whoever wants to be a member shall write to the board.', 'Number', 'A B'],
  ],
  ['a drawing isn’t lost with its words', DRAWING, write(90, 680, 'Name: ________'), [[130, 678]], ['A B', 1]],
  [
    'makes no picture of a form that has little but boxes',
    BOXES.map(([x, y]) => `${x} ${y} 90 16 re S`).join(' '),
    '',
    BOXES,
    BOXES.map(() => 'A B'),
  ],
])('what was filled in %s', async (_name, drawn, text, places, blocks) => {
  const fields = places.map(([x = 0, y = 0]) => `<</Subtype/Widget/FT/Tx/V(A B)/Rect[${x} ${y} ${x + 90} ${y + 16}]>>`)
  expect(await read(`${drawn} BT ${text} ET`, `/Annots[${fields.join('')}]`)).toEqual(blocks)
})

it.each([
  ['lines to write on', 20, '20 2 re f'],
  ['cells of a table', 5, '80 18 re S'],
])('%s are no picture once they are filled in', async (_name, count, part) => {
  const rows = [700, 682, 664]
  const drawn = rows.flatMap((y) =>
    Array.from({ length: count }, (_, at) => `${150 + (at * 400) / count} ${y} ${part}`),
  )
  const typed = rows.map(
    (y) =>
      `<</Subtype/FreeText/Contents(Introduction to chemistry)/AP<</N 1003 0 R>>/Rect[160 ${y + 1} 400 ${y + 17}]>>`,
  )
  expect(await read(drawn.join(' '))).toEqual([1])
  expect(await read(drawn.join(' '), `/Annots[${typed.join('')}]`)).toEqual(rows.map(() => 'Introduction to chemistry'))
})

it.each([
  ['a picture is a part of it', 'I', write(74, 640, 'Dear neighbours,'), [1]],
  ['a watermark is text', 'P', write(74, 640, 'Dear neighbours,'), ['Dear neighbours,']],
  ['a watermark is text that goes on below', 'P', write(74, 640, 'Ann') + write(74, 560, 'Office'), ['Ann', 'Office']],
  [
    'a pale map stays there, though one of its names begins at the margin of the text below',
    'P',
    write(74, 640, 'Gate') + write(90, 660, 'Mill') + write(74, 560, 'Office'),
    [1, 'Office'],
  ],
  ['a pale ground stays there if it was laid out', 'P', write(74, 640, 'Gate') + write(130, 640, '12'), [1]],
])('what stands on %s', async (_name, key, text, blocks) => {
  expect(await read(`q 90 0 0 90 72 600 cm /${key} Do Q BT ${text} ET`)).toEqual(blocks)
})

const TWO_NAMES = write(74, 640, 'Ann') + write(74, 560, 'Office')

it.each([
  ['pale tile stays on its map', `${picture(162, 600)} q 90 0 0 90 72 600 cm /P Do Q`, [2, 'Office']],
  [
    'watermark with a stamp on it is text',
    `q 90 0 0 90 72 600 cm /P Do Q ${picture(130, 605, 20, 20)}`,
    ['Ann', 'Office', 1],
  ],
  [
    'watermark below the band of a letterhead is text',
    `${picture(72, 690, 200, 40)} q 90 0 0 90 72 600 cm /P Do Q`,
    [1, 'Ann', 'Office'],
  ],
  [
    'pale picture stays beside the text under which it was cropped',
    'q 72 600 90 30 re W n 90 0 0 90 72 600 cm /P Do Q',
    ['Ann', 1, 'Office'],
  ],
  [
    'shadow leaves no scrap of its line, though that of its end is a picture of its own',
    'q 24 0 0 20 72 632 cm /P Do Q q 20 0 0 20 88 632 cm /P Do Q',
    ['Ann', 'Office'],
  ],
])('a %s', async (_name, drawn, blocks) => {
  expect(await read(`${drawn} BT ${TWO_NAMES} ET`)).toEqual(blocks)
})

it('a pale plan stays, though the text beside it touches its edge', async () => {
  expect(await read(`q 90 0 0 90 72 600 cm /P Do Q BT ${write(161.5, 640, 'Kitchen')} ET`)).toEqual(['Kitchen', 1])
})

it('the shadow of a line with a gap is no ground on which something was laid out', async () => {
  const content = `q 130 0 0 20 72 632 cm /P Do Q BT ${write(74, 640, 'Tel. 12')} ${write(150, 640, 'Fax 13')} ET`
  expect(await read(content)).toEqual(['Tel. 12\tFax 13'])
})

it('a stamp on a long sentence takes no line apart that stands beside it', async () => {
  const sentence = write(72, 610, 'Please pay within thirty days to the account named below.')
  const content = `${picture(150, 600, 100, 90)} BT ${sentence} ${write(340, 670, 'Total: 636.00 EUR')} ET`
  const { pages } = await EngineDocument.open(samplePdf([{ content }], OPTIONS))
  const blocks = pages.flatMap((page) => readFlowingPage(page, { withFigures: true }).blocks)
  expect(blocks).toContainEqual(expect.objectContaining({ boxes: [expect.objectContaining({ left: 150 })] }))
})

it('a signature in the middle of its line keeps all of that', async () => {
  const content = `${picture(200, 600)} BT ${write(72, 640, `Signature: ${'_'.repeat(30)} Date: 12/03/2026`)} ET`
  const { pages } = await EngineDocument.open(samplePdf([{ content }], OPTIONS))
  const [figure] = pages.flatMap((page) => readFlowingPage(page, { withFigures: true }).blocks)
  expect(figure).toMatchObject({ boxes: [{ left: 72 }] })
})

it('a picture grows round what was written on its edge', async () => {
  const entries = '/Annots[<</Subtype/FreeText/Contents(Here)/AP<</N 1003 0 R>>/Rect[200 700 320 730]>>]'
  const { pages } = await EngineDocument.open(samplePdf([{ content: picture(72, 600, 200, 110), entries }], OPTIONS))
  const blocks = pages.flatMap((page) => readFlowingPage(page, { withFigures: true }).blocks)
  expect(blocks).toMatchObject([{ boxes: [{ left: 72, top: 70, right: 320, bottom: 200 }] }])
})

it('a note that was typed beside sentences, or in their margin, is no part of them', async () => {
  const lines = [
    'Whoever rents a flat has to pay for it on the first day of each month,',
    'as long as nobody else does, and both the house and its garden are for',
    'all who live there, with their friends, their children and their cats,',
    'but not for dogs.',
  ]
  const text = [write(72, 750, 'Rent:'), ...lines.map((line, row) => write(72, 700 - 14 * row, line))].join(' ')
  const notes = [
    [530, 690],
    [530, 745],
    [180, 656],
  ].map(
    ([x = 0, y = 0]) => `<</Subtype/FreeText/Contents(Why?)/AP<</N 1003 0 R>>/Rect[${x} ${y} ${x + 60} ${y + 16}]>>`,
  )
  const [content, entries] = [`BT ${text} ET`, `/Annots[${notes.join('')}]`]
  expect(await read(content, entries)).toEqual(['handwriting', 'Rent:', 'handwriting', lines.join(' '), 'Why?'])
  expect(await read(content, entries, false)).toEqual(['Rent:', 'Why?', lines.join(' '), 'Why?', 'Why?'])
})

it.each([
  ['?', 14],
  ['ok', 14],
  ['Void', 28],
])('"%s" that was typed on a word stays there', async (sign, height) => {
  const lines = ['Whoever lives here, e.g. ..., cares for', 'the stairs and the yard.']
  const text = lines.map((line, row) => write(72, 700 - 14 * row, line)).join(' ')
  const note = `/Annots[<</Subtype/FreeText/Contents(${sign})/AP<</N 1003 0 R>>/Rect[120 ${705 - height / 2} 180 ${705 + height / 2}]>>]`
  expect(await read(`BT ${text} ET`, note)).toEqual(['handwriting', lines.join(' ')])
})

it('what was typed behind a label is its answer, though sentences stand close above', async () => {
  const prose = [0, 14, 28].map((down) =>
    write(72, 700 - down, 'Whoever rents a bicycle brings it back in the evening, and pays.'),
  )
  const text = [...prose, write(72, 656, 'Surname')].join(' ')
  const answer = '/Annots[<</Subtype/FreeText/Contents(Miller)/AP<</N 1003 0 R>>/Rect[200 654 260 667]>>]'
  expect((await read(`BT ${text} ET`, answer)).at(-1)).toBe('Surname\tMiller')
})

it.each([
  ['a table', '/Subtype/Widget/FT/Tx/V(Yes)'],
  ['a table, by hand', '/Subtype/FreeText/Contents(Yes)/AP<</N 1003 0 R>>'],
])('what was written beside a long question of %s follows it', async (_name, entries) => {
  const question = ['All doors are free and can be opened by those', 'inside.']
  const rows = [700, 660, 620]
  const text = rows.flatMap((y) => question.map((line, index) => write(72, y - 14 * index, line)))
  const answers = rows.flatMap((y) => [400, 480].map((x) => `<<${entries}/Rect[${x} ${y - 4} ${x + 40} ${y + 8}]>>`))
  const content = `BT ${write(72, 740, 'Question')} ${write(400, 740, 'Now')} ${write(480, 740, 'Then')} ${text.join(' ')} ET`
  const row = [question.join(' '), 'Yes\tYes']
  expect(await read(content, `/Annots[${answers.join('')}]`)).toEqual(['Question\tNow\tThen', ...row, ...row, ...row])
})

it('a number stays with its title, though both stand beside an explanation', async () => {
  const lines = [
    'Enter your number in the box. Whoever has',
    'none yet asks for it at the office, which',
    'is open all day.',
  ]
  const text = lines.map((line, row) => write(72, 700 - 14 * row, line)).join(' ')
  const field = '/Annots[<</Subtype/Widget/FT/Tx/V(123)/Rect[396 668 440 692]>>]'
  const blocks = await read(`BT ${text} ${write(400, 708, 'Number')} ET`, field)
  expect(blocks).toEqual([lines.join(' '), 'Number', '123'])
})

it('labels keep their answers, however close to each other they stand', async () => {
  const labels = ['Start', 'Lunch', 'End of the day']
  const text = labels.map((label, row) => write(72, 700 - 14 * row, label)).join(' ')
  const answer = '/Annots[<</Subtype/FreeText/Contents(12:00)/AP<</N 1003 0 R>>/Rect[200 684 260 697]>>]'
  expect(await read(`BT ${text} ET`, answer)).toContain('Lunch\t12:00')
})

it('a typed answer leaves the next question alone, over which its empty box reaches', async () => {
  const answer = '/Annots[<</Subtype/FreeText/Contents(12)/AP<</N 1003 0 R>>/Rect[115 696 220 712]>>]'
  expect(await read(`BT ${write(72, 700, 'Days:')} ${write(160, 700, 'Nights:')} ET`, answer)).toEqual([
    'Days:\t12\tNights:',
  ])
})

it('what was typed into a gap of dots stays with its line', async () => {
  const lines = [`Mr ${'.'.repeat(99)} and`, `Mrs ${'.'.repeat(99)} live`, 'in this house.']
  const text = lines.map((line, row) => write(72, 700 - 14 * row, line)).join(' ')
  const names = [700, 686].map(
    (y) => `<</Subtype/FreeText/Contents(A ${y})/AP<</N 1003 0 R>>/Rect[150 ${y - 2} 190 ${y + 10}]>>`,
  )
  const [first, second, last] = lines
  expect(await read(`BT ${text} ET`, `/Annots[${names.join('')}]`)).toEqual([first, 'A 700', second, 'A 686', last])
})

it.each([
  ['beneath the small label of a low box', `/F1 7 Tf 1 0 0 1 72 700 Tm (Surname) Tj`, 690],
  ['on dots with blanks between them', write(72, 690, `Surname ${'. '.repeat(30)}`), 688],
  ['on dashes', write(72, 690, `Surname ${'-'.repeat(30)}`), 688],
  [
    'a little above its line',
    `${write(20, 690, 'Surname')} ${write(72, 690, '_'.repeat(20))} ${write(300, 690, 'Town')}`,
    697,
  ],
  [
    'close above the next question',
    `${write(72, 700, 'Surname')} ${write(72, 678, 'Whoever')} ${write(72, 667, 'lives here')}`,
    685,
  ],
])('what was typed %s is the answer to what stands before it', async (_name, text, y) => {
  const answer = `/Annots[<</Subtype/FreeText/Contents(Miller)/DA(/F1 12 Tf)/AP<</N 1003 0 R>>/Rect[80 ${y} 180 ${y + 13}]>>]`
  const [question, answered] = await read(`BT ${text} ET`, answer)
  expect(question).toMatch(/^Surname/)
  expect(answered).toBe('Miller')
})

it('what was typed in two lines, over the next label, answers none but its own', async () => {
  const labels = [700, 681].map((y) => `/F1 7 Tf 1 0 0 1 72 ${y} Tm (Label ${y}) Tj`).join(' ')
  const answer =
    '/Annots[<</Subtype/FreeText/Contents(12 Lime Street)/DA(/F1 12 Tf)/AP<</N 1003 0 R>>/Rect[80 682 120 698]>>]'
  expect(await read(`BT ${labels} ET`, answer)).toEqual(['Label 700', 'handwriting', 'Label 681'])
})

it('what was typed beneath its label answers that one, though it touches the next', async () => {
  const labels = [write(72, 700, 'City'), write(200, 700, 'State'), write(72, 676, 'Country')].join(' ')
  const answer = '/Annots[<</Subtype/FreeText/Contents(NY)/DA(/F1 12 Tf)/AP<</N 1003 0 R>>/Rect[198 679 278 693]>>]'
  expect(await read(`BT ${labels.replaceAll('12 Tf', '7 Tf')} ET`, answer)).toEqual(['City\tState', 'NY', 'Country'])
})

it('fields stay in a row beneath their labels, though they touch those', async () => {
  const places = [72, 200, 300]
  const fields = places.map((x) => `<</Subtype/Widget/FT/Tx/V(${x})/Rect[${x} 684 ${x + 80} 700]>>`)
  const text = places.map((x) => write(x, 700, `Label ${x}`)).join(' ')
  expect(await read(`BT ${text} ET`, `/Annots[${fields.join('')}]`)).toEqual([
    'Label 72\tLabel 200\tLabel 300',
    '72\t200\t300',
  ])
})

it('a timetable stays as it stands once somebody has written into its boxes', async () => {
  const drawn = '100 600 35 40 re f 140 600 35 70 re f'
  const note = '/Annots[<</Subtype/FreeText/Contents(Test!)/AP<</N 1003 0 R>>/Rect[142 640 172 652]>>]'
  expect(await read(`${drawn} BT ${write(107, 610, 'Maths')} ${write(147, 610, 'Music')} ET`, note)).toEqual([1])
})

it('typed notes bring no ends of the lines between them', async () => {
  const short = 'These words end before the first of both notes.'
  const long = `${short} ${short}`
  const text = [write(72, 700, short), write(72, 600, long), write(72, 500, short)].join(' ')
  const notes = [700, 500].map(
    (y) => `<</Subtype/FreeText/Contents(Why?)/AP<</N 1003 0 R>>/Rect[200 ${y - 60} 460 ${y + 12}]>>`,
  )
  expect(await read(`BT ${text} ET`, `/Annots[${notes.join('')}]`)).toEqual([short, 1, long, short, 1])
})

it('the signs of a list stand before its items', async () => {
  const items = `${write(90, 700, 'The first one')} ${write(90, 640, 'Another one')}`
  const signs = `${write(72, 700, '1.')} ${write(72, 640, '2.')}`
  expect(await read(`BT ${items} ${signs} ET`)).toEqual(['1.\tThe first one', '2.\tAnother one'])
})

it('an item goes on below its text, though its number stands far from it', async () => {
  const item = `${write(72, 700, '1.')} ${write(110, 700, 'Whoever wants to be a member of the society shall write to the')}`
  expect(await read(`BT ${item} ${write(110, 686, 'Board. It answers within a month.')} ET`)).toEqual([
    '1.\tWhoever wants to be a member of the society shall write to the Board. It answers within a month.',
  ])
})

const STROKE = '/Subtype/Ink/Rect[74 692 90 712]'
const [MARRIED, SINGLE] = [write(90, 700, 'Married'), write(90, 685, 'Single')]
const DRAWN = `${box(76, 699)} ${box(76, 684)} BT ${MARRIED} ${SINGLE} ET`
const PRINTED = `BT /W 12 Tf 1 0 0 1 76 700 Tm (o) Tj ${MARRIED} /W 12 Tf 1 0 0 1 76 685 Tm (o) Tj ${SINGLE} ET`

it.each([
  ['a stroke', STROKE, DRAWN, '☐ Single'],
  ['a stroke', STROKE, PRINTED, '□ Single'],
  ['a cross', '/Subtype/FreeText/Contents(x)/Rect[74 692 160 712]', DRAWN, '☐ Single'],
])(
  'only the box on which %s lies is ticked by it, though it touches another one',
  async (_name, mark, boxes, other) => {
    expect(await read(boxes, `/Annots[<<${mark}>>]`)).toEqual(['☒ Married', other])
  },
)

it('the tick of a field is seen in its printed box, and nowhere else', async () => {
  expect(await read(`${PRINTED} BT ${write(75, 700, 'X')} ET`)).toEqual(['☒ Married', '□ Single'])
})

it('a signature lies on its line, and a sketch beneath the text has room of its own', async () => {
  const strokes = ['140 694 220 720', '150 710 180 714', '72 600 130 699', '72 300 130 400'].map(
    (place) => `<</Subtype/Ink/Rect[${place}]>>`,
  )
  const text = `${write(72, 720, 'I agree.')} ${write(72, 700, 'Signature: ____________________')}`
  expect(await read(`BT ${text} ET`, `/Annots[${strokes.join('')}]`)).toEqual([
    'I agree.',
    'handwriting',
    'Signature: ____________________',
    1,
  ])
})

it('a price that is written after a whole cell stands beside its first line', async () => {
  const cells = [write(72, 700, 'Rent'), write(400, 700, '90.00'), write(72, 680, 'Fee'), write(72, 650, 'Each year:')]
  expect(await read(`BT ${cells.join(' ')} ${write(400, 680, '80.00')} ET`)).toEqual([
    'Rent\t90.00',
    'Fee\t80.00',
    'Each year:',
  ])
})

it('lines to sign on stay side by side, though one lies a little higher', async () => {
  const lines = '72 702 140 .8 re f 342 702.8 140 .8 re f'
  const blocks = await read(`${lines} BT ${write(72, 690, 'Date')} ${write(342, 690, 'Signature')} ET`)
  expect(blocks).toEqual([expect.stringMatching(/^_+\t_+$/), 'Date\tSignature'])
})
