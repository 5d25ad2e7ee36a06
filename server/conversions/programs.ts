import { execFile } from 'node:child_process'
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { isNoRoom } from '../http/failures'
import { runShutIn } from './shut-in'

const PATIENCE = 60_000
const FOLDER = 'quillory-conversion-'
/** Longer than any conversion takes */
const LEFT_MS = 3_600_000

/** Lends a folder for one conversion, which goes with all that is in it. Programs see only its `files`. */
export async function withFolder<T>(use: (folder: string) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), FOLDER))
  try {
    await mkdir(join(folder, 'files'))
    return await use(folder)
  } finally {
    // A program whose time is over may still be writing for a moment.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

/** A server that was killed has left people's files behind. */
async function clearLeftFolders(): Promise<void> {
  for (const name of await readdir(tmpdir())) {
    const path = join(tmpdir(), name)
    if (!name.startsWith(FOLDER)) continue
    // Another server's conversion may end meanwhile.
    const found = await stat(path).catch(() => undefined)
    if (found && found.mtimeMs < Date.now() - LEFT_MS) await rm(path, { recursive: true, force: true })
  }
}
const clear = () =>
  clearLeftFolders().catch((failure: Error) => console.warn('Old conversions were not cleared:', failure.message))
void clear()
// What was being converted when the last server was killed is too young now.
setTimeout(clear, LEFT_MS + 1000).unref()

const PROGRAMS = { office: 'soffice', ghostscript: 'gs' } as const

export type Program = keyof typeof PROGRAMS

function isThere(name: Program): Promise<boolean> {
  const [shell, ...words] = ['/bin/sh', '-c', `command -v ${PROGRAMS[name]}`] as const
  return withFolder((folder) => runShutIn(folder, [shell, ...words], AbortSignal.timeout(PATIENCE)))
    .catch((failure) => {
      // There will be room again.
      if (!isNoRoom(failure)) throw failure
      return promisify(execFile)(shell, words)
    })
    .then(
      () => true,
      () => false,
    )
}

/** Which are on this machine and can be shut in. Looked up while the database starts. */
export const foundPrograms: Promise<Readonly<Record<Program, boolean>>> = Promise.all([
  isThere('office'),
  isThere('ghostscript'),
]).then(([office, ghostscript]) => ({ office, ghostscript }))

/** Of files in the folder, in the same place with the new ending. Starting takes longer than most files do. */
export const runOffice = (
  folder: string,
  files: readonly string[],
  filter: string,
  end: AbortSignal,
  reader?: string,
) =>
  runShutIn(
    folder,
    [
      PROGRAMS.office,
      ...[
        '-env:UserInstallation=file:///tmp/profile',
        '--headless',
        ...(reader ? [`--infilter=${reader}`] : []),
        '--convert-to',
        filter,
      ],
      ...files,
    ],
    end,
  )

/** What a reader of an archive knows the colours by */
const COLOURS = `
[ /_objdef {Profile} /type /stream /OBJ pdfmark
[ {Profile} << /N 3 >> /PUT pdfmark
[ {Profile} currentuserparams /ICCProfilesDir get (srgb.icc) concatstrings (r) file /PUT pdfmark
[ /_objdef {Intent} /type /dict /OBJ pdfmark
[ {Intent} << /Type /OutputIntent /S /GTS_PDFA1 /DestOutputProfile {Profile} /OutputConditionIdentifier (sRGB) >> /PUT pdfmark
[ {Catalog} << /OutputIntents [ {Intent} ] >> /PUT pdfmark
`

/** What stands before a PDF may be a program, which Ghostscript would run instead. */
async function cutBeforePdf(path: string): Promise<void> {
  const bytes = await readFile(path)
  const start = bytes.indexOf('%PDF-')
  if (start < 0) throw new Error('This is no PDF.')
  if (start > 0) await writeFile(path, bytes.subarray(start))
}

/** Brings all fonts along and leaves out what an archive may not hold, so that the pages look the same for ever. */
export async function runArchiving(folder: string, from: string, to: string, end: AbortSignal): Promise<void> {
  await cutBeforePdf(join(folder, 'files', from))
  await runShutIn(
    folder,
    [
      PROGRAMS.ghostscript,
      ...['-q', '-dBATCH', '-dNOPAUSE', '-sDEVICE=pdfwrite', '-dPDFA=2', '-dPDFACompatibilityPolicy=1'],
      ...['-sColorConversionStrategy=RGB', '-dAutoRotatePages=/None', `-sOutputFile=${to}`],
      ...['-c', COLOURS, '-f', from],
    ],
    end,
  )
}
