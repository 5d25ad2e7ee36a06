import type { Paragraph } from './flowing-pages'

export interface DrawnFigure {
  readonly bytes: Uint8Array
  readonly type: 'image/png' | 'image/jpeg'
  /** On its page, in points, as all that follows */
  readonly left: number
  readonly width: number
  readonly height: number
}

/** Side by side, from left to right */
export interface DrawnRow {
  readonly kind: 'figures'
  readonly figures: readonly DrawnFigure[]
  readonly spaceAbove: number
}

/** Lies behind the text that follows, and takes no room. */
export interface DrawnHandwriting {
  readonly kind: 'handwriting'
  readonly picture: DrawnFigure
  readonly down: number
}

/** A page with its figures drawn */
export interface WrittenPage {
  readonly width: number
  readonly height: number
  readonly left: number
  readonly right: number
  readonly blocks: readonly (Paragraph | DrawnRow | DrawnHandwriting)[]
}

/** Fonts that belong to printing programs, by what every office program has in their place */
const REPLACED: readonly (readonly [RegExp, string])[] = [
  [/^(Nimbus ?Rom|CM(R|BX|TI)\d|LMRoman|Times)/, 'Times New Roman'],
  [/^(Nimbus ?Mon|CMTT|LMMono|Courier)/, 'Courier New'],
  [/^(Nimbus ?San|CMSS|LMSans|Helvetica|$)/, 'Arial'],
]

/** What a font's name says: "ABCDEF+TimesNewRomanPS-BoldItalicMT" */
export function readFontName(name: string) {
  const plain = name.replace(/^[A-Z]{6}\+/, '')
  const [family = '', style = ''] = plain.split(/[-,]/)
  return {
    family:
      REPLACED.find(([pattern]) => pattern.test(family))?.[1] ??
      family.replace(/(PS)?(MT)?$/, '').replace(/([a-z])([A-Z])/g, '$1 $2'),
    isBold: /bold|black|heavy|medi$|^CMBX/i.test(style || plain),
    isItalic: /ital|oblique|^CMTI/i.test(style || plain),
  }
}

// What XML can't hold would make the whole file unreadable.
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is taken out
const FORBIDDEN = /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]/g
/** Half of a letter beyond the first 65,536 */
const LONE_HALVES = /\p{Surrogate}/gu
const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }

export const escapeMarkup = (text: string) =>
  text
    .replace(FORBIDDEN, '')
    .replace(LONE_HALVES, '\ufffd')
    .replace(/[&<>"]/g, (letter) => ENTITIES[letter] ?? letter)

export const textOfParagraph = ({ runs }: Paragraph) => runs.map(({ text }) => text).join('')

/** Pages are parted by form feeds, as printers and editors know them. */
export const toPlainText = (pages: readonly WrittenPage[]): string =>
  pages
    .map(({ blocks }) =>
      blocks
        .flatMap((block) => (block.kind === 'text' ? [block] : []))
        .map(
          (block, index) => `${index > 0 && block.spaceAbove > block.size / 3 ? '\n' : ''}${textOfParagraph(block)}\n`,
        )
        .join(''),
    )
    .join('\f')
