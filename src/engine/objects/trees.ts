import { PdfArray, PdfNumber } from './library'
import type { ObjectStore } from './object-store'
import { PdfDictionary, type PdfValue } from './values'

/**
 * Takes entries out of a tree of names or numbers. The others keep their very bytes, by which they are looked for. Answers
 * whether anything is left.
 */
export function pruneTree(
  objects: ObjectStore,
  node: PdfDictionary,
  kind: 'Names' | 'Nums',
  isGone: (key: PdfValue | undefined, value: PdfValue) => boolean,
  seen = new Set<PdfDictionary>(),
): boolean {
  seen.add(node)
  const entries = objects.resolve(node.raw.get(kind))
  if (entries instanceof PdfArray) {
    const pairs = [...entries].flatMap((key, index, all) => (index % 2 ? [] : [[key, all[index + 1]] as const]))
    const kept = pairs.filter(([key, value]) => {
      const [name, thing] = objects.toList(new PdfArray(value ? [key, value] : [key]))
      return thing !== undefined && !isGone(name, thing)
    })
    if (kept.length < pairs.length) {
      node.raw.set(kind, new PdfArray(kept.flatMap(([key, value]) => (value ? [key, value] : []))))
      const [first, last] = [kept[0]?.[0], kept.at(-1)?.[0]]
      if (node.has('Limits') && first && last) node.raw.set('Limits', new PdfArray([first, last]))
      objects.changed()
    }
    return kept.length > 0
  }
  const kids = node.dictionaries('Kids')
  const kept = kids.filter((kid) => !seen.has(kid) && pruneTree(objects, kid, kind, isGone, seen))
  if (kept.length < kids.length) node.set('Kids', kept)
  const limits = [kept[0], kept.at(-1)].map((kid) => kid && objects.resolve(kid.raw.get('Limits')))
  const [first, last] = limits.map((pair) => (pair instanceof PdfArray ? [...pair] : []))
  if (node.has('Limits') && first?.[0] && last?.[1]) node.raw.set('Limits', new PdfArray([first[0], last[1]]))
  return kept.length > 0
}

/** The dictionaries of a tree of numbers. Damaged trees may run in circles: each node is read once. */
export function readNumberTree(root: PdfDictionary): Map<number, PdfDictionary> {
  const [found, nodes] = [new Map<number, PdfDictionary>(), new Set([root])]
  // What is added meanwhile has its turn, too.
  for (const node of nodes) {
    const entries = node.list('Nums') ?? []
    for (let i = 0; i + 1 < entries.length; i += 2) {
      const [number, entry] = [entries[i], entries[i + 1]]
      if (typeof number === 'number' && entry instanceof PdfDictionary) found.set(number, entry)
    }
    for (const kid of node.dictionaries('Kids')) nodes.add(kid)
  }
  return found
}

/** What a tree has under the number. The rest of it isn't read: there may be a hundred thousand things. */
export function findInNumberTree(
  objects: ObjectStore,
  node: PdfDictionary,
  number: number,
  seen = new Set<PdfDictionary>(),
): PdfValue | undefined {
  seen.add(node)
  const entries = objects.resolve(node.raw.get('Nums'))
  if (entries instanceof PdfArray) {
    const all = [...entries]
    const at = all.findIndex((key, index) => index % 2 === 0 && key instanceof PdfNumber && key.value === number)
    const found = at < 0 ? undefined : objects.resolve(all[at + 1])
    return found && objects.toValue(found)
  }
  for (const kid of node.dictionaries('Kids')) {
    const [first = -Infinity, last = Infinity] = kid.numbers('Limits') ?? []
    const mayHold = first <= number && number <= last && !seen.has(kid)
    const found = mayHold ? findInNumberTree(objects, kid, number, seen) : undefined
    if (found !== undefined) return found
  }
  return undefined
}
