import type { PdfDictionary } from './objects/values'

const FONT_FILES = ['FontFile', 'FontFile2', 'FontFile3']

function descriptorOf(font: PdfDictionary): PdfDictionary | undefined {
  const [descendant] = font.dictionaries('DescendantFonts')
  return (descendant ?? font).dictionary('FontDescriptor')
}

export function hasFontFile(font: PdfDictionary): boolean {
  const descriptor = descriptorOf(font)
  return FONT_FILES.some((key) => descriptor?.has(key))
}

export function fontFileOf(font: PdfDictionary): PdfDictionary | undefined {
  const descriptor = descriptorOf(font)
  return FONT_FILES.flatMap((key) => descriptor?.dictionary(key) ?? [])[0]
}

export const entriesOf = (resources: PdfDictionary, kind: string): PdfDictionary[] => {
  const entries = resources.dictionary(kind)
  return (entries?.keys() ?? []).flatMap((key) => entries?.dictionary(key) ?? [])
}

type Seen = Pick<WeakSet<PdfDictionary>, 'has' | 'add'>

/** The resources of a drawing and of the forms in it, leaving out those that were seen before. */
export function* resourcesIn(resources: PdfDictionary | undefined, seen: Seen): Generator<PdfDictionary> {
  if (!resources || seen.has(resources)) return
  seen.add(resources)
  yield resources
  for (const form of entriesOf(resources, 'XObject')) yield* resourcesIn(form.dictionary('Resources'), seen)
}

export function* fontsIn(resources: PdfDictionary | undefined, seen: Seen): Generator<PdfDictionary> {
  for (const part of resourcesIn(resources, seen)) yield* entriesOf(part, 'Font')
}
