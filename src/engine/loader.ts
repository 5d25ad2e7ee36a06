import { init, type WrappedPdfiumModule } from '@embedpdf/pdfium'
import { LimitReachedError, MemoryError } from '@/core/errors'
import { PageTimeError } from './errors'
import wasmUrl from './interruptible-pdfium.wasm?url'

export type PdfiumFunction = (...args: number[]) => number
type NumberFunctions = Readonly<Record<string, PdfiumFunction>>

/** Plans of a million lines need less. */
const MAX_PAGE_BYTES = 2 ** 30

/**
 * One running copy of PDFium. `call` reaches its functions directly: numbers only, 0 and 1 for booleans, which is
 * several times faster than the wrapped ones and needs no text conversion.
 */
export class Pdfium {
  readonly call: NumberFunctions
  /** An aborted instance can't be trusted with anything any more. */
  isDead = false
  private maxHeapSize = Infinity
  private deadline = Infinity
  private nextLook = Infinity
  private look = () => {}

  constructor(readonly api: WrappedPdfiumModule) {
    this.call = api.pdfium.wasmExports as unknown as NumberFunctions
  }

  /** A function of `call` to keep, for what runs very often. */
  lookUp(name: string): PdfiumFunction {
    const found = this.call[name]
    if (!found) throw new Error(`PDFium has no ${name}`)
    return found
  }

  /** Read it anew after every call: it is replaced when memory grows. */
  get bytes(): Uint8Array<ArrayBuffer> {
    return this.api.pdfium.HEAPU8 as Uint8Array<ArrayBuffer>
  }

  allocate(size: number): number {
    // More than the whole heap would arrive there as a small number.
    const address = size < 2 ** 31 ? this.api.pdfium.wasmExports.malloc(size) >>> 0 : 0
    if (address) return address
    throw new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', `No memory for ${size} bytes`).withData({ size })
  }

  free(address: number) {
    if (!this.isDead) this.api.pdfium.wasmExports.free(address)
  }

  /** Lends memory for the time of one call. */
  withMemory<T>(size: number, use: (address: number) => T): T {
    const address = this.allocate(size)
    try {
      return use(address)
    } finally {
      this.free(address)
    }
  }

  /**
   * Some pages are made to keep their reader busy for ever: thirty forms that each show the next one twice stand for a
   * billion. They are given up when the time is over, or before they fill the memory that other documents need.
   */
  within<T>(milliseconds: number, work: () => T): T {
    const { deadline, maxHeapSize } = this
    this.deadline = Math.min(deadline, performance.now() + milliseconds)
    this.maxHeapSize = Math.min(maxHeapSize, this.bytes.length + MAX_PAGE_BYTES)
    try {
      return work()
    } finally {
      Object.assign(this, { deadline, maxHeapSize })
    }
  }

  /** Lets somebody look on while PDFium works, though not call it. */
  watched<T>(everyMs: number, look: () => void, work: () => T): T {
    this.nextLook = performance.now() + everyMs
    this.look = () => {
      this.nextLook = performance.now() + everyMs
      look()
    }
    try {
      return work()
    } finally {
      this.nextLook = Infinity
    }
  }

  /** Called from the middle of PDFium's work, which can't go on after an error. */
  checkLimits(heapSize = 0) {
    const now = performance.now()
    const isLate = now > this.deadline
    if (now > this.nextLook && !isLate) this.look()
    if (!isLate && heapSize <= this.maxHeapSize) return
    this.isDead = true
    throw isLate ? new PageTimeError() : new LimitReachedError('LIMIT_REACHED_PAGE_SIZE', 'The page is too complex')
  }

  floats(address: number, count: number): Float32Array {
    return new Float32Array(this.bytes.buffer, address, count)
  }

  doubles(address: number, count: number): Float64Array {
    return new Float64Array(this.bytes.buffer, address, count)
  }

  integers(address: number, count: number): Int32Array {
    return new Int32Array(this.bytes.buffer, address, count)
  }
}

let compiled: Promise<WebAssembly.Module> | undefined
let current: Pdfium | undefined
let starting: Promise<Pdfium> | undefined

const startSteps: ((pdfium: Pdfium) => void)[] = []

/** Runs at once if PDFium runs already, and each time it is started anew. */
export function onPdfiumStart(step: (pdfium: Pdfium) => void) {
  startSteps.push(step)
  if (current && !current.isDead) step(current)
}

/** The program itself, a URL or bytes: a worker may hand over what it has compiled. */
export type EngineSource = string | BufferSource | WebAssembly.Module

async function compile(source: EngineSource): Promise<WebAssembly.Module> {
  if (source instanceof WebAssembly.Module) return source
  if (typeof source !== 'string') return WebAssembly.compile(source)
  try {
    return await WebAssembly.compileStreaming(fetch(source))
  } catch (error) {
    compiled = undefined
    throw error
  }
}

async function start(source: EngineSource): Promise<Pdfium> {
  // The compiled module is kept: a fresh instance takes milliseconds then.
  compiled ??= compile(source)
  const module = await compiled
  let instance: Pdfium | undefined
  const api = await init({
    instantiateWasm: (imports: WebAssembly.Imports, done: (instance: WebAssembly.Instance) => void) => {
      const { env = {} } = imports
      const growHeap = env.emscripten_resize_heap as (size: number) => number
      env.emscripten_resize_heap = (size: number) => {
        instance?.checkLimits(size >>> 0)
        return growHeap(size)
      }
      // PDFium has been taught to ask for the time while it works: scripts/interruptible-pdfium.mjs.
      env.emscripten_date_now = () => {
        instance?.checkLimits()
        return Date.now()
      }
      void WebAssembly.instantiate(module, imports).then((instance) => done(instance))
      return {}
    },
  } as Parameters<typeof init>[0])
  api.PDFiumExt_Init()
  instance = new Pdfium(api)
  for (const step of startSteps) step(instance)
  current = instance
  return instance
}

/** Makes sure that a healthy PDFium runs: at the start, and again after one that ran out of memory. */
export async function loadPdfEngine(source: EngineSource = wasmUrl): Promise<Pdfium> {
  if (current && !current.isDead) return current
  starting ??= start(source).finally(() => {
    starting = undefined
  })
  return starting
}

/** For further workers, which then start in milliseconds. */
export const compiledPdfEngine = (): Promise<WebAssembly.Module> | undefined => compiled

/** The running PDFium. */
export function pdfium(): Pdfium {
  if (current && !current.isDead) return current
  throw new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', 'The PDF engine is being started again')
}

/**
 * Runs work that calls PDFium. When PDFium gives up inside, its instance is written off: documents open themselves
 * again in the next one, which `loadPdfEngine` starts.
 */
export function guardPdfium<T>(work: (pdfium: Pdfium) => T): T {
  const instance = pdfium()
  try {
    return work(instance)
  } catch (error) {
    if (!(error instanceof WebAssembly.RuntimeError)) throw error
    instance.isDead = true
    throw new MemoryError('MEMORY_OPERATION_OUT_OF_MEMORY', 'aborted operation').withCause(error)
  }
}

/** Gives all memory back, which PDFium itself never does. Only while no document is open. */
export async function restartPdfEngine(): Promise<void> {
  if (current) current.isDead = true
  await loadPdfEngine()
}
