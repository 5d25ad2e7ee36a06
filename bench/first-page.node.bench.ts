import { gzipSync } from 'node:zlib'
import { build, type Rolldown } from 'vite'
import { figure } from './figure'

/** The compressed size of what the page loads before it shows anything: its entry, the first screen and all that they import. */
async function firstScripts(): Promise<number> {
  process.env.NODE_ENV = 'production'
  const built = await build({ mode: 'production', logLevel: 'error', build: { write: false } })
  const { output } = built as Rolldown.RolldownOutput
  const chunks = new Map(output.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])))
  const isStart = (id: string) => id.endsWith('/dashboard-page.tsx')
  const first = new Set([...chunks.values()].filter((chunk) => chunk.isEntry || chunk.moduleIds.some(isStart)))
  if (first.size < 2) throw new Error('The page no longer starts as expected')
  for (const chunk of first) {
    for (const name of chunk.imports) {
      const imported = chunks.get(name)
      if (imported) first.add(imported)
    }
  }
  let size = 0
  for (const { code } of first) size += gzipSync(code).length
  return size / 1024
}

figure('script of the first page, compressed', { unit: 'KB', limit: 420, measure: firstScripts })
