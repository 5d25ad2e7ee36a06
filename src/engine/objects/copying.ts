import { PdfArray, PdfDict, PdfName, PdfNull, PdfNumber, type PdfObject, PdfRef, PdfStream } from './library'
import type { ObjectStore } from './object-store'
import { INHERITED, type PageTree } from './page-tree'
import type { PdfDictionary } from './values'

/** Lead from a page back into its document; elsewhere the same keys are free names. */
const PAGE_WAYS_BACK = ['Parent', 'B', 'StructParents']

/** Links to these lead out of what is copied: following them would copy the whole document. */
const OWN_PARTS = ['Page', 'Pages', 'Catalog']

const isOutsideForms = (dictionary: PdfDictionary) => OWN_PARTS.includes(dictionary.name('Type') ?? '')

/** By the kind of an action: the fields that it is about. They may lie on any page, with what was filled in. */
const FIELDS_OF_ACTIONS: Readonly<Record<string, string>> = { ResetForm: 'Fields', SubmitForm: 'Fields', Hide: 'T' }

/** Fields of a form have names, as no other tree's nodes do. */
const isFieldWithKids = (dictionary: PdfDictionary) => dictionary.has('Kids') && dictionary.has('T')

/**
 * Copies objects of one document into another. Keep one copier for everything that goes the same way: what several
 * pages share is copied once.
 */
export class Copier {
  private readonly done = new Map<PdfObject, PdfObject>()
  private readonly pending: [PdfDictionary, PdfDictionary][] = []
  private isFilling = false
  /** By pages and fields that have not come along yet: what puts them into the lists that name them. */
  private readonly awaited = new Map<PdfObject, ((copy: PdfObject) => void)[]>()
  /** Form fields that came along; the target's form must list them. */
  readonly fields: PdfDictionary[] = []
  /** Fields and their parts that say in which font they are written. */
  readonly written: PdfDictionary[] = []
  /** Layers that came along; the target must list them, or hidden ones appear. */
  readonly layers = new Map<PdfDictionary, PdfDictionary>()

  constructor(
    private readonly source: ObjectStore,
    private readonly target: ObjectStore,
  ) {}

  /** From now on the one stands for the other. */
  link(from: PdfDictionary, to: PdfDictionary) {
    const copy = this.target.toObject(to)
    this.done.set(from.raw, copy)
    for (const enter of this.awaited.get(from.raw) ?? []) enter(copy)
    this.awaited.delete(from.raw)
  }

  private wait(object: PdfObject, enter: (copy: PdfObject) => void) {
    const others = this.awaited.get(object)
    if (others) others.push(enter)
    else this.awaited.set(object, [enter])
  }

  /** What stands for the dictionary in the target, if it came along. */
  twinOf(dictionary: PdfDictionary): PdfDictionary | undefined {
    const twin = this.target.resolve(this.done.get(dictionary.raw))
    return twin instanceof PdfDict ? this.target.wrap(twin) : undefined
  }

  /** A copy as an indirect dictionary, with everything that it refers to. */
  copy(dictionary: PdfDictionary): PdfDictionary {
    const known = this.twinOf(dictionary)
    if (known) return known
    if (isFieldWithKids(dictionary)) return this.copyField(dictionary)
    const blank = dictionary.raw instanceof PdfStream ? new PdfStream([], dictionary.raw.data) : new PdfDict()
    const copy = this.target.register(blank)
    this.link(dictionary, copy)
    // Filled one after the other: chains of objects can be longer than the stack is deep.
    this.pending.push([dictionary, copy])
    if (!this.isFilling) this.fillPending()
    return copy
  }

  /** Adds the dictionary's entries to one in the target. */
  copyEntries(from: PdfDictionary, to: PdfDictionary, without: readonly string[]) {
    this.fill(to.raw, from.raw, 0, without)
    this.target.changed()
  }

  /** The numbers by which the structure tree of the document finds its parts, once that tree has come along, too. */
  copyStructureNumbers() {
    for (const [original, copy] of this.done) {
      const twin = this.target.resolve(copy)
      if (!(original instanceof PdfDict) || !(twin instanceof PdfDict)) continue
      for (const key of ['StructParent', 'StructParents']) {
        const number = original.get(key)
        if (number instanceof PdfNumber) twin.set(key, number)
      }
    }
  }

  private fillPending() {
    this.isFilling = true
    try {
      for (let next = this.pending.pop(); next; next = this.pending.pop()) {
        const [original, copy] = next
        this.fill(copy.raw, original.raw, 0)
        if (original.name('Type') === 'OCG') this.layers.set(original, copy)
        if (original.name('Subtype') === 'Widget') this.joinField(copy, original)
      }
    } finally {
      this.isFilling = false
    }
  }

