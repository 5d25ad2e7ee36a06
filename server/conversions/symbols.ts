import { codePoint } from 'dingbat-to-unicode'
import type { LineLetter, TextLine } from '@/pdf-worker/text-lines'

/** Signs that hardly any font has, by those that look the same and are everywhere */
const COMMON: Readonly<Record<string, string>> = {
  '\u{2b9a}': '\u27a2',
  '\u{26ab}': '\u25cf',
  '\u{25fc}': '\u25a0',
  '\u{1f78e}': '\u25a1',
  '\u{1f78f}': '\u25a1',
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

/** Bullets, boxes and check marks of forms, and the arrows that are typed as "-->" and "==>" */
const MARKS = new Set([0xa7, 0xa8, 0xd8, 0xe0, 0xe8, 0xfb, 0xfc, 0xfd, 0xfe])
const BULLET = 0xb7

/** Office programs write all symbols in one font where the right one is missing: their place tells which it was. */
function symbolFont(font: string, code: number, isFirst: boolean): string {
  const [, name, number] = /(symbol|wingdings|webdings) ?([23])?/i.exec(font) ?? []
  if (name && !/opensymbol/i.test(font)) return number ? `${name} ${number}` : name
  return MARKS.has(code) || (isFirst && code !== BULLET) ? 'wingdings' : 'symbol'
}

/** Fonts of symbols have places of their own for them, where no other font has anything. */
function readSymbol(letter: LineLetter, isFirst: boolean): LineLetter {
  const place = letter.text.codePointAt(0) ?? 0
  const isOwn = place >= 0xf020 && place <= 0xf0ff
  // Some files say "ü" for a check mark.
  if (!isOwn && !(place > 0x20 && place < 0x100 && /wingdings|webdings/i.test(letter.font))) return letter
  const code = place % 0x100
  const sign = (codePoint(symbolFont(letter.font, code, isFirst), code) ?? codePoint('wingdings', code))?.string
  return sign ? { ...letter, text: COMMON[sign] ?? sign, font: '' } : letter
}

export const readSymbols = (line: TextLine): TextLine => ({
  ...line,
  letters: line.letters.map((letter, index) => readSymbol(letter, index === 0 && line.letters[1]?.text === ' ')),
})
