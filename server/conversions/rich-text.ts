import { readFile, writeFile } from 'node:fs/promises'

/** The office program writes each picture once more for programs of the last century, a hundred times as large. */
export async function dropOldPictures(path: string): Promise<void> {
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
  await writeFile(path, Buffer.concat([...parts, file.subarray(from)]))
}
