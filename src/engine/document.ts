import { isMemoryError, LimitReachedError } from '@/core/errors'
import { joinBytes } from '@/core/values/bytes'
import { PdfRangeError } from './errors'
import { explainPage } from './explanations'
import { withFallbackFonts } from './fallback-fonts'
import { breakFormCircles } from './form-circles'
import { guardPdfium, loadPdfEngine, type Pdfium } from './loader'
import { forgetPages, type LostPage, tagNumbersOf } from './lost-pages'
import { isLastFileLocked, isSound, mendFile, mentionsBrotli, needsPassword, openFailureOf } from './mending'
import { appendedUpdate } from './objects/appended-update'
import { fullSave, isOwnSave } from './objects/full-save'
import { loadBrotli } from './objects/library'
import { ObjectStore } from './objects/object-store'
import { type InheritedKey, PageTree } from './objects/page-tree'
import { name, type PdfDictionary, type PdfFields } from './objects/values'
import { OptionalContent } from './optional-content'
import { findSharers, giveOwnResources, type Sharers } from './own-resources'
import { EnginePage } from './page'
import { readPageLabels, writePageLabels } from './page-labels'
import { PageTransfer } from './page-transfer'
import { type OpenPage, type PageVariant, PdfiumCopy } from './pdfium-copy'
import { needsRareLetters } from './rare-letters'
import { readSignatures, type SignatureState } from './signatures'

/** Programs that make archive copies leave out the bookmarks of a file that says nothing of itself. */
const EMPTY_FILE = `%PDF-1.7
1 0 obj
<</Type/Catalog/Pages 2 0 R>>
endobj
2 0 obj
<</Type/Pages/Kids[]/Count 0>>
endobj
3 0 obj
<</Producer(Quillory PDF)>>
endobj
xref
0 4
0000000000 65535 f\r
0000000009 00000 n\r
0000000054 00000 n\r
0000000100 00000 n\r
trailer
<</Size 4/Root 1 0 R/Info 3 0 R>>
startxref
143
%%EOF
`

/** The header may stand behind rubbish; offsets in such files count from the header. */
function fromHeader(bytes: Uint8Array): Uint8Array {
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 1024)).indexOf('%PDF-')
  return start > 0 ? bytes.subarray(start) : bytes
}

/**
 * An open PDF. Two libraries share it: one holds the objects, which are the truth and can be changed; the other, PDFium,
 * draws and reads text from a copy that is brought up to date only when it is asked and behind.
 */
export class EngineDocument {
  /** The application's own id of the document. */
  id: string | undefined
  private copy: PdfiumCopy | undefined
  private copyRevision = 0
  private tree: PageTree | undefined
  private readonly pageOf = new WeakMap<PdfDictionary, EnginePage>()
  private readonly transfers = new Map<EngineDocument, PageTransfer>()
  /** Known until pages come or the document is saved. */
  private knownSharers: Sharers | undefined
  /** Those of the times when pages went. */
  private readonly bereaved = new Set<Sharers>()
  private lostPages: LostPage[] = []
  /** The file as it was opened still has them, and so has every update behind it. */
  hasLostPages = false
  /** Pages that PDFium gave up on, which costs seconds each time. */
  private readonly unreadable = new WeakMap<PdfDictionary, LimitReachedError>()
  private closed = false
  private openedRevision = 0
  /** The file was damaged: these are the bytes of a sound one. */
  private isMended = false
  readonly layers: OptionalContent

  private constructor(
    private readonly file: Uint8Array,
    /** Every object of the file. */
    readonly objects: ObjectStore,
    copy?: PdfiumCopy,
  ) {
    this.copy = copy
    this.layers = new OptionalContent(objects)
  }

