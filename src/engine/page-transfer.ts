import { type PageDestination, readTarget } from './destinations'
import type { EngineDocument } from './document'
import { forgetKeptOfAllPages, forgetMissingPages } from './lost-pages'
import { Copier } from './objects/copying'
import { name, nameOf, PdfDictionary, type PdfInput } from './objects/values'
import type { Sharers } from './own-resources'
import type { EnginePage } from './page'
import { readPageLabels, writePageLabels } from './page-labels'
import { fontFileOf } from './page-resources'

/** What the target has of its own, made of what its pages bring along. */
const BUILT_ANEW = ['Type', 'Version', 'Pages', 'AcroForm', 'OCProperties', 'PageLabels']

/** Signatures hold for the very bytes of a file. */
const ONLY_FOR_SIGNED = ['Perms', 'DSS']

/** Repeats what stands on the pages, also on those that were left out. */
const ABOUT_PAGES = ['StructTreeRoot', 'MarkInfo', 'Outlines', 'Threads']

interface Link {
  readonly annotation: PdfDictionary
  readonly target: PageDestination
}

function lead({ annotation, target }: Link, page: PdfDictionary) {
  annotation.remove('Dest')
  annotation.set('A', { S: name('GoTo'), D: [page, name(target.fit), ...target.values] })
}

/** Which letters a font can write: that of one form may lack those of another language. */
function encodingOf(font: PdfDictionary): string {
  const own = font.dictionary('Encoding')
  const differences = own?.list('Differences')?.map((entry) => nameOf(entry) || entry)
  return [font.name('Encoding') ?? own?.name('BaseEncoding'), ...(differences ?? [])].join(' ')
}

/**
 * Files bring along only the letters that they show: such fonts may differ even where they are called alike. Hundreds of
 * copies of one form have the same.
 */
function isSameFont(a: PdfInput | undefined, b: PdfInput | undefined): boolean {
  if (a === b || !(a instanceof PdfDictionary) || !(b instanceof PdfDictionary)) return a === b
  if (a.name('BaseFont') !== b.name('BaseFont') || encodingOf(a) !== encodingOf(b)) return false
  const [bytes, others] = [a, b].map((font) => fontFileOf(font)?.encodedData())
  return bytes?.length === others?.length && (bytes?.every((byte, index) => byte === others?.[index]) ?? true)
}

/**
 * Takes pages of one document into another, at once or one by one. What they share is copied once, and the links between
 * them still lead where they did.
 */
export class PageTransfer {
  private readonly copier: Copier
  private readonly copies = new Map<PdfDictionary, PdfDictionary>()
  private readonly originals = new Map<PdfDictionary, PdfDictionary>()
  private readonly told = new Set<PdfDictionary>()
  private readonly fieldNames = new Map<string, string>()
  /** What the target's form calls the fonts of this one. */
  private readonly fontNames = new Map<string, string>()
  /** Links to pages that have not come along yet. */
  private readonly waiting = new Map<PdfDictionary, Link[]>()

  constructor(
    private readonly source: EngineDocument,
    private readonly target: EngineDocument,
  ) {
    this.copier = new Copier(source.objects, target.objects)
  }

  /** Hang the copy into the target's page tree afterwards. */
  copy({ dictionary: page }: EnginePage): PdfDictionary {
    this.joinLayers()
    const copy = this.copier.copyPage(page, this.source.pageTree)
    this.takeLayers()
    this.takeFields()
    this.copies.set(page, copy)
    this.originals.set(copy, page)
    this.joinLinks(page, copy)
    return copy
  }

  /** What belongs to the document as a whole. Call it when all pages have come. */
  takeProperties() {
    const { source, target, copier } = this
    const { catalog, info } = source.objects
    const ownCatalog = target.objects.catalog
    const { isWhole } = this
    copier.copyEntries(catalog, ownCatalog, [...BUILT_ANEW, ...ONLY_FOR_SIGNED, ...(isWhole ? [] : ABOUT_PAGES)])
    const form = catalog.dictionary('AcroForm')
    if (isWhole && form) {
      if (!ownCatalog.has('AcroForm')) ownCatalog.set('AcroForm', { Fields: [] })
      const ownForm = ownCatalog.dictionary('AcroForm')
      if (ownForm) copier.copyEntries(form, ownForm, ownForm.keys())
    }
    if (isWhole && catalog.has('StructTreeRoot')) copier.copyStructureNumbers()
    if (info) target.objects.info = copier.copy(info)
    target.objects.protectLike(source.objects)
    this.takePageLabels()
    if (!isWhole) forgetMissingPages(target)
  }

  private get isWhole(): boolean {
    return this.source.pageTree.pages.every((page) => this.copies.has(page))
  }

  /** Copies of drawings whose resources name what only pages show that didn't come along. Each is told once. */
  takeSharers(): Sharers {
    const fresh = new Map<PdfDictionary, boolean>()
    const { isWhole } = this
    if (isWhole && !this.source.isWrittenHere) return fresh
    if (!isWhole) for (const copy of this.originals.keys()) forgetKeptOfAllPages(copy)
    const { sharers } = this.source
    const tell = (copy: PdfDictionary | undefined, hasPictures: boolean | undefined) => {
      if (copy && hasPictures !== undefined && !this.told.has(copy)) fresh.set(copy, hasPictures)
    }
    // A page may have come several times.
    for (const [copy, page] of this.originals) tell(copy, sharers.get(page))
    for (const [drawing, hasPictures] of sharers) tell(this.copier.twinOf(drawing), hasPictures)
    for (const copy of fresh.keys()) this.told.add(copy)
    return fresh
  }

