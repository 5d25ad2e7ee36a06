import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import './scripts/interruptible-pdfium.mjs'
import { packedFiles } from './scripts/packed-files.mjs'
import { partFiles, requestedAtOnce } from './scripts/part-files.mjs'
import { workerEntries } from './scripts/worker-entries.mjs'

const engineFile = (name: string) => fileURLToPath(new URL(`./src/engine/${name}`, import.meta.url))
const noSigning = engineFile('objects/no-signing.ts')

/** The stand-in for signing has none of the names that are asked of it: dozens of warnings at every start. */
const checks = { importIsUndefined: false, pluginTimings: false }

export default defineConfig({
  plugins: [react(), tailwindcss(), requestedAtOnce, packedFiles],
  resolve: {
    tsconfigPaths: true,
    alias: {
      // A quarter of the PDF worker's script, for signing files, which nothing here does.
      pkijs: noSigning,
      asn1js: noSigning,
      // PDFium's script names its program, which would be shipped beside ours.
      'pdfium.wasm': engineFile('interruptible-pdfium.wasm'),
    },
  },
  worker: { format: 'es', rolldownOptions: { checks }, plugins: () => [workerEntries] },
  build: {
    target: 'es2023',
    // One file, which comes with the page: a screen that is fetched once more wouldn't ask again for styles that were lost.
    cssCodeSplit: false,
    chunkSizeWarningLimit: 1200,
    rolldownOptions: {
      // What is fetched late may be in a file that is there already.
      checks: { ...checks, ineffectiveDynamicImport: false },
      // The drawings of all icons change rarely and load beside the program that uses them.
      output: {
        codeSplitting: { groups: [{ name: 'icons', test: /icon-drawings\.json/, priority: 99 }, ...partFiles] },
      },
    },
  },
})