  /** Opens a file. The bytes stay in use until the document is closed: hand over a copy if they may change. */
  static async open(bytes: Uint8Array): Promise<EngineDocument> {
    await loadPdfEngine()
    const file = fromHeader(bytes)
    let copy: PdfiumCopy | undefined
    let failure: unknown
    try {
      copy = PdfiumCopy.open(file)
    } catch (error) {
      if (isMemoryError(error)) throw error
      failure = error
    }
    try {
      const objects = await readObjects(file)
      if (objects && copy?.pageCount && isSound(objects, copy)) return new EngineDocument(file, objects, copy)
      // Whoever gathers the objects of a damaged file knows nothing of its password.
      if (objects?.pdf.recoveredViaBruteForce && needsPassword(failure) && isLastFileLocked(file)) throw failure
      const mended = await EngineDocument.mend(file, objects, copy)
      copy?.close()
      if (mended) return mended
    } catch (error) {
      copy?.close()
      if (isMemoryError(error)) throw error
      failure ??= error
    }
    throw openFailureOf(file, failure)
  }

  private static async mend(file: Uint8Array, objects: ObjectStore | undefined, copy: PdfiumCopy | undefined) {
    const isUnknownToPdfium = mentionsBrotli(file)
    if (isUnknownToPdfium) await loadBrotli()
    const mended = isUnknownToPdfium
      ? await mendFile(undefined, await readObjects(file))
      : await mendFile(objects?.isSealedForPdfium ? undefined : copy, objects)
    if (!mended) return undefined
    if (copy && !mended.objects.info) {
      // PDFium leaves behind what only the trailer names.
      const { Trapped, ...texts } = copy.properties
      mended.objects.info = mended.objects.add({ ...texts, Trapped: Trapped ? name(Trapped) : undefined })
    }
    const document = new EngineDocument(mended.bytes, mended.objects)
    document.isMended = true
    return document
  }

  /** What opening has added, and would add again, is no change. */
  settleOpening() {
    this.openedRevision = this.objects.revision
  }

  /**
   * The very file that was opened, while nothing has changed. Not one that needed mending, nor one that was written
   * here: earlier versions left more in it than its pages show.
   */
  get unchangedFile(): Uint8Array | undefined {
    const isChanged = this.isMended || this.objects.revision !== this.openedRevision
    return isChanged || (this.isWrittenHere && this.signatures === 'none') ? undefined : this.file
  }

  /** Then it may have pictures of pages that are gone: earlier versions left them there. */
  get isWrittenHere(): boolean {
    return isOwnSave(this.file)
  }

  get signatures(): SignatureState {
    return readSignatures(this, this.file)
  }

  /** A document without pages. */
  static async create(): Promise<EngineDocument> {
    const file = Uint8Array.from(EMPTY_FILE, (character) => character.charCodeAt(0))
    return new EngineDocument(file, await ObjectStore.load(file))
  }

  /** All pages in their order. Building it takes a while for thousands of pages. */
  get pageTree(): PageTree {
    this.tree ??= new PageTree(this.objects)
    return this.tree
  }

  get pageCount(): number {
    return this.pageTree.pages.length
  }

  get pages(): EnginePage[] {
    return this.pageTree.pages.map((dictionary) => this.wrap(dictionary))
  }

  private wrap(dictionary: PdfDictionary): EnginePage {
    const page = this.pageOf.get(dictionary) ?? new EnginePage(this, dictionary)
    this.pageOf.set(dictionary, page)
    return page
  }

  page(index: number): EnginePage {
    const dictionary = this.tree ? this.tree.pages[index] : (this.earlyPage(index) ?? this.pageTree.pages[index])
    if (!dictionary) throw new PdfRangeError(`No page ${index} in a document of ${this.pageCount}`)
    return this.wrap(dictionary)
  }

  /** The first pages of a long file are shown before all others are counted. */
  private earlyPage(index: number): PdfDictionary | undefined {
    if (index < 0 || index >= EARLY_PAGES || !this.copy?.isAlive || this.objects.revision) return undefined
    return this.objects.pageAt(this.copy.pageObjectNumber(index))
  }

