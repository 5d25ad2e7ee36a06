import { joinBytes } from '@/core/values/bytes'
import { appendedUpdate } from './appended-update'
import { hasFilledKeys, isReadable, streamReader, withPlainKeys } from './encryption'
import {
  PDF,
  PdfArray,
  PdfBool,
  PdfDict,
  PdfName,
  PdfNull,
  PdfNumber,
  type PdfObject,
  PdfRef,
  PdfStream,
  PdfString,
} from './library'
import { Name, PdfDictionary, type PdfFields, type PdfInput, type PdfValue, readText, toLibraryObject } from './values'

export type SecurityHandler = NonNullable<PDF['context']['info']['securityHandler']>

/** Lists inside lists deeper than this are damage or malice. */
const MAX_NESTING = 100

// The library walks the whole page tree while loading, which takes longer than everything else; pages have a tree of
// their own here.
const libraryPageTree = PDF.create().context.pages.constructor as unknown as { load: unknown; empty: () => unknown }
libraryPageTree.load = () => libraryPageTree.empty()

/** All objects of one open document. Every change goes through it, so that it can count them. */
export class ObjectStore {
  private readonly wrappers = new WeakMap<PdfDict, PdfDictionary>()
  private readonly get = (ref: PdfRef) => this.pdf.getObject(ref)
  /** Grows with every change. */
  revision = 0

  /** What protects the file that will be saved anew; an update keeps to the file that it stands behind. */
  nextSecurity: SecurityHandler | undefined

  private constructor(readonly pdf: PDF) {
    this.nextSecurity = this.security && withPlainKeys(this.security)
  }

  get security(): SecurityHandler | undefined {
    return this.pdf.context.info.securityHandler ?? undefined
  }

  static async load(bytes: Uint8Array): Promise<ObjectStore> {
    let pdf = await PDF.load(bytes)
    if (pdf.isEncrypted && !pdf.context.info.securityHandler)
      pdf = await PDF.load(withFileId(bytes, new ObjectStore(pdf)))
    if (pdf.isEncrypted) settleDecrypted(pdf)
    return new ObjectStore(pdf)
  }

  changed() {
    this.revision++
  }

  /** Grows with every change and with every explanation: what PDFium reads is as old as this. */
  get readingRevision(): number {
    return this.revision + this.explanations
  }

  private explanations = 0

  /** Objects as PDFium's copy of the document has them. What is saved knows nothing of these. */
  readonly explained = new Map<PdfRef, PdfObject>()

  /** Gives a dictionary other entries for PDFium's eyes only, and a stream other data. Bytes become a stream. */
  explainTo(dictionary: PdfDictionary, fields: PdfFields, data?: Uint8Array) {
    const ref = this.referenceOf(dictionary.raw)
    if (!ref) return
    const known = this.explained.get(ref)
    const entries = [...(known instanceof PdfDict ? known : dictionary.raw)]
    const packing = ['Filter', 'DecodeParms']
    const explained = data
      ? new PdfStream(
          entries.filter(([key]) => !packing.includes(key.value)),
          data,
        )
      : new PdfDict(entries)
    for (const [key, value] of Object.entries(fields)) {
      if (value instanceof Uint8Array) {
        const streamRef = this.pdf.context.registry.allocateRef()
        this.explained.set(streamRef, new PdfStream([], value))
        explained.set(key, streamRef)
      } else if (value !== undefined) explained.set(key, this.toObject(value))
    }
    this.explained.set(ref, explained)
    this.explanations++
  }

  get isSealedForPdfium(): boolean {
    return this.security !== undefined && hasFilledKeys(this.security)
  }

  /** Encrypted by a password that is not empty. */
  get isLocked(): boolean {
    return this.pdf.isEncrypted && !(this.security && isReadable(this.security))
  }

  get catalog(): PdfDictionary {
    return this.wrap(this.pdf.context.catalog.getDict())
  }

  get trailer(): PdfDict {
    return this.pdf.context.info.trailer
  }

  /** Title, author and the like. */
  get info(): PdfDictionary | undefined {
    const info = this.resolve(this.trailer.get('Info'))
    return info instanceof PdfDict ? this.wrap(info) : undefined
  }

  set info(info: PdfDictionary) {
    this.trailer.set('Info', this.toObject(info))
    this.changed()
  }

  /** From now on, the document is protected like the other one whenever it is saved anew. */
  protectLike(other: ObjectStore) {
    const id = other.resolve(other.trailer.get('ID'))
    // The keys are made of it.
    if (id) this.trailer.set('ID', id)
    this.nextSecurity = other.nextSecurity
  }

  /** A page by its number, if its parent holds it under the same reference: else it would be read twice. */
  pageAt(objectNumber: number): PdfDictionary | undefined {
    const ref = objectNumber > 0 ? PdfRef.of(objectNumber) : undefined
    const page = this.resolve(ref)
    const parent = page instanceof PdfDict ? this.resolve(page.get('Parent')) : undefined
    const kids = parent instanceof PdfDict ? this.resolve(parent.get('Kids')) : undefined
    const isHeld = kids instanceof PdfArray && [...kids].some((kid) => kid === ref)
    return isHeld && page instanceof PdfDict ? this.wrap(page) : undefined
  }

