import { defineConfig } from 'vite'
// The engine that pictures of pages are drawn with
import '../scripts/interruptible-pdfium.mjs'

/** The server as a program for Node. Its packages stay outside. */
export default defineConfig({
  resolve: { tsconfigPaths: true },
  // Node takes a file of this package that has no names to import.
  ssr: { noExternal: ['opentype.js'] },
  build: {
    ssr: true,
    outDir: 'build/server',
    emptyOutDir: true,
    target: 'node20',
    rolldownOptions: {
      input: {
        main: 'server/main.ts',
        'job-program': 'server/files/job-program.ts',
        'picture-worker': 'server/files/picture-worker.ts',
        'reading-worker': 'server/conversions/reading-worker.ts',
        'drawing-worker': 'server/conversions/drawings/drawing-worker.ts',
      },
      checks: { importIsUndefined: false, pluginTimings: false },
    },
  },
})