  /** What a page takes from the nodes above it, or has for itself. */
  inherited(page: PdfDictionary, key: InheritedKey): PdfDictionary | undefined {
    if (this.tree) return this.tree.inherited(page, key)
    let node: PdfDictionary | undefined = page
    for (let depth = 0; node && !node.has(key) && depth < 50; depth++) node = node.dictionary('Parent')
    return node?.has(key) ? node : undefined
  }

  /** The new page stands at the index, or at the end for a greater one. */
  addPage(
    index: number,
    size: { readonly width: number; readonly height: number; readonly pointsPerUnit?: number | undefined },
  ): EnginePage {
    this.knownSharers = undefined
    const dictionary = this.objects.add({
      Type: name('Page'),
      MediaBox: [0, 0, size.width, size.height],
      UserUnit: size.pointsPerUnit,
      Resources: {},
    })
    this.keepLabels(() => this.pageTree.insert(index, [dictionary]))
    return this.wrap(dictionary)
  }

  removePage(index: number) {
    const { dictionary: page, annotations } = this.page(index)
    this.hasLostPages = true
    this.lostPages.push({ page, annotations, tagNumbers: tagNumbersOf(page, annotations) })
    this.bereaved.add(this.sharers)
    this.keepLabels(() => this.pageTree.remove(index))
  }

  /** What pages are called goes with them, wherever they stand then. Where they are only counted, that goes on. */
  private keepLabels(change: () => void) {
    const labels = readPageLabels(this)
    const labelOf = new Map(labels?.map((label, index) => [this.pageTree.pages[index], label]))
    change()
    if (labels) {
      writePageLabels(
        this,
        this.pageTree.pages.map((page) => labelOf.get(page)),
      )
    } else this.objects.catalog.remove('PageLabels')
  }

  /** Whoever takes some of the pages must sort the resources of these drawings. */
  get sharers(): Sharers {
    this.knownSharers ??= findSharers(this)
    return this.knownSharers
  }

  /** What only pages show that are gone, or that never came along, leaves the document, too. */
  private leaveOthersBehind() {
    if (this.lostPages.length) forgetPages(this, this.lostPages)
    this.lostPages = []
    if (this.isWrittenHere) this.bereaved.add(this.sharers)
    this.endTransfers()
    for (const transfer of this.transfers.values()) this.bereaved.add(transfer.takeSharers())
    const sharers = new Map([...this.bereaved].flatMap((some) => [...some]))
    this.bereaved.clear()
    if (!sharers.size) return
    giveOwnResources(this, sharers)
    this.knownSharers = undefined
  }

  /** No more pages can come from documents that were closed: keeping all of a long merge would take their memory, too. */
  private endTransfers() {
    for (const [source, transfer] of this.transfers) {
      if (!source.closed) continue
      this.bereaved.add(transfer.takeSharers())
      this.transfers.delete(source)
    }
  }

  /** The page stands at the other index afterwards. */
  movePage(from: number, to: number) {
    this.page(from)
    this.page(to)
    this.keepLabels(() => this.pageTree.move(from, to))
  }

  exchangePages(a: number, b: number) {
    this.page(a)
    this.page(b)
    this.keepLabels(() => this.pageTree.exchange(a, b))
  }

  /**
   * Puts copies of pages into this document, with their resources, annotations and layers. The first one stands at the
   * index. Pages of the same document share what they draw with, also when they come one by one.
   */
  insertPages(index: number, pages: readonly EnginePage[]): EnginePage[] {
    const copies = pages.map((page) => {
      if (page.document === this) return this.duplicate(page)
      let transfer = this.transfers.get(page.document)
      if (!transfer) {
        this.endTransfers()
        transfer = new PageTransfer(page.document, this)
        this.transfers.set(page.document, transfer)
      }
      return transfer.copy(page)
    })
    this.knownSharers = undefined
    this.keepLabels(() => this.pageTree.insert(index, copies))
    return copies.map((copy) => this.wrap(copy))
  }

