import { listOf } from './lost-pages'
import { findInNumberTree } from './objects/trees'
import { PdfDictionary } from './objects/values'
import type { EnginePage } from './page'

/** Deeper than any file nests its parts */
const DEEPEST = 32

/** A plain "H" has its level from the parts around it, which is hardly ever used. */
const LEVELS = new Map(Object.entries({ Title: 1, H: 2, H1: 1, H2: 2, H3: 3, H4: 4, H5: 5, H6: 6 }))

/**
 * Tagged files say which of their texts are headings. Gives their levels by the number that marks such a text among the
 * page's drawings. PDFium would look at the parts of all pages for each page, and a book has a hundred thousand.
 */
export function readHeadings({ document: { objects }, dictionary }: EnginePage): ReadonlyMap<number, number> {
  const root = objects.catalog.dictionary('StructTreeRoot')
  const tree = root?.dictionary('ParentTree')
  const key = dictionary.number('StructParents')
  const parts = tree && key !== undefined ? listOf(findInNumberTree(objects, tree, key)) : []
  const roles = root?.dictionary('RoleMap')
  const levelOf = (part: PdfDictionary | undefined, depth = 0): number | undefined => {
    const type = part?.name('S')
    if (!type || depth > DEEPEST) return undefined
    return LEVELS.get(roles?.name(type) ?? type) ?? levelOf(part?.dictionary('P'), depth + 1)
  }
  const levels = new Map<number, number>()
  for (const [content, part] of parts.entries()) {
    const level = part instanceof PdfDictionary ? levelOf(part) : undefined
    if (level) levels.set(content, level)
  }
  return levels
}
