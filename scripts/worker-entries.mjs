/**
 * WebKit runs a worker's first file once more when another of its files imports it, and everything is done twice then.
 * So a worker that fetches more of itself begins with a file that only says what: anything else there might be needed by
 * the others, too.
 */
export const workerEntries = {
  name: 'worker-entries',
  generateBundle(_options, bundle) {
    for (const { fileName, imports = [], dynamicImports = [] } of Object.values(bundle)) {
      const entry = [...imports, ...dynamicImports].find((name) => bundle[name]?.isEntry)
      if (entry) this.error(`${fileName} imports ${entry}, the first file of a worker: WebKit would run it twice`)
    }
  },
}
