import { readFile, writeFile } from 'node:fs/promises'

const THROUGH = '\\shpwr3'

/** What text runs through lies behind it, which the office program forgets to say: its white would hide words. */
function layBehindText(file: Buffer): Buffer {
  const parts: Buffer[] = []
  let from = 0
  for (let at = file.indexOf(THROUGH); at >= 0; at = file.indexOf(THROUGH, from)) {
    const end = at + THROUGH.length
    parts.push(file.subarray(from, end), Buffer.from('\\shpfblwtxt1'))
    from = end
  }
  return Buffer.concat([...parts, file.subarray(from)])
}

/** The office program writes each picture once more for programs of the last century, a hundred times as large. */
export async function settlePictures(path: string): Promise<void> {
  const file = await readFile(path)
  const parts: Buffer[] = []
  let from = 0
  for (;;) {
    const start = file.indexOf('{\\nonshppict', from)
    const picture = start < 0 ? -1 : file.indexOf('\\wmetafile8', start)
    const end = picture < 0 ? -1 : file.indexOf('}}', picture)
    if (end < 0) break
    parts.push(file.subarray(from, start))
    from = end + 2
  }
  await writeFile(path, layBehindText(Buffer.concat([...parts, file.subarray(from)])))
}
