import { fileURLToPath } from 'node:url'

/** What nearly everybody needs, in the order in which it is fetched */
const PARTS = {
  start: 'main.tsx',
  list: 'dashboard/dashboard-page.tsx',
  'pdf-client': 'documents/worker/pdf-sdk-client.ts',
  cloud: 'shell/cloud-connection.ts',
  header: 'sharing/header/header.tsx',
  signing: 'signatures/remote-signing/signature-screen.tsx',
  document: 'document-screen/route/document-route.tsx',
}

/** All modules of ours that one needs at once. Of packages, the bundler itself adds what is used. */
function importsOf(id, modules) {
  const found = new Set([id])
  for (const one of found) {
    const next = modules.getModuleInfo(one)?.importedIds ?? []
    for (const each of next) if (!each.includes('node_modules')) found.add(each)
  }
  return found
}

/**
 * Each of these parts is a file, with all that none before it has. Left to itself, the bundler makes a file for each set
 * of parts that share something: for an open document two hundred, most of them tiny, which take longer to request than
 * to run.
 */
export const partFiles = Object.entries(PARTS).map(([name, start], index, { length }) => {
  const id = fileURLToPath(new URL(`../src/${start}`, import.meta.url))
  let imports
  return {
    name(module, modules) {
      imports ??= importsOf(id, modules)
      return imports.has(module) ? name : null
    },
    priority: length - index,
  }
})

/** What the first screen needs is requested with the page, not when the program that asks for it has come and run. */
export const requestedAtOnce = {
  name: 'requested-at-once',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const outputs = Object.values(bundle)
      const scripts = new Set(outputs.filter(({ name }) => name === 'list' || name === 'header'))
      for (const { imports } of scripts) for (const each of imports) scripts.add(bundle[each])
      const link = ({ fileName }, attrs) => ({
        tag: 'link',
        attrs: { ...attrs, crossorigin: true, href: `/${fileName}` },
        injectTo: 'head',
      })
      return [
        ...outputs
          .filter(({ fileName }) => /\/inter-.*woff2$/.test(fileName))
          .map((font) => link(font, { rel: 'preload', as: 'font', type: 'font/woff2' })),
        ...[...scripts]
          .filter(({ fileName }) => !html.includes(fileName))
          .map((script) => link(script, { rel: 'modulepreload' })),
      ]
    },
  },
}
