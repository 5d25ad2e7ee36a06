import type { EngineDocument } from './document'
import { Name, name, PdfDictionary, type PdfFields, type PdfInput, type PdfValue } from './objects/values'

/** How a viewer shows the page that it goes to, in the file format's own words. */
export type DestinationFit = 'XYZ' | 'Fit' | 'FitH' | 'FitV' | 'FitR' | 'FitB' | 'FitBH' | 'FitBV'

const FITS: readonly string[] = [
  'XYZ',
  'Fit',
  'FitH',
  'FitV',
  'FitR',
  'FitB',
  'FitBH',
  'FitBV',
] satisfies DestinationFit[]

/** A place in the document. */
export interface PageDestination {
  readonly pageIndex: number
  readonly fit: DestinationFit
  /** XYZ: left, top, zoom. FitR: left, bottom, right, top. FitH and FitBH: top. FitV and FitBV: left. */
  readonly values: readonly (number | null)[]
}

type Names = Map<string, PdfValue>

/** Takes in all names of a tree; damaged trees may run in circles. */
function collectNames(
  node: PdfDictionary | undefined,
  into: Names = new Map(),
  seen = new Set<PdfDictionary>(),
): Names {
  if (!node || seen.has(node)) return into
  seen.add(node)
  const names = node.list('Names') ?? []
  for (let i = 0; i + 1 < names.length; i += 2) {
    const [key, value] = [names[i], names[i + 1]]
    if (typeof key === 'string' && value !== undefined && !into.has(key)) into.set(key, value)
  }
  for (const kid of node.dictionaries('Kids')) collectNames(kid, into, seen)
  return into
}

/** Long books have thousands of bookmarks, each with a name to be found. */
const destinationNames = new WeakMap<EngineDocument, { readonly revision: number; readonly names: Names }>()

function findDestination(document: EngineDocument, key: string): PdfValue | undefined {
  const { catalog, revision } = document.objects
  let known = destinationNames.get(document)
  if (known?.revision !== revision) {
    known = { revision, names: collectNames(catalog.dictionary('Names')?.dictionary('Dests')) }
    destinationNames.set(document, known)
  }
  return catalog.dictionary('Dests')?.get(key) ?? known?.names.get(key)
}

/** A destination in any of its forms, a list, a name, or a dictionary around either, as the list: first comes the page. */
export function placeOf(
  document: EngineDocument,
  value: PdfValue | undefined,
  depth = 0,
): readonly PdfValue[] | undefined {
  if (depth > 5) return undefined
  if (value instanceof Name || typeof value === 'string') {
    const key = value instanceof Name ? value.value : value
    return placeOf(document, findDestination(document, key), depth + 1)
  }
  if (value instanceof PdfDictionary) return placeOf(document, value.get('D'), depth + 1)
  return Array.isArray(value) ? value : undefined
}

function readDestination(document: EngineDocument, value: PdfValue | undefined): PageDestination | undefined {
  const [page, fit, ...values] = placeOf(document, value) ?? []
  const pageIndex = page instanceof PdfDictionary ? document.pageTree.pages.indexOf(page) : page
  if (typeof pageIndex !== 'number' || pageIndex < 0) return undefined
  const kind = fit instanceof Name && FITS.includes(fit.value) ? (fit.value as DestinationFit) : 'Fit'
  return { pageIndex, fit: kind, values: values.map((entry) => (typeof entry === 'number' ? entry : null)) }
}

/** Undefined for a page that the document doesn't have. */
export function writeDestination(document: EngineDocument, target: PageDestination): PdfInput | undefined {
  const page = document.pageTree.pages[target.pageIndex]
  return page && [page, name(target.fit), ...target.values]
}

/** Where an annotation or bookmark leads inside the document, by its own destination or by its action. */
export function destinationOf(owner: PdfDictionary): PdfValue | undefined {
  const action = owner.dictionary('A')
  const isGoTo = action?.name('S') === 'GoTo'
  return owner.get('Dest') ?? (isGoTo ? action?.get('D') : undefined)
}

export const readTarget = (document: EngineDocument, owner: PdfDictionary): PageDestination | undefined =>
  readDestination(document, destinationOf(owner))

export interface OutlineItem {
  readonly title: string
  readonly target?: PageDestination
  /** Of the document's outline as it is. */
  readonly entry?: PdfDictionary
  readonly children: readonly OutlineItem[]
}

export function readOutline(document: EngineDocument): OutlineItem[] {
  const seen = new Set<PdfDictionary>()
  const read = (parent: PdfDictionary | undefined): OutlineItem[] => {
    const items: OutlineItem[] = []
    // Damaged outlines may run in circles.
    for (let item = parent?.dictionary('First'); item && !seen.has(item); item = item.dictionary('Next')) {
      seen.add(item)
      const target = readTarget(document, item)
      items.push({ title: item.text('Title') ?? '', ...(target && { target }), entry: item, children: read(item) })
    }
    return items
  }
  return read(document.objects.catalog.dictionary('Outlines'))
}

/** How an entry looked, and where it led outside the document. */
function restOfEntry({ entry, target }: OutlineItem): PdfFields {
  const { C, F, A } = entry?.fields() ?? {}
  return { C, F, A: target ? undefined : A }
}

/** Replaces the whole outline. Items that had an entry in it keep what else that said. */
export function writeOutline(document: EngineDocument, items: readonly OutlineItem[]) {
  const { objects } = document
  if (!items.length) {
    objects.catalog.remove('Outlines')
    return
  }
  const fill = (parent: PdfDictionary, children: readonly OutlineItem[]): number => {
    const entries = children.map((child) => {
      const destination = child.target && writeDestination(document, child.target)
      return objects.add({ ...restOfEntry(child), Title: child.title, Parent: parent, Dest: destination })
    })
    let count = entries.length
    for (const [index, entry] of entries.entries()) {
      entry.assign({ Prev: entries[index - 1], Next: entries[index + 1] })
      const child = children[index]
      const inner = fill(entry, child?.children ?? [])
      // What is folded counts below zero, and not for what is above it.
      if (inner && (child?.entry?.number('Count') ?? 0) < 0) entry.set('Count', -inner)
      else count += inner
    }
    if (entries.length) parent.assign({ First: entries[0], Last: entries.at(-1), Count: count })
    return count
  }
  const root = objects.add({ Type: name('Outlines') })
  fill(root, items)
  objects.catalog.set('Outlines', root)
}