  /** Makes an indirect dictionary: one that several others can hold. */
  add(fields: PdfFields): PdfDictionary {
    const dict = this.toObject(fields) as PdfDict
    return this.register(dict)
  }

  /** Makes a stream. With a "Filter" among the fields the data is taken as already encoded by it. */
  addStream(fields: PdfFields, data: Uint8Array): PdfDictionary {
    return this.register(new PdfStream(this.toObject(fields) as PdfDict, data))
  }

  register(dict: PdfDict): PdfDictionary {
    this.pdf.context.registry.register(dict)
    this.changed()
    return this.wrap(dict)
  }

  /** Gives a dictionary that stood inside another one a number of its own. */
  makeIndirect(dictionary: PdfDictionary): PdfDictionary {
    return dictionary.objectNumber === undefined ? this.register(dictionary.raw) : dictionary
  }

  referenceOf(dict: PdfDict): PdfRef | undefined {
    return this.pdf.context.registry.getRef(dict) ?? undefined
  }

  /** Follows references; null and what is missing give undefined. */
  resolve(value: PdfObject | undefined | null): PdfObject | undefined {
    let resolved = value
    for (let hops = 0; resolved instanceof PdfRef; hops++) resolved = hops < 20 ? this.get(resolved) : null
    return resolved && !(resolved instanceof PdfNull) ? resolved : undefined
  }

  wrap(dict: PdfDict): PdfDictionary {
    const wrapper = this.wrappers.get(dict) ?? new PdfDictionary(this, dict)
    this.wrappers.set(dict, wrapper)
    return wrapper
  }

  toValue(value: PdfObject, depth = 0): PdfValue {
    if (value instanceof PdfDict) return this.wrap(value)
    if (value instanceof PdfNumber || value instanceof PdfBool) return value.value
    if (value instanceof PdfName) return new Name(value.value)
    if (value instanceof PdfString) return readText(value)
    if (value instanceof PdfArray) return this.toList(value, depth)
    return null
  }

  toList(array: PdfArray, depth = 0): PdfValue[] {
    if (depth > MAX_NESTING) return []
    return [...array].map((entry) => {
      const value = this.resolve(entry)
      return value === undefined ? null : this.toValue(value, depth + 1)
    })
  }

  toObject(value: PdfInput): PdfObject {
    return toLibraryObject(value, (dictionary) => {
      if (dictionary.raw !== this.wrappers.get(dictionary.raw)?.raw) throw new Error('Object of another document')
      // Streams must be indirect.
      if (dictionary.isStream) this.makeIndirect(dictionary)
      return this.referenceOf(dictionary.raw) ?? dictionary.raw
    })
  }

  decode(stream: PdfStream): Uint8Array {
    const list = (key: string) => {
      const value = this.resolve(stream.get(key))
      return value instanceof PdfArray ? [...value].map((entry) => this.resolve(entry)) : [value]
    }
    const parameters = [...list('DecodeParms')]
    let data = stream.data
    try {
      // One filter at a time: the library confuses parameters when some filters have none.
      for (const [index, filter] of list('Filter').entries()) {
        // Decrypted already.
        if (!(filter instanceof PdfName) || filter.value === 'Crypt') continue
        const own = parameters[index]
        const step = new PdfStream([['Filter', filter]], data)
        if (own instanceof PdfDict) step.set('DecodeParms', this.withDirectValues(own))
        data = step.getDecodedData()
      }
      return data
    } catch {
      return new Uint8Array()
    }
  }

  private withDirectValues(dict: PdfDict): PdfDict {
    return new PdfDict([...dict].map(([key, value]) => [key, this.resolve(value) ?? PdfNull.instance]))
  }
}

/** The library decrypts nothing where the trailer itself holds no ID. Without any, keys are made as of an empty one. */
function withFileId(bytes: Uint8Array, store: ObjectStore): Uint8Array {
  const id = store.resolve(store.trailer.get('ID'))
  const isSound = id instanceof PdfArray && id.at(0) instanceof PdfString
  store.trailer.set('ID', isSound ? id : store.toObject(['', '']))
  return joinBytes([bytes, appendedUpdate(store, bytes)])
}

/** Decrypting marks every object as changed; without this, each update would hold all that was ever read. */
function settleDecrypted(pdf: PDF) {
  const { registry, info } = pdf.context
  const resolver = Reflect.get(registry, 'resolver') as (ref: PdfRef) => PdfObject | null
  const settle = (value: PdfObject | null): PdfObject | null => {
    if (value instanceof PdfDict) {
      value.clearDirty()
      for (const [, entry] of value) settle(entry)
    } else if (value instanceof PdfArray) {
      value.clearDirty()
      for (const entry of value) settle(entry)
    }
    return value
  }
  for (const [, object] of registry.getLoadedObjects()) settle(object)
  const readStream = info.securityHandler && streamReader(info.securityHandler)
  registry.setResolver((ref) => {
    const object = resolver(ref)
    return settle(readStream && object instanceof PdfStream ? readStream(object, ref) : object)
  })
}
