import type { TextFont } from './records'

const SERIF =
  /times|serif|roman(?!s|d|c\b)|garamond|georgia|cambria|book ?antiqua|palatino|century(?! ?gothic)|simsun|batang/i
const MONO = /cour(ier)?|consol|mono(?!txt)|lucida ?con|fixed|terminal/i
/** As the files of these fonts are called: "arialbd.ttf", "timesbi.ttf" */
const BOLD = /bold|black|heavy|bd\.|bi\.|z\.ttf|demi/i
const ITALIC = /ital|obliq|[a-z]{3}(i|bi)\.ttf/i

/** How wide their letters are beside Arimo's, where that differs */
const WIDTHS: readonly (readonly [RegExp, number])[] = []

const known = new Map<string, TextFont>()

/** By the name of its file, or its own name */
export function fontOf(file: string, isBold = false, isItalic = false): TextFont {
  const key = `${file}${isBold}${isItalic}`
  const font = known.get(key) ?? {
    family: MONO.test(file) ? 'mono' : SERIF.test(file) ? 'serif' : 'sans',
    isBold: isBold || BOLD.test(file),
    isItalic: isItalic || ITALIC.test(file),
    width: WIDTHS.find(([name]) => name.test(file))?.[1] ?? 1,
  }
  known.set(key, font)
  return font
}