  /** A page for itself, with what it took from above. Hang it into the target's tree afterwards. */
  copyPage(page: PdfDictionary, tree: PageTree): PdfDictionary {
    // A second copy of the same page needs annotations of its own.
    for (const annotation of page.dictionaries('Annots')) this.done.delete(annotation.raw)
    const blank = new PdfDict()
    const copy = this.target.register(blank)
    // Annotations name their page: this keeps them with the copy.
    this.link(page, copy)
    for (const key of INHERITED) {
      const value = tree.inherited(page, key)?.raw.get(key)
      if (value) blank.set(key, this.copyValue(value, 0))
    }
    this.fill(blank, page.raw, 0, PAGE_WAYS_BACK)
    return copy
  }

  /** A form field without its widgets, which come with their pages. */
  private copyField(field: PdfDictionary): PdfDictionary {
    const copy = this.target.register(new PdfDict())
    this.link(field, copy)
    this.fill(copy.raw, field.raw, 0, ['Kids', 'Parent'])
    this.joinField(copy, field)
    return copy
  }

  /** Hangs a widget, or a field, under the one that it belongs to. */
  private joinField(copy: PdfDictionary, original: PdfDictionary) {
    if (copy.has('DA')) this.written.push(copy)
    const parent = original.dictionary('Parent')
    // Some programs name the page there.
    if (!parent || isOutsideForms(parent)) {
      this.fields.push(copy)
      return
    }
    const field = this.twinOf(parent) ?? this.copyField(parent)
    copy.set('Parent', field)
    field.set('Kids', [...field.dictionaries('Kids'), copy])
  }

  private fill(to: PdfDict, from: PdfDict, depth: number, without: readonly string[] = []) {
    const subtype = from.get('Subtype')
    // A form field's parent holds the widgets of all pages.
    const isWidget = subtype instanceof PdfName && subtype.value === 'Widget'
    const action = this.source.resolve(from.get('S'))
    const kind = action instanceof PdfName ? action.value : ''
    for (const [key, value] of from) {
      const isStructure = key.value.startsWith('StructParent') && value instanceof PdfNumber
      // A place among the tags leads to all of them, and the page itself is named beside it.
      const isTagPlace = kind === 'GoTo' && key.value === 'SD'
      if (key.value === 'Length' || isStructure || isTagPlace || without.includes(key.value)) continue
      if (FIELDS_OF_ACTIONS[kind] === key.value) to.set(key, this.copyFieldList(value))
      else if (!isWidget || key.value !== 'Parent') to.set(key, this.copyValue(value, depth + 1))
    }
  }

  /** Fields that aren't there yet join the list when they come along. */
  private copyFieldList(value: PdfObject): PdfArray {
    const fields = this.source.resolve(value)
    const copy = new PdfArray()
    for (const entry of fields instanceof PdfArray ? fields : [fields]) {
      const field = this.source.resolve(entry)
      if (!(field instanceof PdfDict)) {
        if (field) copy.push(field)
        continue
      }
      const known = this.done.get(field)
      if (known) copy.push(known)
      else this.wait(field, (twin) => copy.push(twin))
    }
    return copy
  }

  private copyValue(value: PdfObject, depth: number): PdfObject {
    if (depth > 500) return PdfNull.instance
    if (value instanceof PdfRef) {
      const object = this.source.resolve(value)
      if (!object) return PdfNull.instance
      const known = this.done.get(object)
      if (known) return known
      if (object instanceof PdfDict) {
        // Pages that don't come along.
        if (isOutsideForms(this.source.wrap(object))) return PdfNull.instance
        return this.target.toObject(this.copy(this.source.wrap(object)))
      }
      return this.copyValue(object, depth)
    }
    if (value instanceof PdfStream) return this.target.toObject(this.copy(this.source.wrap(value)))
    if (value instanceof PdfDict) {
      const copy = new PdfDict()
      this.fill(copy, value, depth)
      return copy
    }
    if (value instanceof PdfArray) return this.copyList(value, depth)
    return value
  }

  private copyList(list: PdfArray, depth: number): PdfArray {
    const copy = new PdfArray([...list].map((entry) => this.copyValue(entry, depth + 1)))
    // A link may share the place that it leads to with a bookmark, which comes after all pages.
    const page = list.at(0) instanceof PdfRef && copy.at(0) === PdfNull.instance && this.source.resolve(list.at(0))
    if (page) this.wait(page, (twin) => copy.set(0, twin))
    return copy
  }
}
