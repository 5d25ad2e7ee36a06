import { type SamplePage, samplePdf } from '@/engine/sample-pdf'

const WORDS = 'the plan shows every wall and door of the second floor as it was measured in spring'.split(' ')

/** A page of text, with its number large at the top */
function textPage(number: number, { entries = '', rows = 58 } = {}): SamplePage {
  const lines = Array.from({ length: rows }, (_, row) => {
    const words = Array.from({ length: 21 }, (_, i) => WORDS[(number * 7 + row * 5 + i * 3) % WORDS.length])
    return `1 0 0 1 60 ${740 - row * 11.8} Tm (${words.join(' ')}) Tj`
  })
  const title = `BT /F1 30 Tf 1 0 0 1 60 770 Tm (Page ${number}) Tj ET`
  return { content: `${title} BT /F1 9 Tf ${lines.join('\n')} ET`, entries }
}

const A4 = '/MediaBox[0 0 595 842]'

export const sampleBook = (pages: number) =>
  samplePdf(
    // A very long one is half a gigabyte otherwise.
    Array.from({ length: pages }, (_, index) => textPage(index + 1, { rows: pages > 5000 ? 5 : 58 })),
    { inherited: A4 },
  )

/** Pages that lie on their side or head, show only a part of themselves, or are wider than any screen */
export const sampleOddPages = () =>
  samplePdf(
    [
      textPage(1),
      textPage(2, { entries: '/Rotate 90' }),
      textPage(3, { entries: '/Rotate 180' }),
      textPage(4, { entries: '/Rotate 270/CropBox[40 400 400 820]' }),
      textPage(5, { entries: '/CropBox[40 600 300 820]' }),
      textPage(6, { entries: '/MediaBox[-200 -100 2400 842]' }),
      textPage(7, { entries: '/MediaBox[0 0 300 842]' }),
      textPage(8),
    ],
    { inherited: A4 },
  )

/** An A0 sheet with so many short lines, as drawing programs write plans */
export function samplePlan(segments: number) {
  const [width, height] = [3370, 2384]
  const columns = Math.ceil(Math.sqrt((segments / 4) * (width / height)))
  const step = width / columns
  const rooms = Array.from({ length: Math.ceil(segments / 4) }, (_, index) => {
    const x = (index % columns) * step + step * 0.1
    const y = Math.floor(index / columns) * step + step * 0.1
    const [right, top] = [x + step * (0.4 + ((index * 37) % 40) / 100), y + step * (0.4 + ((index * 53) % 40) / 100)]
    const [a, b, c, d] = [x, y, right, top].map((value) => value.toFixed(2))
    return `${a} ${b} m ${c} ${b} l ${c} ${d} l ${a} ${d} l ${c} ${b} l S`
  })
  const labels = Array.from({ length: 200 }, (_, index) => {
    const [x, y] = [(index % 20) * 165 + 20, Math.floor(index / 20) * 235 + 30]
    return `1 0 0 1 ${x} ${y} Tm (Room ${index + 1}) Tj`
  })
  const content = `0.4 w 0.1 0.2 0.4 RG ${rooms.join('\n')}\nBT /F1 14 Tf 0.8 0.1 0.1 rg ${labels.join('\n')} ET`
  return samplePdf([{ content }], { inherited: `/MediaBox[0 0 ${width} ${height}]` })
}