  private takePageLabels() {
    const labels = readPageLabels(this.source)
    if (!labels) return
    const labelOf = new Map(this.source.pageTree.pages.map((page, index) => [this.copies.get(page), labels[index]]))
    writePageLabels(
      this.target,
      this.target.pageTree.pages.map((page) => labelOf.get(page)),
    )
  }

  /** Pages of one document may come from several files, each of which has its layers. */
  private joinLayers() {
    const fresh = this.source.layers.groups.filter(({ dictionary }) => !this.copier.twinOf(dictionary))
    for (const [group, twin] of this.target.layers.findTwins(fresh)) this.copier.link(group.dictionary, twin.dictionary)
  }

  private takeLayers() {
    if (!this.copier.layers.size) return
    for (const [original, layer] of this.copier.layers) {
      this.target.layers.tellApart(layer)
      this.target.layers.adopt(layer, this.source.layers.findByDictionary(original)?.isVisible ?? true)
      this.target.layers.followRulesOf(this.source.layers, original, layer)
    }
    this.copier.layers.clear()
    this.target.layers.adoptTree(this.source.layers.tree, ({ dictionary }) =>
      this.target.layers.findByDictionary(this.copier.twinOf(dictionary)),
    )
  }

  private takeFields() {
    const fields = this.copier.fields.splice(0)
    if (fields.length) this.joinForm(fields)
    for (const field of this.copier.written.splice(0)) this.renameFonts(field)
  }

  private joinForm(fields: readonly PdfDictionary[]) {
    const { catalog } = this.target.objects
    const form = catalog.dictionary('AcroForm')
    const defaults = this.source.objects.catalog.dictionary('AcroForm')
    const resources = defaults?.dictionary('DR')
    const present = form?.dictionaries('Fields') ?? []
    this.renameFields(fields, new Set(present.map((field) => field.text('T'))))
    const style = defaults?.text('DA')
    // The form that they join may have another one for all fields without their own.
    const bare = form && form.text('DA') !== style ? fields.filter((field) => !field.has('DA')) : []
    for (const field of bare) field.set('DA', style)
    this.copier.written.push(...bare)
    catalog.set('AcroForm', {
      DA: style,
      ...form?.fields(),
      DR: this.joinFonts(form?.dictionary('DR'), resources && this.copier.copy(resources)),
      // Viewers are to draw what was filled in; the file itself doesn't.
      NeedAppearances: defaults?.boolean('NeedAppearances') || form?.boolean('NeedAppearances') || undefined,
      Fields: [...present, ...fields],
    })
  }

  /** Fields are written with the fonts of their form, and those of several forms get one. */
  private joinFonts(present: PdfDictionary | undefined, further: PdfDictionary | undefined) {
    const added = further?.dictionary('Font')
    if (!present || present === further || !added) return present ?? further
    const fonts = { ...present.dictionary('Font')?.fields() }
    for (const [key, font] of Object.entries(added.fields())) {
      let free = this.fontNames.get(key) ?? key
      for (let copy = 2; free in fonts && !isSameFont(fonts[free], font); copy++) free = `${key}_${copy}`
      this.fontNames.set(key, free)
      fonts[free] = font
    }
    return { ...present.fields(), Font: fonts }
  }

  private renameFonts(field: PdfDictionary) {
    const style = field.text('DA')
    const renamed = style?.replace(/(?<=\/)[^\s/]+/g, (key) => this.fontNames.get(key) ?? key)
    if (renamed === style) return
    field.set('DA', renamed)
    // Some programs repeat the fonts there, by their former names.
    field.remove('DR')
  }

  /** Fields of one name share what is filled in. Two copies of the same form must keep theirs apart. */
  private renameFields(fields: readonly PdfDictionary[], taken: ReadonlySet<string | undefined>) {
    for (const field of fields) {
      const original = field.text('T')
      if (original === undefined) continue
      let free = this.fieldNames.get(original)
      for (let copy = 1; free === undefined; copy++) {
        const candidate = copy === 1 ? original : `${original} (${copy})`
        if (!taken.has(candidate)) free = candidate
      }
      this.fieldNames.set(original, free)
      field.set('T', free)
    }
  }

  private joinLinks(page: PdfDictionary, copy: PdfDictionary) {
    const annotations = copy.dictionaries('Annots')
    for (const [index, original] of page.dictionaries('Annots').entries()) {
      const annotation = annotations[index]
      // Names of places belong to the whole file: they don't come along, so each link gets the place itself.
      const target = readTarget(this.source, original)
      const page = target && this.source.pageTree.pages[target.pageIndex]
      if (!annotation || !page) continue
      const link = { annotation, target }
      const known = this.copies.get(page)
      if (known) lead(link, known)
      else this.waiting.set(page, [...(this.waiting.get(page) ?? []), link])
    }
    for (const link of this.waiting.get(page) ?? []) lead(link, copy)
    this.waiting.delete(page)
  }
}
