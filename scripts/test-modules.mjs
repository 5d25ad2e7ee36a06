// Loading the sources takes the browser longer than most tests do, for each test file has a page of its own. So what it
// loads is prepared once, small, and kept.
import { readdirSync, readFileSync } from 'node:fs'

const importedPackage = /^(?!import type).*\b(?:from|import) ?\(?'(@?\w[\w./@-]*)'/gm
const notBundled = /^(node:|vite)|\.css$/

/**
 * All packages that the page imports. They are bundled when this list changes: finding them on the way would reload the
 * page in the middle of a test.
 */
export function packagesOfThePage() {
  const names = ['src', 'bench'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => `${folder}/${name}`),
  )
  const sources = names.filter((name) => /\.tsx?$/.test(name)).map((name) => readFileSync(name, 'utf8'))
  const packages = sources.flatMap((source) => Array.from(source.matchAll(importedPackage), ([, name = '']) => name))
  return [...new Set(packages)].filter((name) => !notBundled.test(name)).sort()
}

/** Sources don't change during a single run: the browser keeps them, and gets no source maps, which Vitest has itself. */
export const keptModules = {
  name: 'kept-modules',
  /** @param {import('vite').ViteDevServer} server */
  configureServer({ middlewares }) {
    if (!process.argv.some((word) => word === 'run' || word === '--run')) return
    middlewares.use((_, response, next) => {
      const { setHeader, end } = response
      response.setHeader = (name, value) =>
        setHeader.call(response, name, name === 'Cache-Control' && value === 'no-cache' ? 'max-age=86400' : value)
      response.end = (/** @type {any[]} */ ...[content, ...rest]) =>
        end.call(response, typeof content === 'string' ? withoutSourceMap(content) : content, ...rest)
      next()
    })
  },
}

/** @param {string} script */
function withoutSourceMap(script) {
  const at = script.lastIndexOf('\n//# sourceMappingURL=data:')
  return at < 0 ? script : script.slice(0, at)
}
