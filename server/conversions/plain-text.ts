import { readFile, writeFile } from 'node:fs/promises'
import { decodeText } from './encodings'

/** In a web page's head: <meta charset="…">, or as part of its type */
const DECLARED = /(<meta[^>]*?charset\s*=\s*["']?)([\w-]+)/i
/** Browsers look no further, either. */
const HEAD = 1024

function settlePage(bytes: Buffer): string {
  const text = decodeText(bytes, DECLARED.exec(bytes.toString('latin1', 0, HEAD))?.[2])
  const head = text.slice(0, HEAD)
  const isDeclared = DECLARED.test(head)
  return `${isDeclared ? head.replace(DECLARED, '$1utf-8') : `<meta charset="utf-8">${head}`}${text.slice(HEAD)}`
}

/** The office program guesses how text is written, and guesses wrongly: it gets the one form that it reads for sure. */
export async function settleEncoding(path: string): Promise<string> {
  const bytes = await readFile(path)
  const text = path.endsWith('.html') ? settlePage(bytes) : decodeText(bytes)
  await writeFile(path, text)
  return text
}

/** What parts the cells of a table: programs write a semicolon where the comma belongs to numbers. */
export function findSeparator(table: string): string {
  // Anybody may send a hundred million cells in one.
  const [firstLine = ''] = table.slice(0, 10_000).split('\n', 1)
  const counts = [',', ';', '\t'].map((sign) => ({ sign, count: firstLine.split(sign).length }))
  return counts.reduce((most, one) => (one.count > most.count ? one : most)).sign
}
