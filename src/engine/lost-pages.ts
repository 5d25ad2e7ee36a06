import { destinationOf, type OutlineItem, placeOf, readOutline, writeOutline } from './destinations'
import type { EngineDocument } from './document'
import { pruneTree } from './objects/trees'
import { PdfDictionary, type PdfValue } from './objects/values'

// A document speaks of its pages in many places: in its tags, its form, its bookmarks. Whoever deletes a page wants none
// of what it said to stay there.

/** A page that was taken out, and what lay on it. */
export interface LostPage {
  readonly page: PdfDictionary
  readonly annotations: readonly PdfDictionary[]
  /** The keys under which the tags have their parts. */
  readonly tagNumbers: readonly (number | undefined)[]
}

export const tagNumbersOf = (page: PdfDictionary, annotations: readonly PdfDictionary[]) => [
  page.number('StructParents'),
  ...annotations.map((annotation) => annotation.number('StructParent')),
]

type Things = ReadonlySet<PdfValue | undefined>

/** Stand for all that is in a tag: without a part of it, they aren't true any more. */
const TEXTS_OF_TAGS = ['ActualText', 'Alt', 'E']
const MAX_DEPTH = 200

export const listOf = (value: PdfValue | undefined): readonly PdfValue[] =>
  Array.isArray(value) ? value : value === undefined ? [] : [value as PdfValue]

/** Takes out of the tags what stood for the pages. */
class TagPruner {
  readonly gone = new Set<PdfDictionary>()
  private readonly seen = new Set<PdfDictionary>()

  constructor(private readonly lost: Things) {}

  private drop(tag: PdfDictionary) {
    if (this.gone.has(tag)) return
    this.gone.add(tag)
    for (const kid of listOf(tag.get('K'))) if (kid instanceof PdfDictionary && kid.has('S')) this.drop(kid)
  }

  /** Whether something was lost below the tag, and whether anything is left there that is shown. */
  prune(tag: PdfDictionary, pageAbove?: PdfDictionary, depth = 0): { hasLost: boolean; isShown: boolean } {
    if (this.seen.has(tag) || depth > MAX_DEPTH) return { hasLost: false, isShown: true }
    this.seen.add(tag)
    const page = tag.dictionary('Pg') ?? pageAbove
    const kids = listOf(tag.get('K'))
    let hasLost = !kids.length && this.lost.has(tag.dictionary('Pg'))
    let isShown = false
    const kept = kids.filter((kid) => {
      if (!(kid instanceof PdfDictionary) || !kid.has('S')) {
        // A number of marked content, with or without its page, or an annotation.
        const [own, object] = kid instanceof PdfDictionary ? [kid.dictionary('Pg'), kid.dictionary('Obj')] : []
        const isLost = this.lost.has(own ?? page) || (object !== undefined && this.lost.has(object))
        hasLost ||= isLost
        isShown ||= !isLost
        return !isLost
      }
      const below = this.prune(kid, page, depth + 1)
      hasLost ||= below.hasLost
      isShown ||= below.isShown
      return !this.gone.has(kid)
    })
    if (hasLost && !isShown) this.drop(tag)
    else if (hasLost) {
      if (kept.length < kids.length) tag.set('K', kept)
      for (const key of TEXTS_OF_TAGS) tag.remove(key)
    }
    if (this.lost.has(tag.dictionary('Pg'))) tag.remove('Pg')
    return { hasLost, isShown }
  }
}

function forgetTags({ objects }: EngineDocument, lost: Things, numbers: ReadonlySet<PdfValue | undefined>) {
  const { catalog } = objects
  const root = catalog.dictionary('StructTreeRoot')
  if (!root) return
  const pruner = new TagPruner(lost)
  const { isShown } = pruner.prune(root)
  const isGone = (tag: PdfValue) => tag === null || (tag instanceof PdfDictionary && pruner.gone.has(tag))
  const parents = root.dictionary('ParentTree')
  const names = root.dictionary('IDTree')
  if (parents) pruneTree(objects, parents, 'Nums', (key, tags) => numbers.has(key) || listOf(tags).every(isGone))
  if (names) pruneTree(objects, names, 'Names', (_, tag) => isGone(tag))
  for (const tag of pruner.gone) tag.clear()
  if (!isShown) for (const key of ['StructTreeRoot', 'MarkInfo']) catalog.remove(key)
}

/** A field that is left on another page keeps its value. */
export function forgetFields({ objects: { catalog } }: EngineDocument, widgets: Iterable<PdfDictionary>) {
  const form = catalog.dictionary('AcroForm')
  if (!form) return
  const gone = new Set(widgets)
  for (const widget of [...gone]) {
    let field = widget
    for (let parent = field.dictionary('Parent'); parent; parent = field.dictionary('Parent')) {
      const kids = parent.dictionaries('Kids')
      // Some programs name the page there.
      if (!kids.includes(field)) break
      const left = kids.filter((kid) => !gone.has(kid))
      parent.set('Kids', left)
      if (left.length) break
      gone.add(parent)
      field = parent
    }
  }
  for (const key of ['Fields', 'CO']) {
    const fields = form.dictionaries(key)
    if (fields.some((field) => gone.has(field))) {
      form.set(
        key,
        fields.filter((field) => !gone.has(field)),
      )
    }
  }
  for (const field of gone) field.clear()
}

