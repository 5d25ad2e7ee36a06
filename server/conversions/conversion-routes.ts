import { execFile } from 'node:child_process'
import { mkdtemp, readdir, readFile, rename, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { createConcurrentTaskQueue } from '@/core/async/task-queue'
import { hasFields, isText } from '@/core/values/checks'
import { type Call, forAccounts, forEverybody, type Routes } from '../http/call'
import { ApiFailure } from '../http/failures'
import { createLimit } from '../http/limits'
import { readData, receiveUpload } from '../http/uploads'

const run = promisify(execFile)
const MAX_FILE = 100 * 2 ** 20
const PATIENCE = 60_000

const PDF = 'application/pdf'
const TO_PDF = ['doc', 'docx', 'word', 'rtf', 'txt', 'html', 'csv']
/** What the office program calls them, and what browsers do */
const FROM_PDF: Readonly<Record<string, { filter: string; type: string }>> = {
  docx: {
    filter: 'docx:MS Word 2007 XML',
    type: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  },
  rtf: { filter: 'rtf:Rich Text Format', type: 'application/rtf' },
  txt: { filter: 'txt:Text', type: 'text/plain' },
  html: { filter: 'html:XHTML Writer File', type: 'text/html' },
  pdfa: { filter: 'pdf:writer_pdf_Export:{"SelectPdfVersion":{"type":"long","value":"2"}}', type: PDF },
}

const conversions = createConcurrentTaskQueue({ maxConcurrent: 2 })

/** The file comes from anybody: it gets a folder of its own, no network and little time. */
async function convertWithOffice(path: string, from: string, to: string): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), 'conversion-'))
  try {
    const source = join(folder, `source.${from === 'word' ? 'doc' : from}`)
    await rename(path, source)
    const result = join(folder, 'result')
    const filter = FROM_PDF[to]?.filter ?? 'pdf'
    const options = [
      `-env:UserInstallation=file://${join(folder, 'profile')}`,
      '--headless',
      ...(from === 'pdf' ? ['--infilter=writer_pdf_import'] : []),
      '--convert-to',
      filter,
      '--outdir',
      result,
      source,
    ]
    await run('unshare', ['-r', '-n', 'soffice', ...options], { timeout: PATIENCE, killSignal: 'SIGKILL' })
    const [name] = await readdir(result)
    if (!name) throw new Error('Nothing came out.')
    return await readFile(join(result, name))
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

const hasOffice = run('soffice', ['--version']).then(
  () => true,
  () => false,
)

const isQuestion = hasFields({ from: isText, to: isText })

async function convert(call: Call): Promise<Response> {
  return receiveUpload(call, async (file, fields) => {
    const { from, to } = readData<{ from: string; to: string }>(fields, isQuestion)
    const isKnown = to === 'pdf' ? TO_PDF.includes(from) : from === 'pdf' && Object.hasOwn(FROM_PDF, to)
    if (!isKnown || !(await hasOffice))
      throw new ApiFailure(400, { errorCode: 'Unsupported', errorMessage: 'This can’t be converted here.' })
    const { path } = await call.files.receive(file, MAX_FILE)
    try {
      const result = await conversions.addTask(() => convertWithOffice(path, from, to)).result
      return new Response(new Uint8Array(result), { headers: { 'Content-Type': FROM_PDF[to]?.type ?? PDF } })
    } catch (failure) {
      console.error('A conversion failed:', (failure as Error).message)
      throw new ApiFailure(422, { errorMessage: 'The file could not be read.' })
    } finally {
      await call.files.discard(path)
    }
  })
}

const ofAccounts = createLimit(20, 60)
const ofStrangers = createLimit(5, 60)

export const conversionRoutes: Routes = {
  'POST /api/v1/documents/convert': forAccounts((call) => {
    ofAccounts.take(call.caller.id)
    return convert(call)
  }),
  'POST /api/v1/documents/convert/public': forEverybody((call) => {
    ofStrangers.take(call.address)
    return convert(call)
  }),
}
