import { expect, it } from 'vitest'
import { rotationMatrix } from '@/core/geometry/matrices'
import { rectToQuad, transformQuad } from '@/core/geometry/quads'
import { joinSelectedText } from './copied-text'

/** Five units a letter, ten a line. "|" ends a piece of text, and blanks move the next one to the right. */
function selected(page: string, turn = 0) {
  return page.split('\n').flatMap((line, row) =>
    Array.from(line.matchAll(/[^ |]+( [^ |]+)*/g), ({ 0: text, index }) => {
      const box = { left: index * 5, top: -row * 12, right: (index + text.length) * 5, bottom: -row * 12 - 10 }
      return { ...transformQuad(rectToQuad(box), rotationMatrix(turn)), text: `${text}\n` }
    }),
  )
}

const TIMETABLE = `
Lessons of class 5
Time    Monday    Tuesday   Friday
8:00    Maths               Music
9:00              French    Sports
                            outside
10:00   Physics             Art`.slice(1)

it.each([0, Math.PI / 2, Math.PI])('puts each cell of a table into its column, on a page turned by %d', (turn) => {
  expect(joinSelectedText(selected(TIMETABLE, turn)).split('\n')).toEqual([
    'Lessons of class 5',
    'Time\tMonday\tTuesday\tFriday',
    '8:00\tMaths\t\tMusic',
    '9:00\t\tFrench\tSports',
    '\t\t\toutside',
    '10:00\tPhysics\t\tArt',
    '',
  ])
})

it('parts figures that were read as one line, and joins the lines of a cell', () => {
  const [head = '', ...others] = ['Size   2019   2020   Note', 'A      1.5    2.5    old', 'B      1.75 2.25     new']
  const rows = selected([head, ...others].join('\n'))
  const wrapped = selected('\n\n\nD\nor E   3.5    4.5    new')
  const [first, second, ...cells] = wrapped
  const raised = cells.map((cell) => ({ ...cell, ...transformQuad(cell, [1, 0, 0, 1, 0, 12]) }))
  expect(joinSelectedText([...rows, ...(first && second ? [first, second] : []), ...raised])).toBe(
    'Size\t2019\t2020\tNote\nA\t1.5\t2.5\told\nB\t1.75\t2.25\tnew\nD or E\t3.5\t4.5\tnew\n',
  )
})

it('joins the lines of a cell in a row that is copied alone', () => {
  const [door, count, price, oak] = selected('Door     4     80.00\nof oak')
  const row = [door, oak, count, price].flatMap((piece) => piece ?? [])
  expect(joinSelectedText(row)).toBe('Door of oak\t4\t80.00\n')
})