/** A second form with all pages and values, which some viewers show in place of the first */
function forgetSecondForm({ objects: { catalog } }: EngineDocument) {
  catalog.dictionary('AcroForm')?.remove('XFA')
  catalog.remove('NeedsRendering')
}

function forgetThreads({ objects: { catalog } }: EngineDocument, lost: Things) {
  const threads = catalog.dictionaries('Threads')
  const left = threads.filter((thread) => {
    const parts = new Set<PdfDictionary>()
    for (let part = thread.dictionary('F'); part && !parts.has(part); part = part.dictionary('N')) parts.add(part)
    const kept = [...parts].filter((part) => !lost.has(part.dictionary('P')))
    if (kept.length === parts.size) return true
    for (const [index, part] of kept.entries())
      part.assign({ V: kept.at(index - 1), N: kept[(index + 1) % kept.length] })
    thread.set('F', kept[0])
    return kept.length > 0
  })
  if (left.length < threads.length) catalog.set('Threads', left)
}

/** Bookmarks of pages that are left take the place of the one above them. */
function forgetBookmarks(document: EngineDocument, lost: Things) {
  let hasLost = false
  const left = (items: readonly OutlineItem[]): OutlineItem[] =>
    items.flatMap((item) => {
      const children = left(item.children)
      const [page] = placeOf(document, item.entry && destinationOf(item.entry)) ?? []
      if (!lost.has(page)) return [{ ...item, children }]
      hasLost = true
      return children
    })
  const outline = left(readOutline(document))
  if (hasLost) writeOutline(document, outline)
  const { catalog } = document.objects
  const start = catalog.get('OpenAction')
  if (lost.has(placeOf(document, start)?.[0])) catalog.remove('OpenAction')
}

/** Names of places often are headings. */
function forgetPlaces(document: EngineDocument) {
  const { objects, pageTree } = document
  const pages = new Set<PdfValue | undefined>(pageTree.pages)
  const isLost = (value: PdfValue | undefined) => {
    const [page] = placeOf(document, value) ?? []
    return page === null || (page instanceof PdfDictionary && !pages.has(page))
  }
  const tree = objects.catalog.dictionary('Names')?.dictionary('Dests')
  if (tree) pruneTree(objects, tree, 'Names', (_, place) => isLost(place))
  const places = objects.catalog.dictionary('Dests')
  for (const key of places?.keys() ?? []) if (isLost(places?.get(key))) places?.remove(key)
}

/** Where pages lead to what programs keep of all of them: what they were made from, and whom each letter of a mailing is for. */
const KEPT_OF_ALL_PAGES = ['PieceInfo', 'DPart']

export function forgetKeptOfAllPages(page: PdfDictionary) {
  for (const key of KEPT_OF_ALL_PAGES) page.remove(key)
}

/** Web pages and their pictures, from which pages were made; some programs name the tags of all pages there, too. */
const NAMED_OF_ALL_PAGES = ['IDS', 'URLS', 'IDTree']

/** What other programs keep beside the pages; small pictures of them, too. */
function forgetKeptCopies({ objects: { catalog }, pages }: EngineDocument) {
  for (const { dictionary } of pages) forgetKeptOfAllPages(dictionary)
  for (const key of ['PieceInfo', 'DPartRoot', 'SpiderInfo']) catalog.remove(key)
  for (const key of NAMED_OF_ALL_PAGES) catalog.dictionary('Names')?.remove(key)
  const metadata = catalog.dictionary('Metadata')
  const text = metadata && new TextDecoder('utf-8', { ignoreBOM: true }).decode(metadata.data())
  const bare = text?.replace(/<(\w+:Thumbnails)\b[\s\S]*?<\/\1>/g, '')
  if (!metadata || !bare || bare === text) return
  metadata.remove('Filter')
  metadata.remove('DecodeParms')
  metadata.setData(new TextEncoder().encode(bare))
}

/** For a document that got only some of another one's pages, with what that says of itself. */
export function forgetMissingPages(document: EngineDocument) {
  forgetPlaces(document)
  forgetKeptCopies(document)
}

/** Damaged files name anything among the annotations, even the list of all pages. Only annotations have a place. */
const isPlaced = (entry: PdfDictionary) => entry.has('Rect')

/** Once they are out of the page tree. */
export function forgetPages(document: EngineDocument, lost: readonly LostPage[]) {
  const shown = new Set(document.pages.flatMap((page) => page.annotations))
  const annotations = lost.flatMap((page) => page.annotations).filter((entry) => isPlaced(entry) && !shown.has(entry))
  const pages = new Set<PdfValue | undefined>(lost.map(({ page }) => page))
  // Copies that other programs made of a page have its numbers.
  const kept = new Set(document.pages.flatMap(({ dictionary, annotations }) => tagNumbersOf(dictionary, annotations)))
  const numbers = lost.flatMap(({ tagNumbers }) => tagNumbers).filter((number) => !kept.has(number))
  forgetTags(document, new Set([...pages, ...annotations]), new Set(numbers))
  forgetThreads(document, pages)
  forgetBookmarks(document, pages)
  forgetMissingPages(document)
  forgetFields(document, annotations)
  forgetSecondForm(document)
  for (const annotation of annotations) {
    const popup = annotation.dictionary('Popup')
    if (popup && isPlaced(popup)) popup.clear()
    annotation.clear()
  }
}
