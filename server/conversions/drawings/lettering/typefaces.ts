import type { TextFont } from '../records'

const SERIF =
  /times|serif|roman(?!s|d|c\b)|garamond|georgia|cambria|book ?antiqua|palatino|century(?! ?gothic)|simsun|batang/i
const MONO = /cour(ier)?|consol|mono(?!txt)|lucida ?con|fixed|terminal/i
/** As the files of these fonts are called: "arialbd.ttf", "timesbi.ttf" */
const BOLD = /bold|black|heavy|bd\.|bi\.|z\.ttf|demi/i
const ITALIC = /ital|obliq|[a-z]{3}(i|bi)\.ttf/i

/** Drawn with a pen, they have files of their own kind: "romans.shx", "txt". */
const STROKES =
  /\.shx$|^(?!.*\.(ttf|ttc|otf)$)(txt|monotxt|simplex|complex|roman[sdct]|italic|isocp\d?|iso3098b|gost|geniso)\w*$/i

/** How wide their letters are beside those of the font that stands in for them */
const WIDTHS: readonly (readonly [RegExp, number])[] = [
  [/^isocp[23]|gost|гост/i, 0.87],
  [/^isocp(\.|$)/i, 0.95],
  [/^gbe(nor|itc)/i, 0.65],
  [/isocpeur/i, 1],
  [/isocteur/i, 1.34],
  [/arial ?n|narrow|condensed/i, 0.82],
  [/consol/i, 0.89],
  [/verdana/i, 1.13],
  [/^geniso|^iso3098/i, 1.08],
]
const STROKE_WIDTH = 1.22

/** Where letters stand for the signs of tolerances, which are written as others that look alike where no font has them */
const OF_SIGNS = /gdt/i
const SIGNS: Readonly<Record<string, string>> = {
  ...{ a: '∠', b: '⊥', c: '▱', d: '⌒', e: '○', f: '∥', g: '/○/', h: '↗', i: '≡', j: '⊕', k: '⌒', l: 'Ⓛ', m: 'Ⓜ' },
  ...{ n: 'Ø', o: '□', p: 'Ⓟ', r: '◎', s: 'Ⓢ', t: '↗↗', u: '―', v: '└┘', w: '∨', x: '↓', y: '▷', z: '⊿' },
}

export const toSigns = (letters: string): string => letters.replace(/[a-z]/g, (letter) => SIGNS[letter] ?? letter)

const known = new Map<string, TextFont>()

/** By the name of its file, or its own name */
export function fontOf(file: string, isBold = false, isItalic = false): TextFont {
  const key = `${file}${isBold}${isItalic}`
  const isOfStrokes = STROKES.test(file)
  const font = known.get(key) ?? {
    family: MONO.test(file) ? 'mono' : SERIF.test(file) ? 'serif' : 'sans',
    isBold: isBold || BOLD.test(file),
    isItalic: isItalic || ITALIC.test(file),
    width: WIDTHS.find(([name]) => name.test(file))?.[1] ?? (isOfStrokes ? STROKE_WIDTH : 1),
    isOfStrokes,
    isOfSigns: OF_SIGNS.test(file),
  }
  known.set(key, font)
  return font
}
