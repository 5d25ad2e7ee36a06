/*
 * Measures the engine directly in Node, without a worker or a browser: reading text, merging,
 * saving and compressing generated files. Most figures prepare their file first and pass only the
 * work itself to `timeOfOne`. The last one reads the peak of the whole process, so it must stay
 * behind the others.
 */
import { EngineDocument } from '@/engine/document'
import { loadNodeEngine } from '@/engine/node-engine'
import { readPageCharacters } from '@/engine/page-characters'
import { samplePdf } from '@/engine/sample-pdf'
import { createDocumentCompressed } from '@/pdf-worker/generators'
import { figure } from './figure'

const words = 'the plan shows every wall and door of the second floor as measured in spring'.split(' ')

const textPage = (page: number) => {
  // Picks from 15 words by position: page 0, row 0 begins with words 0, 3 and 6, "the every door".
  // The page number shifts the choice, so neighbouring pages differ.
  const line = (row: number) =>
    Array.from({ length: 12 }, (_, i) => words[(page + row * 5 + i * 3) % words.length]).join(' ')
  return {
    content: `BT /F1 9 Tf 11 TL 30 800 Td\n${Array.from({ length: 50 }, (_, row) => `(${line(row)}) '`).join('\n')}\nET`,
  }
}
const textFile = (pages: number) =>
  samplePdf(
    Array.from({ length: pages }, (_, page) => textPage(page)),
    { inherited: '/MediaBox[0 0 595 842]' },
  )

/**
 * The engine has to be loaded before a document can be opened.
 */
async function open(pages: number): Promise<EngineDocument> {
  await loadNodeEngine()
  return EngineDocument.open(textFile(pages))
}

async function timeOfOne(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

async function merge(): Promise<void> {
  const target = await EngineDocument.create()
  for (let file = 0; file < 10; file++) {
    // Making and opening the source files is part of the measured time here.
    const source = await open(100)
    target.insertPages(target.pageCount, source.pages)
    // Sources are closed before the target is saved, so inserted pages must not depend on their
    // source any more.
    source.close()
  }
  target.save()
}

figure('engine: every letter of 500 pages', {
  unit: 'ms',
  limit: 3000,
  measure: async () => {
    const document = await open(500)
    // Runs over all pages inside the clock; the file was made and opened before it.
    const time = await timeOfOne(() => document.pages.map((page) => readPageCharacters(page).length))
    document.close()
    return time
  },
})
figure('engine: merge 10 files of 100 pages', { unit: 'ms', limit: 1000, measure: () => timeOfOne(merge) })
figure('engine: save 2,000 pages anew', {
  unit: 'ms',
  limit: 600,
  measure: async () => {
    const document = await open(2000)
    return timeOfOne(() => document.save())
  },
})
figure('PDF tools: compress 2,000 pages of text', {
  unit: 'ms',
  limit: 1000,
  measure: async () => {
    await loadNodeEngine()
    const file = new File([textFile(2000)], 'text.pdf')
    return timeOfOne(() => createDocumentCompressed({ file, title: file.name, level: 2 }))
  },
})
figure('engine: memory at the peak of all this', {
  unit: 'MB',
  limit: 700,
  // Node gives the peak in kilobytes since the process began, so the division makes megabytes.
  measure: () => process.resourceUsage().maxRSS / 1024,
})