it.each([
  ['one row of a table', 'Ashby      8      5', 'Ashby\t8\t5\n'],
  [
    'lessons that were read as one line',
    'Monday  Tuesday  Friday\nSwimming Physics Art\nMusic   Art      Maths',
    'Monday\tTuesday\tFriday\nSwimming\tPhysics\tArt\nMusic\tArt\tMaths\n',
  ],
  [
    'an entry that reaches up to its amount',
    'Rent              1,800\nHeating           1,120\nWater and cleaning 950\nInsurance of cars   60',
    'Rent\t1,800\nHeating\t1,120\nWater and cleaning\t950\nInsurance of cars\t60\n',
  ],
  [
    'an entry that stands in the middle of its column, and reaches up to its number',
    '    Pens     12  8.00\n  Desk lamps 34  6.00\n    Ink       5  7.00',
    'Pens\t12\t8.00\nDesk lamps\t34\t6.00\nInk\t5\t7.00\n',
  ],
  [
    'entries that end below each other, and reach up to their numbers',
    'Plans of the old house  1  9.00\n            Desk lamps 34  6.00\n          Boxes of ink  5  7.00',
    'Plans of the old house\t1\t9.00\nDesk lamps\t34\t6.00\nBoxes of ink\t5\t7.00\n',
  ],
  [
    'the label of a sum that ends with a number below the pieces',
    'Pens               12  8.00\nLamps of the hall   3  6.00\nChairs              5  7.00\n     Total of floor 2  9.00',
    'Pens\t12\t8.00\nLamps of the hall\t3\t6.00\nChairs\t5\t7.00\nTotal of floor 2\t\t9.00\n',
  ],
  [
    'the rate of a tax, which belongs to the amount beside it',
    'Item   Pieces  Price   Sum\nPens       12   1.00  12.00\nInk         3   5.00  15.00\n          VAT at 19%   5.13',
    'Item\tPieces\tPrice\tSum\nPens\t12\t1.00\t12.00\nInk\t3\t5.00\t15.00\n\tVAT at 19%\t\t5.13\n',
  ],
  [
    'an entry before a figure with a blank',
    'Rent              1,800\nHeating           1,120\nPlans of the roof 2 654\nInsurance of cars    60',
    'Rent\t1,800\nHeating\t1,120\nPlans of the roof 2 654\nInsurance of cars\t60\n',
  ],
  [
    'figures with blanks that were read as one line',
    'Rent  9 500 €  8 250 €\nHeat  12 500 € 11 200 €',
    'Rent\t9 500 €\t8 250 €\nHeat\t12 500 €\t11 200 €\n',
  ],
  [
    'many figures before a word at once',
    `Votes  ${'12345 '.repeat(20)}all\nPens   7      8\nPaper  9      5`,
    `Votes\t${'12345 '.repeat(20)}all\nPens\t7\t8\nPaper\t9\t5\n`,
  ],
  [
    'headings over two columns',
    'Item  Net sales    All costs\n      2019  2020   2019  2020\nPens  100   200    300   400',
    'Item\tNet sales\t\tAll costs\n\t2019\t2020\t2019\t2020\nPens\t100\t200\t300\t400\n',
  ],
  [
    'headings that end before their figures begin',
    'Answer  %        Count\nYes         63%     24\nNo           5%      2',
    'Answer\t%\tCount\nYes\t63%\t24\nNo\t5%\t2\n',
  ],
  [
    'a table of figures whose rows were read as one line',
    'z     0.00   0.01   0.02\n0.0   0.5000 0.5040 0.5080\n0.1   0.5398 0.5438 0.5478',
    'z\t0.00\t0.01\t0.02\n0.0\t0.5000\t0.5040\t0.5080\n0.1\t0.5398\t0.5438\t0.5478\n',
  ],
  [
    'a heading over several columns that stands above one of them',
    'Item         Year\n      Plan          Actual\nPens         120    2401\nInk            3      90',
    'Item\tYear\n\tPlan\tActual\nPens\t120\t2401\nInk\t3\t90\n',
  ],
  [
    'prices that were read as one line with the figures before them',
    'Item  Qty   Price   Left\nPens   120 1.200 €  35 €\nInk    3     45 €    1 €',
    'Item\tQty\tPrice\tLeft\nPens\t120\t1.200 €\t35 €\nInk\t3\t45 €\t1 €\n',
  ],
  ['the rows of a price list', 'Bread      2.50\nMilk       1.20', 'Bread\t2.50\nMilk\t1.20\n'],
])('copies %s', (_, page, copied) => expect(joinSelectedText(selected(page))).toBe(copied))

it('copies the rows of coordinates that were drawn column by column', () => {
  const cells = selected('P1   7.1   9.5\nP2   7.3   9.4\nP3   7.2   9.8')
  const inColumns = [0, 1, 2].flatMap((column) => cells.filter((_, index) => index % 3 === column))
  expect(joinSelectedText(inColumns)).toBe('P1\t7.1\t9.5\nP2\t7.3\t9.4\nP3\t7.2\t9.8\n')
})

it.each([
  ['a heading', '1.2    Rent'],
  ['a list', '1.   The flat\n2.   The rent\n3.   The deposit'],
  ['contents', '1   Rent      2\n2   Deposit   5\n3   Repairs   5'],
  ['contents with leaders', 'Rent     . . . . . 2\nDeposit  . . . . . 1\nRepairs  . . . . . 5'],
  ['formulas with their numbers', 'a = b     (1)\nc = d     (2)\ne = f     (3)'],
  ['a diagram', 'Σ𝐵𝑗    CP    𝐻Z\nΣ𝐻𝑗    𝑆     𝑇𝑈'],
  ['lists side by side', '• Uses bits     • Uses qubits\n• Is quick      • Is quicker\n• Is here       • Is new'],
  ['the blanks of a form', 'Name  ________  Date  ______\nTown  ________  Sign  ______'],
  ['columns of text', Array(4).fill('the tenant pays the rent on    the first day of each month,').join('\n')],
])('copies %s line by line', (_, page) => {
  const pieces = selected(page)
  expect(joinSelectedText(pieces)).toBe(pieces.map(({ text }) => text).join(''))
})
