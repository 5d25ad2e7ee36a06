import { isMemoryError } from '@/core/errors'
import { joinBytes } from '@/core/values/bytes'
import { lowerCoveredFields } from './covered-fields'
import { PdfOpenError } from './errors'
import { MissingFonts } from './fallback-fonts'
import { guardPdfium, type Pdfium } from './loader'
import { settleLooks } from './plain-looks'

/** Pages that stay parsed: the one in view is drawn several times in a row. */
const MAX_OPEN_PAGES = 4
const MAX_READING_MS = 8000

interface FilePart {
  readonly at: number
  readonly bytes: Uint8Array
}

/** Files being read, by the number that PDFium hands back with every question. */
const openFiles = new Map<number, readonly FilePart[]>()
let nextFile = 1
const readers = new WeakMap<Pdfium, number>()

/** PDFium reads straight from the file's bytes here, which spares its memory a copy of the file. */
function blockReader(instance: Pdfium): number {
  let reader = readers.get(instance)
  if (reader === undefined) {
    reader = instance.api.pdfium.addFunction((file: number, position: number, target: number, size: number) => {
      const from = position >>> 0
      const to = target >>> 0
      for (const { at, bytes } of openFiles.get(file) ?? []) {
        const start = Math.max(from, at)
        const end = Math.min(from + size, at + bytes.length)
        if (start < end) instance.bytes.set(bytes.subarray(start - at, end - at), to + start - from)
      }
      return 1
    }, 'iiiii')
    readers.set(instance, reader)
  }
  return reader
}

const WRONG_PASSWORD = 4

/** A page as PDFium holds it. Numbers are PDFium's own and end with it: for the engine's folder only. */
export interface OpenPage {
  readonly handle: number
  readonly form: number
  readonly source: PageSource
  /** Those of the whole file so far, for its pages share what they have read. */
  readonly missingFonts: MissingFonts
  /** To be called before annotations are drawn. Whoever reads text has no use for them. */
  readonly settleAnnotations: () => void
  readonly close: () => void
}

/** A change to a parsed page, seen by nobody else who reads the page */
export interface PageVariant {
  readonly key: string
  readonly prepare: (page: OpenPage, pdfium: Pdfium) => void
}

/** Where a page is read from: another PDFium that is given the same draws the same. */
export interface PageSource {
  /** Stands for the parts: equal numbers, equal bytes. */
  readonly file: number
  readonly parts: readonly Uint8Array[]
  readonly objectNumber: number
}

/** A document of PDFium's own as a file. */
export function saveByPdfium(instance: Pdfium, handle: number, withoutEncryption = false): Uint8Array<ArrayBuffer> {
  const { api } = instance
  const chunks: Uint8Array[] = []
  const write = api.pdfium.addFunction((_: number, data: number, size: number) => {
    chunks.push(instance.bytes.slice(data >>> 0, (data >>> 0) + size))
    return 1
  }, 'iiii')
  try {
    return instance.withMemory(8, (writer) => {
      instance.integers(writer, 2).set([1, write])
      const [anew, anewAndOpen] = [2, 3]
      if (!api.FPDF_SaveAsCopy(handle, writer, withoutEncryption ? anewAndOpen : anew)) {
        throw new PdfOpenError('invalid_pdf')
      }
      return joinBytes(chunks)
    })
  } finally {
    if (!instance.isDead) api.pdfium.removeFunction(write)
  }
}

/** PDFium's view of one state of a document. */
export class PdfiumCopy {
  private readonly file = nextFile++
  private readonly access: number
  readonly handle: number
  private readonly form: number
  private readonly formInfo: number
  private readonly pages = new Map<string, OpenPage>()
  readonly missingFonts = new MissingFonts()

  private constructor(
    private readonly instance: Pdfium,
    private readonly parts: readonly Uint8Array[],
  ) {
    let length = 0
    const placed = parts.map((bytes) => {
      const part = { at: length, bytes }
      length += bytes.length
      return part
    })
    openFiles.set(this.file, placed)
    this.access = instance.allocate(12)
    instance.integers(this.access, 3).set([length, blockReader(instance), this.file])
    this.handle = instance.call.FPDF_LoadCustomDocument?.(this.access, 0) ?? 0
    if (!this.handle) {
      const failure = instance.call.FPDF_GetLastError?.()
      openFiles.delete(this.file)
      instance.free(this.access)
      throw new PdfOpenError(failure === WRONG_PASSWORD ? 'passwordRequired' : 'invalid_pdf')
    }
    // Form fields are drawn by a part of PDFium that wants to be set up for them. Pages that were taken out of a form
    // have fields, too, though their file says nothing of a form.
    this.formInfo = instance.api.PDFiumExt_OpenFormFillInfo()
    this.form = instance.api.PDFiumExt_InitFormFillEnvironment(this.handle, this.formInfo)
    instance.api.FPDF_SetFormFieldHighlightAlpha(this.form, 0)
  }

