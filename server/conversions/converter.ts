import { copyFile, readFile, writeFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { createFairQueue } from '../files/fair-queue'
import { ApiFailure } from '../http/failures'
import type { Plotter } from './drawings/plotter'
import type { PdfReader, PdfSummary } from './pdf-reader'
import { findSeparator, settleEncoding } from './plain-text'
import { foundPrograms, type Program, runArchiving, runOffice, withFolder } from './programs'
import { settlePictures } from './rich-text'

const PDF = 'application/pdf'
const WORD = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

/** What has to be on the machine */
type Need = Program | 'nothing'

const NAMES: Readonly<Record<Need, string>> = {
  office: 'LibreOffice',
  ghostscript: 'Ghostscript',
  nothing: '',
}

const TO_PDF: Readonly<Record<string, Need>> = {
  ...{ doc: 'office', docx: 'office', word: 'office', rtf: 'office', txt: 'office', html: 'office', csv: 'office' },
  dwg: 'nothing',
}
const FROM_PDF: Readonly<Record<string, { readonly need: Need; readonly type: string }>> = {
  docx: { need: 'office', type: WORD },
  rtf: { need: 'office', type: 'application/rtf' },
  txt: { need: 'nothing', type: 'text/plain; charset=utf-8' },
  html: { need: 'nothing', type: 'text/html; charset=utf-8' },
  pdfa: { need: 'ghostscript', type: PDF },
}

/** By the names that the application's tools have: "docx-to-pdf" */
const NEEDS = new Map<string, Need>([
  ...Object.entries(TO_PDF).map(([from, need]) => [`${from}-to-pdf`, need] as const),
  ...Object.entries(FROM_PDF).map(([to, { need }]) => [`pdf-to-${to}`, need] as const),
])

const isSameSize = (a: PdfSummary[number], b: PdfSummary[number] | undefined) =>
  b !== undefined && Math.abs(a.width - b.width) < 2 && Math.abs(a.height - b.height) < 2

/** As many pages as before, of the same size, and none of them has lost what it showed. */
const isWhole = (before: PdfSummary, after: PdfSummary) =>
  before.length === after.length &&
  before.every((page, index) => isSameSize(page, after[index]) && (page.isBlank || !after[index]?.isBlank))

/** For all steps together: somebody else may wait for their turn. In milliseconds */
const LONGEST = 120_000
const FOR_EACH_PAGE = 2_000
const LONGEST_OF_ALL = 600_000

/** Of letters, where pages have no room on one */
const SMALLER = [0.95, 0.88, 0.8]
/** In milliseconds. The smaller ones together may take three times as long: a page more is better than waiting. */
const LONGEST_TRY = 30_000

/** For each column, its number and "text": else "00123" becomes 123, and "3/4" a date. Wider tables have no use on paper. */
const ALL_AS_TEXT = Array.from({ length: 1024 }, (_, column) => `${column + 1}/2`).join('/')

/** How the office program has to read a file that doesn't say it by itself */
async function findReader(path: string): Promise<string | undefined> {
  if (!/\.(txt|csv|html)$/.test(path)) return undefined
  const text = await settleEncoding(path)
  // The usual reader of web pages loses what stands before the first heading, and the heading.
  if (path.endsWith('.html')) return 'HTML (StarWriter)'
  // 34: cells may stand in quotes; 76: UTF-8; 1: from the first line on
  return path.endsWith('.csv')
    ? `Text - txt - csv (StarCalc):${findSeparator(text).charCodeAt(0)},34,76,1,${ALL_AS_TEXT}`
    : undefined
}

/** What tables are called here: the office program writes that above each of their pages. */
const NO_NAME = '\u00a0'
/** Of a table, on one page. If there are more pages, some columns stand on pages of their own. */
const MOST_ROWS = 53

/** Wide tables lie on their side, in letters small enough for all columns. */
const WIDE = [
  ...['fo:page-width="297mm"', 'fo:page-height="210mm"', 'style:print-orientation="landscape"'],
  ...['style:scale-to-X="1"', 'style:scale-to-Y="0"'],
].join(' ')

/** Makes PDFs of other files, and other files of PDFs. What comes out is looked at before it is handed out. */
export async function createConverter(reader: PdfReader, plotter: Plotter) {
  const has = { ...(await foundPrograms), nothing: true }
  const inTurn = createFairQueue({ most: 2, share: 1 })

  async function fitColumns(folder: string, file: string, end: AbortSignal, format?: string): Promise<void> {
    await runOffice(folder, [file], 'fods', end, format)
    const path = join(folder, 'files', `${NO_NAME}.fods`)
    const table = await readFile(path, 'utf8')
    await writeFile(path, table.replace('<style:page-layout-properties ', `$&${WIDE} `))
    await runOffice(folder, [basename(path)], 'pdf', end)
  }

  async function toPdf(folder: string, file: string, end: AbortSignal): Promise<string> {
    const source = join(folder, 'files', file)
    const format = await findReader(source)
    await runOffice(folder, [file], 'pdf', end, format)
    const made = source.replace(/\w+$/, 'pdf')
    const { length } = await reader.summarize(made, end)
    if (length === 0) throw new Error('Nothing came out.')
    if (file.endsWith('.csv') && length > 1) {
      const rows = (await readFile(source, 'utf8')).split('\n').length
      if (length > Math.ceil(rows / MOST_ROWS)) await fitColumns(folder, file, end, format)
    }
    return made
  }

  /** The same document with letters of several sizes, and how many pages each has */
  async function writeScaled(folder: string, source: string, to: string, scales: readonly number[], end: AbortSignal) {
    const filter = to === 'rtf' ? 'rtf:Rich Text Format' : 'docx:MS Word 2007 XML'
    const places = scales.map((scale) => join(folder, 'files', `text${scale * 100}`))
    const filesOf = (kind: string) => places.map((place) => `${basename(place)}.${kind}`)
    for (const [index, scale] of scales.entries())
      await writeFile(`${places[index]}.fodt`, await reader.writeOffice(source, scale, end))
    await runOffice(folder, filesOf('fodt'), filter, end)
    if (to === 'rtf') for (const place of places) await settlePictures(`${place}.rtf`)
    await runOffice(folder, filesOf(to), 'pdf', end)
    const tries: { readonly made: string; readonly pages: PdfSummary }[] = []
    for (const place of places)
      tries.push({ made: `${place}.${to}`, pages: await reader.summarize(`${place}.pdf`, end) })
    return tries
  }

  async function toOffice(folder: string, source: string, to: string, end: AbortSignal): Promise<string> {
    const before = await reader.summarize(source, end)
    const begun = Date.now()
    const tries = await writeScaled(folder, source, to, [1], end)
    if (tries.some(({ pages }) => pages.length > before.length) && Date.now() < begun + LONGEST_TRY)
      // Where these fail, or their time is over, there is still the first one.
      tries.push(...(await writeScaled(folder, source, to, SMALLER, end).catch(() => [])))
    // Smaller letters that save no page would only be harder to read.
    const best = tries.reduce((one, next) => (next.pages.length < one.pages.length ? next : one))
    if (best.pages.length < before.length || (best.pages[0]?.isBlank && !before[0]?.isBlank))
      throw new Error('Pages are missing.')
    return best.made
  }

  async function toArchive(folder: string, source: string, end: AbortSignal): Promise<string> {
    const made = join(folder, 'files', 'archive.pdf')
    const before = await reader.prepareArchiving(source, end)
    await runArchiving(folder, 'source.pdf', 'archive.pdf', end)
    if (!isWhole(before, await reader.summarize(made, end))) throw new Error('Pages are missing.')
    return made
  }

  async function fromPdf(folder: string, source: string, to: string, end: AbortSignal): Promise<string | Buffer> {
    if (to === 'pdfa') return toArchive(folder, source, end)
    if (to !== 'txt' && to !== 'html') return toOffice(folder, source, to, end)
    const text = await reader.write(source, to, end)
    if (to === 'txt' && !text.trim()) throw new ApiFailure(422, { errorMessage: 'It holds no text, only pictures.' })
    return Buffer.from(text)
  }

  return {
    /** What nobody should begin with here, and why */
    missing: Object.fromEntries([...NEEDS].flatMap(([name, need]) => (has[need] ? [] : [[name, NAMES[need]]]))),
    can(from: string, to: string) {
      const need = NEEDS.get(`${from}-to-${to}`)
      return need !== undefined && has[need]
    },

    /** Goes on only while somebody listens: others wait for their turn. */
    async convert(path: string, from: string, to: string, person: string, listening: AbortSignal) {
      const work = async () => {
        listening.throwIfAborted()
        return withFolder(async (folder) => {
          const name = `${from === 'csv' ? NO_NAME : 'source'}.${from === 'word' ? 'doc' : from}`
          const source = join(folder, 'files', name)
          await copyFile(path, source)
          const pages = to === 'pdf' ? 0 : ((await reader.checkOpening(source)) ?? 0)
          const longest = Math.min(LONGEST_OF_ALL, LONGEST + pages * FOR_EACH_PAGE)
          const limit = AbortSignal.timeout(longest)
          // Node.js 20 forgets a limit that only "any" has heard of, and it never comes.
          limit.addEventListener('abort', () => undefined)
          const end = AbortSignal.any([listening, limit])
          if (from === 'dwg') return plotter.plot(source, end)
          const made = await (to === 'pdf' ? toPdf(folder, name, end) : fromPdf(folder, source, to, end))
          return typeof made === 'string' ? readFile(made) : made
        })
      }
      return { bytes: await inTurn(person, work), type: FROM_PDF[to]?.type ?? PDF }
    },
  }
}

export type Converter = Awaited<ReturnType<typeof createConverter>>