  /** Takes over what another document says of itself, once its pages have come. */
  takeProperties(source: EngineDocument) {
    this.transfers.get(source)?.takeProperties()
  }

  /** A copy within the document: the drawing is shared, annotations are not, for they are edited one by one. */
  private duplicate(page: EnginePage): PdfDictionary {
    page.document.pageTree.settle(page.dictionary)
    const { Annots: _, Parent: __, B: ___, StructParents: ____, ...fields } = page.dictionary.fields()
    const copy = this.objects.add(fields)
    const cloneOf = ({ StructParent: _, ...entries }: PdfFields) => this.objects.add(entries)
    const clones = new Map(page.annotations.map((annotation) => [annotation, cloneOf(annotation.fields())]))
    for (const clone of clones.values()) {
      if (clone.has('P')) clone.set('P', copy)
      for (const key of ['IRT', 'Popup', 'Parent']) {
        const target = clone.dictionary(key)
        const twin = target && clones.get(target)
        if (twin) clone.set(key, twin)
      }
    }
    if (clones.size) copy.set('Annots', [...clones.values()])
    return copy
  }

  /** A document of its own with a copy of this page, for drawings that need changes, for snapshots and exports. */
  async extractPage(page: EnginePage): Promise<EngineDocument> {
    const extract = await EngineDocument.create()
    extract.id = this.id
    extract.insertPages(0, [page])
    return extract
  }

  /** The whole file: anew and packed, or as it was with the changes behind. */
  save(mode: 'full' | 'append' = 'full'): Uint8Array<ArrayBuffer> {
    if (mode === 'full') {
      this.leaveOthersBehind()
      return fullSave(this.objects)
    }
    return joinBytes([this.file, this.objects.revision ? appendedUpdate(this.objects, this.file) : new Uint8Array()])
  }

  async clone(): Promise<EngineDocument> {
    const file = this.save('append')
    const clone = new EngineDocument(file, await ObjectStore.load(file))
    clone.id = this.id
    return clone
  }

  /**
   * Lends PDFium's view of a page in its present state. What is changed on it must go under a variant of its own and is
   * seen by that variant alone.
   */
  readPage<T>(
    page: EnginePage,
    use: (page: OpenPage, pdfium: Pdfium) => T,
    variant: PageVariant | undefined = page.variant,
  ): T {
    if (this.closed) throw new PdfRangeError('The document is closed')
    const failure = this.unreadable.get(page.dictionary)
    if (failure) throw failure
    const { objectNumber } = this.objects.makeIndirect(page.dictionary)
    breakFormCircles(page.resources)
    explainPage(page)
    let isRead = false
    const read = (copy: PdfiumCopy) =>
      guardPdfium((pdfium) => {
        const open = copy.page(objectNumber ?? 0, variant?.key, (fresh) => variant?.prepare(fresh, pdfium))
        isRead = true
        return use(open, pdfium)
      })
    try {
      const copy = this.presentCopy()
      const wishes = { needsRareLetters: () => needsRareLetters(page), missing: copy.missingFonts }
      return withFallbackFonts(wishes, () => read(copy))
    } catch (error) {
      if (error instanceof LimitReachedError && !isRead) this.unreadable.set(page.dictionary, error)
      throw error
    }
  }

  private presentCopy(): PdfiumCopy {
    const { readingRevision } = this.objects
    if (this.copy?.isAlive && this.copyRevision === readingRevision && !this.copy.missingFonts.haveArrived)
      return this.copy
    this.copy?.close()
    this.copy = undefined
    const update = readingRevision ? [appendedUpdate(this.objects, this.file, true)] : []
    this.copy = PdfiumCopy.open(this.file, ...update)
    this.copyRevision = readingRevision
    return this.copy
  }

  close() {
    this.closed = true
    this.copy?.close()
    this.copy = undefined
  }
}

/** Nothing for what the object library gives up on. */
const readObjects = (file: Uint8Array) => ObjectStore.load(file).catch(() => undefined)

const EARLY_PAGES = 20
