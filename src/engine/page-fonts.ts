import type { PdfDictionary } from './objects/values'

const FONT_FILES = ['FontFile', 'FontFile2', 'FontFile3']

export function hasFontFile(font: PdfDictionary): boolean {
  const [descendant] = font.dictionaries('DescendantFonts')
  const descriptor = (descendant ?? font).dictionary('FontDescriptor')
  return FONT_FILES.some((key) => descriptor?.has(key))
}

const entriesOf = (resources: PdfDictionary, kind: string): PdfDictionary[] => {
  const entries = resources.dictionary(kind)
  return (entries?.keys() ?? []).flatMap((key) => entries?.dictionary(key) ?? [])
}

/** The fonts of a drawing and of the forms in it, leaving out resources that were seen before. */
export function* fontsIn(
  resources: PdfDictionary | undefined,
  seen: Pick<WeakSet<PdfDictionary>, 'has' | 'add'>,
): Generator<PdfDictionary> {
  if (!resources || seen.has(resources)) return
  seen.add(resources)
  yield* entriesOf(resources, 'Font')
  for (const form of entriesOf(resources, 'XObject')) yield* fontsIn(form.dictionary('Resources'), seen)
}
