import { Copier } from './copying'
import { PDF } from './library'
import { ObjectStore } from './object-store'
import type { PdfDictionary } from './values'

/** A font in a document, with the glyphs of the characters it was embedded for. */
export interface EmbeddedFont {
  readonly dictionary: PdfDictionary
  /** A text as it is written in a content stream: without brackets, in the order in which it is to be drawn. */
  encode(text: string): string
}

const hex = (glyph: number) => glyph.toString(16).padStart(4, '0')

/**
 * Embeds a font file. The object library writes fonts only when it saves a document for the first time, hence a small
 * document of its own from which the font is taken.
 */
export async function embedFont(target: ObjectStore, file: Uint8Array, characters: string): Promise<EmbeddedFont> {
  const pdf = PDF.create()
  const font = pdf.embedFont(file)
  pdf.addPage().drawText(characters, { font })
  const source = await ObjectStore.load(await pdf.save({ subsetFonts: true }))
  const [page] = source.catalog.dictionary('Pages')?.dictionaries('Kids') ?? []
  const fonts = page?.dictionary('Resources')?.dictionary('Font')
  const [key = ''] = fonts?.keys() ?? []
  const dictionary = fonts?.dictionary(key)
  if (!dictionary) throw new Error('The font was not written')
  return {
    dictionary: new Copier(source, target).copy(dictionary),
    encode: (text) => font.encodeTextToGids(text).map(hex).join(''),
  }
}
