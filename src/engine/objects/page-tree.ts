import type { ObjectStore } from './object-store'
import { name, PdfDictionary } from './values'

/** What pages take from the nodes above them. */
export const INHERITED = ['Resources', 'MediaBox', 'CropBox', 'Rotate'] as const
export type InheritedKey = (typeof INHERITED)[number]

/** More levels than any sound file has. */
const MAX_DEPTH = 100

/**
 * The pages in order, with the tree nodes that hold them. Changes touch only the nodes around a page, so that an
 * update of a long document stays small.
 */
export class PageTree {
  readonly pages: PdfDictionary[] = []
  /** Where each page and node really hangs; the "Parent" keys of damaged files say otherwise. */
  private readonly parents = new Map<PdfDictionary, PdfDictionary>()
  private readonly root: PdfDictionary

  constructor(private readonly store: ObjectStore) {
    const { catalog } = store
    const top = catalog.dictionary('Pages')
    // Some files with one page name that itself.
    const isPage = top?.name('Type') === 'Page' && !top.has('Kids')
    this.root = top && !isPage ? top : this.makeRoot(catalog, isPage ? [top] : [])
    this.collect(this.root, 0, new Set([this.root]))
  }

  private makeRoot(catalog: PdfDictionary, pages: readonly PdfDictionary[]): PdfDictionary {
    const root = this.store.add({ Type: name('Pages'), Count: pages.length, Kids: pages })
    for (const page of pages) page.set('Parent', root)
    catalog.set('Pages', root)
    return root
  }

  /** What a node says wrongly of itself is set right, for others go by that. */
  private collect(node: PdfDictionary, depth: number, seen: Set<PdfDictionary>) {
    const before = this.pages.length
    const entries = node.list('Kids') ?? []
    const kids: PdfDictionary[] = []
    for (const kid of entries) {
      if (!(kid instanceof PdfDictionary)) continue
      // Some files leave the type out.
      const isNode = kid.name('Type') === 'Pages' || (kid.name('Type') !== 'Page' && kid.has('Kids'))
      if (isNode) {
        if (seen.has(kid) || depth > MAX_DEPTH) continue
        seen.add(kid)
        kids.push(kid)
        this.parents.set(kid, node)
        this.collect(kid, depth + 1, seen)
        continue
      }
      // A page that is shown twice becomes two, or a change to one would show on both. Pages are found by their number.
      const isOwn = !seen.has(kid) && kid.objectNumber !== undefined
      const page = isOwn ? kid : this.store.add(kid.fields())
      kids.push(page)
      seen.add(page)
      this.parents.set(page, node)
      this.pages.push(page)
    }
    const count = this.pages.length - before
    if (entries.length !== kids.length || entries.some((entry, place) => entry !== kids[place])) node.set('Kids', kids)
    if (node.number('Count') !== count) node.set('Count', count)
  }

  /** A page's own value, or that of the nearest node above it. */
  inherited(page: PdfDictionary, key: InheritedKey): PdfDictionary | undefined {
    let node: PdfDictionary | undefined = page
    for (let depth = 0; node && depth <= MAX_DEPTH; depth++) {
      if (node.has(key)) return node
      node = this.parents.get(node)
    }
    return undefined
  }

  /** Gives a page for its own what it takes from above, so that it can hang elsewhere. */
  settle(page: PdfDictionary) {
    for (const key of INHERITED) {
      const owner = this.inherited(page, key)
      if (owner && owner !== page) page.raw.set(key, owner.raw.get(key) ?? this.store.toObject(null))
    }
    this.store.changed()
  }

  /** Each page names its resources itself, and no node above holds on to those of pages that are gone. */
  settleResources() {
    for (const page of this.pages) {
      const owner = this.inherited(page, 'Resources')
      if (owner && owner !== page) page.set('Resources', owner.dictionary('Resources'))
    }
    for (const node of new Set(this.parents.values())) node.remove('Resources')
  }

  /** A page that hangs in a new place must not take anything from there. */
  private seal(page: PdfDictionary) {
    const parent = this.parents.get(page)
    if (!parent) return
    if (!page.has('Rotate') && this.inherited(parent, 'Rotate')) page.set('Rotate', 0)
    if (!page.has('CropBox') && this.inherited(parent, 'CropBox')) page.set('CropBox', page.numbers('MediaBox'))
    if (!page.has('Resources')) page.set('Resources', {})
  }

  private addToCounts(from: PdfDictionary, change: number) {
    let node: PdfDictionary | undefined = from
    for (let depth = 0; node && depth <= MAX_DEPTH; depth++) {
      node.set('Count', (node.number('Count') ?? 0) + change)
      node = this.parents.get(node)
    }
  }

  /** The first of the new pages stands at the index afterwards. They must have their own size and resources. */
  insert(index: number, pages: readonly PdfDictionary[]) {
    const at = Math.max(0, Math.min(index, this.pages.length))
    const neighbour = this.pages[at - 1] ?? this.pages[at]
    const parent = (neighbour && this.parents.get(neighbour)) ?? this.root
    const kids = parent.dictionaries('Kids')
    const place = neighbour ? kids.indexOf(neighbour) + (at > 0 ? 1 : 0) : kids.length
    kids.splice(place, 0, ...pages.map((page) => this.store.makeIndirect(page)))
    parent.set('Kids', kids)
    this.addToCounts(parent, pages.length)
    this.pages.splice(at, 0, ...pages)
    for (const page of pages) {
      page.set('Parent', parent)
      this.parents.set(page, parent)
      this.seal(page)
    }
  }

  private takeOut(index: number): PdfDictionary | undefined {
    const page = this.pages[index]
    const parent = page && this.parents.get(page)
    if (!page || !parent) return undefined
    parent.set(
      'Kids',
      parent.dictionaries('Kids').filter((kid) => kid !== page),
    )
    this.addToCounts(parent, -1)
    this.parents.delete(page)
    this.pages.splice(index, 1)
    return page
  }

  remove(index: number) {
    // Bookmarks, links and the structure tree may still hold the page; its content must go all the same.
    this.takeOut(index)?.clear()
  }

  /** The pages in between make room. */
  move(from: number, to: number) {
    const page = this.pages[from]
    if (!page || from === to) return
    this.settle(page)
    this.takeOut(from)
    this.insert(to, [page])
  }

  exchange(a: number, b: number) {
    const first = this.pages[a]
    const second = this.pages[b]
    const firstParent = first && this.parents.get(first)
    const secondParent = second && this.parents.get(second)
    if (!first || !second || !firstParent || !secondParent || first === second) return
    this.settle(first)
    this.settle(second)
    for (const parent of new Set([firstParent, secondParent])) {
      const kids = parent.dictionaries('Kids')
      parent.set(
        'Kids',
        kids.map((kid) => (kid === first ? second : kid === second ? first : kid)),
      )
    }
    first.set('Parent', secondParent)
    second.set('Parent', firstParent)
    this.parents.set(first, secondParent)
    this.parents.set(second, firstParent)
    this.pages[a] = second
    this.pages[b] = first
    this.seal(first)
    this.seal(second)
  }
}
