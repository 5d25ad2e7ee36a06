import { codePoint } from 'dingbat-to-unicode'
import type { LineLetter, TextLine } from '@/pdf-worker/text-lines'

/** Signs that hardly any font has, by those that look the same and are everywhere */
const COMMON: Readonly<Record<string, string>> = {
  '\u{2b9a}': '\u27a2',
  '\u{26ab}': '\u25cf',
  '\u{25fc}': '\u25a0',
  '\u{1f78e}': '\u25a1',
  '\u{1f78f}': '\u25a1',
  '\u{1f790}': '\u25a1',
  '\u{1f79f}': '\u25c6',
  '\u{1f53e}': '\u25cb',
  '\u{2b58}': '\u25cb',
  '\u{1f5f6}': '\u2717',
  '\u{1f5f7}': '\u2612',
  '\u{1f5f9}': '\u2611',
  '\u{1f868}': '\u2190',
  '\u{1f869}': '\u2191',
  '\u{1f86a}': '\u2192',
  '\u{1f86b}': '\u2193',
  '\u{1f87a}': '\u2794',
  '\u{1f57f}': '\u260e',
  '\u{1f582}': '\u2709',
}

const TICK_BOX = /^[☐☑☒]$/
/** Office programs write their own boxes in it. */
export const BOX_FONT = 'MS Gothic'

/** Bullets, boxes and check marks of forms, and the arrows that are typed as "-->" and "==>" */
const MARKS = '§¨Øàèûüýþ'
/**
 * With which lists, addresses and forms begin: more bullets and arrows, stars, scissors, telephones, letters, hands. The
 * others are rarely seen there, but "≥" is in many tables.
 */
const FIRST_SIGNS = `${MARKS}"#()*?FJLlmnopqrstuvwx¡«ßáâð`

/** Office programs write all symbols in one font where the right one is missing: their place tells which it was. */
function symbolFont(font: string, code: number, isFirst: boolean): string {
  const [, name, number] = /(symbol|wingdings|webdings) ?([23])?/i.exec(font) ?? []
  if (name && !/opensymbol/i.test(font)) return number ? `${name} ${number}` : name
  return (isFirst ? FIRST_SIGNS : MARKS).includes(String.fromCharCode(code)) ? 'wingdings' : 'symbol'
}

/** The font of Greek letters has nothing at these places, and office programs draw a bullet there. */
const isBulletInstead = (font: string, code: number) => /^symbol$/i.test(font) && code >= 0x95 && code <= 0x9f

/** Fonts of symbols have places of their own for them, where no other font has anything. */
function readSymbol(letter: LineLetter, isFirst: boolean): LineLetter {
  const place = letter.text.codePointAt(0) ?? 0
  const isOwn = place >= 0xf020 && place <= 0xf0ff
  if (TICK_BOX.test(letter.text)) return { ...letter, font: BOX_FONT }
  // Some files say "ü" for a check mark.
  if (!isOwn && !(place > 0x20 && place < 0x100 && /wingdings|webdings/i.test(letter.font))) return letter
  const code = place % 0x100
  const font = symbolFont(letter.font, code, isFirst)
  if (isBulletInstead(font, code)) return { ...letter, text: '•', font: '' }
  const sign = (codePoint(font, code) ?? codePoint('wingdings', code))?.string
  const text = sign && (COMMON[sign] ?? sign)
  return text ? { ...letter, text, font: TICK_BOX.test(text) ? BOX_FONT : '' } : letter
}

/** A bullet or the like, but no letter of a formula: "λ = 5" */
const isAlone = ([, second, third]: TextLine['letters']) =>
  second?.text === ' ' && !/[=<>≈≤≥\uf03d]/.test(third?.text ?? '')

/** Office programs begin the items of inner lists with an "o" of the typewriter's font. */
const isLetterInstead = ([first, , third]: TextLine['letters']) =>
  first?.text === 'o' && /courier/i.test(first.font) && third !== undefined && third.font !== first.font

export function readSymbols(line: TextLine): TextLine {
  const isFirst = isAlone(line.letters)
  const [first, ...others] = line.letters.map((letter, index) => readSymbol(letter, index === 0 && isFirst))
  if (!first) return line
  const sign = isFirst && isLetterInstead(line.letters) ? { ...first, text: '◦', font: '' } : first
  return { ...line, letters: [sign, ...others] }
}
