import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { loadPdfEngine } from './loader'

/** Starts the engine for tests in Node, where there is no server to fetch it from. */
export const loadNodeEngine = async () =>
  loadPdfEngine(await readFile(createRequire(import.meta.url).resolve('@embedpdf/pdfium/pdfium.wasm')))
