import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'

interface OldFile {
  readonly name: string
  readonly path: string
}

/** Milliseconds, from the first to the last */
export type Span = readonly [number, number]

/** Whether it was in the span, and in none of the others. */
export const isWithin = (time: number, span: Span, except?: readonly Span[]): boolean =>
  time >= span[0] && time <= span[1] && !except?.some((other) => isWithin(time, other))

const PORTION = 1000

/** What was written into a folder, and those below it, in a span of time; in portions, for there may be millions. */
export async function* findOldFiles(
  folder: string,
  span: Span,
  except?: readonly Span[],
): AsyncGenerator<readonly OldFile[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  let found: OldFile[] = []
  for (const entry of entries) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) yield* findOldFiles(path, span, except)
    // Another process may take it away at the same moment.
    else {
      const written = (await stat(path).catch(() => null))?.mtimeMs ?? 0
      if (isWithin(written, span, except)) found.push({ name: entry.name, path })
    }
    if (found.length === PORTION) {
      yield found
      found = []
    }
  }
  if (found.length > 0) yield found
}
