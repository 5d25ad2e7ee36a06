import { readFile, writeFile } from 'node:fs/promises'

/**
 * What text runs through lies behind it, at its place on the page. The office program forgets to say so: its white would hide
 * words, and the text's margin would be added to its place.
 */
const THROUGH = [
  ['\\shpwr3\\shpbxignore', '\\shpwr3\\shpfblwtxt1\\shpbxpage'],
  ['{\\sn posrelh}{\\sv 3}', '{\\sn posrelh}{\\sv 1}'],
] as const

function replaceAll(file: Buffer, [before, after]: readonly [string, string]): Buffer {
  const parts: Buffer[] = []
  let from = 0
  for (let at = file.indexOf(before); at >= 0; at = file.indexOf(before, from)) {
    parts.push(file.subarray(from, at), Buffer.from(after))
    from = at + before.length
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
  await writeFile(path, THROUGH.reduce(replaceAll, Buffer.concat([...parts, file.subarray(from)])))
}
