import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

interface OldFile {
  readonly name: string
  readonly path: string
}

/** Milliseconds, from the first to the last */
export type Span = readonly [number, number]

const PORTION = 1000

/** What was written into a folder, and those below it, in a span of time; in portions, for there may be millions. */
export async function* findOldFiles(folder: string, span: Span): AsyncGenerator<readonly OldFile[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  let found: OldFile[] = []
  for (const entry of entries) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* findOldFiles(path, span)
    // Another process may take it away at the same moment.
    else {
      const written = (await stat(path).catch(() => null))?.mtimeMs ?? 0
      if (written >= span[0] && written <= span[1]) found.push({ name: entry.name, path })
    }
    if (found.length === PORTION) {
      yield found
      found = []
    }
  }
  if (found.length > 0) yield found
}
