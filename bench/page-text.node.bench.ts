/*
 * Measures text extraction, search, snapping and merging in Node, on PDF files written in memory.
 * Files are built and opened before the clock starts, so the times cover only the work named.
 * Figures depend on their order: the second search and the later snapping requests reuse the
 * document their predecessor left in a module variable, and the memory figure comes last to cover
 * what ran before it.
 */
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { samplePdf } from '@/engine/sample-pdf'
import { createDocumentFromMerge } from '@/pdf-worker/generators'
import { searchPage } from '@/pdf-worker/page-search'
import { getPageText } from '@/pdf-worker/page-text'
import { findPageCorners, snapToPagePoints } from '@/pdf-worker/snapping'
import { figure, timeOf } from './figure'

const words = 'the plan shows every wall and door of the second floor as measured in spring'.split(' ')
const inherited = '/MediaBox[0 0 595 842]'

/** Fifty lines of twelve words; one word of each page is found nowhere else. */
function textPage(page: number) {
  const line = (row: number) =>
    Array.from({ length: 12 }, (_, i) => words[(page + row * 5 + i * 3) % words.length]).join(' ')
  const lines = Array.from({ length: 50 }, (_, row) => `(${line(row)}) '`)
  // The quote operator moves down by the leading of 11 and then shows its text, so the 51 lines
  // run from 789 down to 239 and stay on the page. No word contains a bracket, which would need
  // escaping in a PDF string.
  return { content: `BT /F1 9 Tf 11 TL 30 800 Td (sheet${page}) '\n${lines.join('\n')}\nET` }
}

const textFile = (pages: number) =>
  samplePdf(
    Array.from({ length: pages }, (_, page) => textPage(page)),
    { inherited },
  )

/** A book as office programs write it: each of its lines is a part of its own, right below the document. */
function taggedFile(pages: number) {
  const partOf = (page: number, line: number) => 1_000_000 + page * 100 + line
  const lines = Array.from({ length: pages }, (_, page) =>
    Array.from({ length: 50 }, (_, line) => ({ page, line, number: partOf(page, line) })),
  )
  const namesOf = (parts: readonly { readonly number: number }[]) =>
    parts.map(({ number }) => `${number} 0 R`).join(' ')
  const parts = lines.flat().map(({ page, line, number }) => {
    const type = line ? 'P' : 'H1'
    return [number, `<</S/${type}/P 1001 0 R/Pg ${100_000 + page * 2} 0 R/K ${line}>>`] as const
  })
  const tagged = (page: number) => {
    // Counts afresh on each page. The line with the sheet name matches first, gets 0 and is
    // thereby the heading.
    let line = 0
    const content = textPage(page).content.replace(/\(.*\) '/g, (text) => `/P<</MCID ${line++}>>BDC ${text} EMC`)
    // This number is the key under which the parent tree below lists the parts of the page, in the
    // order of their marks.
    return { content, entries: `/StructParents ${page}` }
  }
  return samplePdf(
    lines.map((_, page) => tagged(page)),
    {
      inherited,
      catalog: '/StructTreeRoot 1000 0 R',
      objects: {
        1000: `<</K 1001 0 R/ParentTree<</Nums[${lines.map((own, page) => `${page}[${namesOf(own)}]`).join('')}]>>>>`,
        1001: `<</S/Document/P 1000 0 R/K[${namesOf(lines.flat())}]>>`,
        ...Object.fromEntries(parts),
      },
    },
  )
}

async function open(file: Uint8Array<ArrayBuffer>): Promise<EngineDocument> {
  await loadNodeEngine()
  return EngineDocument.open(file)
}

const search = (document: EngineDocument, query: string) => {
  for (let page = 0; page < document.pageCount; page++) searchPage(document, page, query)
}

figure('page text: 500 pages', {
  unit: 'ms',
  limit: 5000,
  measure: async () => {
    const document = await open(textFile(500))
    return timeOf(() => document.pages.map((_, index) => getPageText(document, index).rects.length), 1)
  },
})

figure('page text: 500 pages of a book with headings', {
  unit: 'ms',
  limit: 5000,
  measure: async () => {
    const document = await open(taggedFile(500))
    return timeOf(() => document.pages.map((_, index) => getPageText(document, index).rects.length), 1)
  },
})

/**
 * Handed from the first search to the next, which must run later: while this is undefined, its
 * callback searches nothing.
 */
let searched: EngineDocument | undefined
figure('search: 500 pages for the first time', {
  unit: 'ms',
  limit: 4000,
  measure: async () => {
    const document = await open(textFile(500))
    searched = document
    return timeOf(() => search(document, 'sheet4'), 1)
  },
})
figure('search: the same pages for a longer word', {
  unit: 'ms',
  limit: 200,
  measure: () => timeOf(() => searched && search(searched, 'sheet42'), 1),
})

/** A dense plan: 160,000 lines. */
const plan = () =>
  samplePdf(
    [
      {
        content: Array.from({ length: 160_000 }, (_, i) => {
          const [x, y] = [(i * 37.7) % 590, (i * 91.3) % 830]
          return `${x.toFixed(2)} ${y.toFixed(2)} m ${(x + 3).toFixed(2)} ${(y + (i % 9)).toFixed(2)} l S`
        }).join('\n'),
      },
    ],
    { inherited },
  )

let drawing: EngineDocument | undefined
const bounds = { left: 0, top: 0, right: 595, bottom: 842 }
/**
 * One step per unit of x, each asking for a snap and for corners as the pair of points moves
 * right. Steps 0 to 1 make the first request, 1 to 101 the hundred that follow on the same
 * document.
 */
const drag = (document: EngineDocument, from: number, to: number) => {
  for (let x = from; x < to; x++) {
    const points = [
      { x: 100 + x, y: 300 },
      { x: 150 + x, y: 380 },
    ]
    snapToPagePoints(document, 0, points, 'plan', 16, bounds, 12)
    findPageCorners(document, 0, points, 'plan', 9)
  }
}
figure('snapping: the first request on a dense plan', {
  unit: 'ms',
  limit: 600,
  measure: async () => {
    const document = await open(plan())
    drawing = document
    return timeOf(() => drag(document, 0, 1), 1)
  },
})
figure('snapping: 100 further requests of the drag', {
  unit: 'ms',
  limit: 50,
  measure: () => timeOf(() => drawing && drag(drawing, 1, 101), 1),
})

figure('merge: 10 files of 100 pages', {
  unit: 'ms',
  limit: 1500,
  measure: async () => {
    await loadNodeEngine()
    // Engine and files are ready before the clock starts, which leaves the merging of 1,000 pages.
    const files = Array.from({ length: 10 }, (_, index) => new File([textFile(100)], `${index}.pdf`))
    const start = performance.now()
    await createDocumentFromMerge({ title: 'all.pdf', files })
    return performance.now() - start
  },
})
figure('text, search, snapping and merging: memory at the peak', {
  unit: 'MB',
  limit: 900,
  // Node reports this in kilobytes. It is the highest value since the process started and never
  // falls.
  measure: () => process.resourceUsage().maxRSS / 1024,
})
