import { readFile } from 'node:fs/promises'
import { loadPdfEngine } from './loader'

/** Starts the engine for tests in Node, where there is no server to fetch it from. */
export const loadNodeEngine = async () =>
  loadPdfEngine(await readFile(new URL('./interruptible-pdfium.wasm', import.meta.url)))
