import type { Pdfium } from './loader'

/** Longer than all that name headings, and deeper than any file nests its parts */
const LONGEST_TYPE = 16
const DEEPEST = 32

/** A plain "H" has its level from the parts around it, which is hardly ever used. */
const LEVELS: Readonly<Record<string, number>> = { Title: 1, H: 2, H1: 1, H2: 2, H3: 3, H4: 4, H5: 5, H6: 6 }

/**
 * Tagged files say which of their texts are headings. Gives their levels by the number that marks such a text among the
 * page's drawings.
 */
export function readHeadings(pdfium: Pdfium, page: number): ReadonlyMap<number, number> {
  const levels = new Map<number, number>()
  const ask = (name: string, ...args: number[]) => pdfium.lookUp(name)(...args)
  const tree = ask('FPDF_StructTree_GetForPage', page)
  if (!tree) return levels

  const readType = (element: number) =>
    pdfium.withMemory(LONGEST_TYPE * 2, (memory) => {
      const length = ask('FPDF_StructElement_GetType', element, memory, LONGEST_TYPE * 2)
      if (length < 2 || length > LONGEST_TYPE * 2) return ''
      return new TextDecoder('utf-16le').decode(pdfium.bytes.slice(memory, memory + length - 2))
    })
  const read = (element: number, levelAround: number | undefined, depth: number) => {
    const level = levelAround ?? LEVELS[readType(element)]
    const count = ask('FPDF_StructElement_CountChildren', element)
    for (let index = 0; index < count; index++) {
      const content = ask('FPDF_StructElement_GetChildMarkedContentID', element, index)
      if (level && content >= 0) levels.set(content, level)
      const child = ask('FPDF_StructElement_GetChildAtIndex', element, index)
      if (child && depth < DEEPEST) read(child, level, depth + 1)
    }
  }
  try {
    const count = ask('FPDF_StructTree_CountChildren', tree)
    for (let index = 0; index < count; index++) {
      const element = ask('FPDF_StructTree_GetChildAtIndex', tree, index)
      if (element) read(element, undefined, 0)
    }
  } finally {
    ask('FPDF_StructTree_Close', tree)
  }
  return levels
}