  static open(...parts: readonly Uint8Array[]): PdfiumCopy {
    return guardPdfium((instance) => new PdfiumCopy(instance, parts))
  }

  /** False once PDFium was started anew. */
  get isAlive(): boolean {
    return !this.instance.isDead
  }

  get pageCount(): number {
    return guardPdfium(() => this.instance.api.FPDF_GetPageCount(this.handle))
  }

  /** 0 for a page that the file doesn't have. */
  pageObjectNumber(index: number): number {
    return guardPdfium(() => this.instance.api.EPDFDoc_GetPageObjectNumberByIndex(this.handle, index))
  }

  /**
   * The page with this object number, parsed. Pages that were changed for a drawing live under a variant of their own,
   * so that no other drawing sees the change.
   */
  page(objectNumber: number, variant = '', prepare?: (page: OpenPage) => void): OpenPage {
    const key = `${objectNumber} ${variant}`
    const open = this.pages.get(key)
    if (open) {
      this.pages.delete(key)
      this.pages.set(key, open)
      return open
    }
    const { api } = this.instance
    const handle = this.instance.within(MAX_READING_MS, () =>
      api.EPDFDoc_LoadPageByObjectNumber(this.handle, objectNumber),
    )
    if (!handle) throw new PdfOpenError('invalid_pdf')
    let isSettled = false
    const settleAnnotations = () => {
      if (isSettled) return
      isSettled = true
      settleLooks(this.instance, handle)
      api.FORM_OnAfterLoadPage(handle, this.form)
      if (!lowerCoveredFields(this.instance, handle)) return
      api.FORM_OnBeforeClosePage(handle, this.form)
      api.FORM_OnAfterLoadPage(handle, this.form)
    }
    const source = { file: this.file, parts: this.parts, objectNumber }
    const close = () => {
      // It would first prepare what was never wanted.
      if (isSettled) api.FORM_OnBeforeClosePage(handle, this.form)
      api.FPDF_ClosePage(handle)
    }
    const { form, missingFonts } = this
    const page = { handle, form, source, missingFonts, settleAnnotations, close }
    this.pages.set(key, page)
    prepare?.(page)
    const [oldest] = this.pages
    if (this.pages.size > MAX_OPEN_PAGES && oldest) this.closePage(...oldest)
    return page
  }

  /** Changes a page for good, as `save` writes it. */
  change(index: number, change: (handle: number, pdfium: Pdfium) => void): void {
    const { handle } = this.page(this.pageObjectNumber(index))
    guardPdfium((pdfium) => change(handle, pdfium))
  }

  private closePage(key: string, page: OpenPage) {
    this.pages.delete(key)
    page.close()
  }

  /** Title, author and the like. */
  get properties(): Readonly<Record<string, string>> {
    return guardPdfium((instance) => {
      const { api } = instance
      const read = (encoding: string, ask: (memory: number, size: number) => number) => {
        const size = ask(0, 0)
        return instance.withMemory(size + 2, (memory) => {
          ask(memory, size)
          return new TextDecoder(encoding).decode(instance.bytes.slice(memory, memory + size)).replace(/\0.*/s, '')
        })
      }
      const keys = Array.from({ length: api.EPDF_GetMetaKeyCount(this.handle, false) }, (_, index) =>
        read('utf-8', (...place) => api.EPDF_GetMetaKeyName(this.handle, index, false, ...place)),
      )
      return Object.fromEntries(
        keys.map((key) => [key, read('utf-16le', (...place) => api.FPDF_GetMetaText(this.handle, key, ...place))]),
      )
    })
  }

  /** The document as PDFium writes it, which mends damage that it could read past. */
  save(withoutEncryption = false): Uint8Array<ArrayBuffer> {
    return guardPdfium((instance) => saveByPdfium(instance, this.handle, withoutEncryption))
  }

  close() {
    if (!openFiles.delete(this.file) || this.instance.isDead) return
    guardPdfium(({ api }) => {
      for (const entry of [...this.pages]) this.closePage(...entry)
      api.PDFiumExt_ExitFormFillEnvironment(this.form)
      api.PDFiumExt_CloseFormFillInfo(this.formInfo)
      api.FPDF_CloseDocument(this.handle)
      this.instance.free(this.access)
    })
  }
}

/** A look at the file's structure alone, which takes milliseconds for any size. */
export function opensWithPages(file: Uint8Array, pageCount: number): boolean {
  try {
    const copy = PdfiumCopy.open(file)
    const isWhole = pageCount === 0 || copy.pageObjectNumber(pageCount - 1) > 0
    copy.close()
    return isWhole
  } catch (error) {
    // Nobody loses their work because there is no memory for a second look.
    return isMemoryError(error)
  }
}
