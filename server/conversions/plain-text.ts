import { readFile, writeFile } from 'node:fs/promises'

function decode(bytes: Buffer): string {
  const isWide = (bytes[0] === 0xff && bytes[1] === 0xfe) || (bytes[0] === 0xfe && bytes[1] === 0xff)
  if (isWide) return new TextDecoder(bytes[0] === 0xff ? 'utf-16le' : 'utf-16be').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

/** The office program guesses how text is written, and guesses wrongly: it gets the one form that it reads for sure. */
export async function settleEncoding(path: string): Promise<string> {
  const text = decode(await readFile(path))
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
