import { FREQUENT_LETTERS } from './frequent-letters'

/** How much it surprises to find a sign, after the one before it: the least surprising reading is the right one. */
type Surprise = (sign: string, before: string) => number

const NEVER = 40
const isPlain = (sign: string) => sign < '\u0080'
const isPlainLetter = (sign: string) => /[a-z]/i.test(sign)
const isLower = (sign: string) => sign !== sign.toUpperCase()
const isUpper = (sign: string) => sign !== sign.toLowerCase()
/** "iP" may be, "öÄ" is none. */
const turnsLarge = (sign: string, before: string) => (isUpper(sign) && isLower(before) ? 8 : 0)

/** Accented letters mostly stand between plain ones, "°" and "²" beside numbers. */
const western: Surprise = (sign, before) => {
  const isAlone = isPlain(before)
  if (/[\xa0«»¿¡…]/.test(sign)) return 4
  if (/[²³]/.test(sign) && !/[\w)]/.test(before)) return 10
  if (/[°²³µ½§±€–’“”„]/.test(sign)) return isAlone ? 3 : 9
  // Lists of them are known from forms.
  if (/[äöüß]{2}/i.test(before + sign)) return 7
  if (/[\u00c0-\u00ff]/.test(sign) && !/[×÷ÐðÞþ]/.test(sign)) return (isAlone ? 5 : 11) + turnsLarge(sign, before)
  return /[\u0080-\u009f\ufffd]/.test(sign) ? NEVER : isAlone ? 8 : 14
}

const cyrillic: Surprise = (sign, before) => {
  if (/[а-яёіїєґў№«»–]/i.test(sign)) return 5 + turnsLarge(sign, before)
  return /[\u0080-\u009f\ufffd]/.test(sign) ? NEVER : 12
}

/** Each of these encodings has the letters of everyday life before all others. */
function everydayLetters(
  name: string,
  [first, last]: readonly [number, number],
  secondHalf: number,
): ReadonlySet<string> {
  const pairs = Array.from({ length: last - first + 1 }, (_, row) =>
    Array.from({ length: 0xff - secondHalf }, (_, place) => [first + row, secondHalf + place]),
  )
  return new Set(new TextDecoder(name).decode(Uint8Array.from(pairs.flat(2))))
}

const eastAsian = (frequent: string, everyday: ReadonlySet<string>): Surprise => {
  const known = new Set(frequent)
  return (sign) => {
    if (known.has(sign)) return 6
    if (/[\u3000-\u3011\u30fc\uff01-\uff5e“”‘’…—·×○●◎★※→℃①-⑳㈱]/.test(sign)) return 7
    if (/[\uff61-\uff9f]/.test(sign)) return 9
    if (everyday.has(sign)) return 11
    return /[\p{Script=Han}\p{Script=Hangul}]/u.test(sign) ? 16 : NEVER
  }
}

const KANA = Array.from({ length: 0x30fb - 0x3041 }, (_, index) => String.fromCharCode(0x3041 + index)).join('')
const japanese = eastAsian(FREQUENT_LETTERS.japanese + KANA, everydayLetters('shift_jis', [0x88, 0x97], 0x40))

/** Another one than the first must be clearly better, and the last one more so: it is rare, and many Chinese words make sense in it. */
const ENCODINGS: readonly (readonly [name: string, surprise: Surprise, handicap: number])[] = [
  ['windows-1252', western, 0],
  ['windows-1251', cyrillic, 6],
  ['koi8-r', cyrillic, 7],
  ['shift_jis', japanese, 6],
  ['gbk', eastAsian(FREQUENT_LETTERS.simplified, everydayLetters('gbk', [0xb0, 0xd7], 0xa1)), 6],
  ['big5', eastAsian(FREQUENT_LETTERS.traditional, everydayLetters('big5', [0xa4, 0xc6], 0x40)), 6],
  ['euc-kr', eastAsian(FREQUENT_LETTERS.korean, everydayLetters('euc-kr', [0xb0, 0xc8], 0xa1)), 6],
  ['euc-jp', japanese, 30],
]
/** A plain sign that another reading takes for the second half of a letter */
const PLAIN = 3
/** Other scripts hardly ever share a word with plain letters. */
const MIXED = 8

/** Some versions of Node.js read these as if they were control characters. */
const BETWEEN = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

function decodeAs(name: string, bytes: Buffer): string {
  const decoder = new TextDecoder(name)
  const text = decoder.decode(bytes)
  if (decoder.encoding !== 'windows-1252') return text
  return text.replace(/[\x80-\x9f]/g, (sign) => BETWEEN[sign.charCodeAt(0) - 0x80] ?? sign)
}

function surpriseOf(sample: Buffer, name: string, surprise: Surprise): number {
  let [sum, before] = [0, '\n']
  for (const sign of decodeAs(name, sample)) {
    const isMixed = isPlain(sign) !== isPlain(before) && (isPlainLetter(sign) || isPlainLetter(before))
    sum += (isPlain(sign) ? PLAIN : surprise(sign, before)) + (isMixed && surprise !== western ? MIXED : 0)
    before = sign
  }
  return sum
}

const LARGEST_SAMPLE = 10_000

/** The lines that say something about it, of which a large file may have few */
function takeSample(bytes: Buffer): Buffer {
  const text = bytes.toString('latin1')
  const telling = /[\x80-\xff]/g
  let sample = ''
  for (let sign = telling.exec(text); sign && sample.length < LARGEST_SAMPLE; sign = telling.exec(text)) {
    const end = text.indexOf('\n', sign.index)
    telling.lastIndex = end === -1 ? text.length : end
    // A letter before it matters, not the whole line.
    const before = text
      .slice(Math.max(0, sign.index - 9), sign.index)
      .split('\n')
      .at(-1)
    sample += `${before}${text.slice(sign.index, Math.min(telling.lastIndex, sign.index + LARGEST_SAMPLE))}\n`
  }
  return Buffer.from(sample, 'latin1')
}

/** Text has hardly any zeros, but each plain sign of UTF-16 has one, always on the same side. */
function guessWide(bytes: Buffer): string | undefined {
  const start = bytes.subarray(0, 10_000)
  const countZeros = (side: number) => start.filter((byte, index) => byte === 0 && index % 2 === side).length
  const [first, second] = [countZeros(0), countZeros(1)]
  if (Math.max(first, second) < start.length / 50 || 10 * Math.min(first, second) > Math.max(first, second))
    return undefined
  return second > first ? 'utf-16le' : 'utf-16be'
}

/** Where a file was cut in the middle of a letter, or joined of several, few signs are wrong. */
function isDamagedUtf8(sample: Buffer): boolean {
  const text = sample.toString()
  const count = (signs: RegExp) => text.match(signs)?.length ?? 0
  return count(/[\u0080-\ufffc]/g) > 2 * count(/\ufffd/g)
}

function guess(bytes: Buffer): string {
  const sample = takeSample(bytes)
  if (isDamagedUtf8(sample)) return 'utf-8'
  const found = ENCODINGS.map(([name, surprise, handicap]) => ({
    name,
    sum: surpriseOf(sample, name, surprise) + handicap,
  }))
  return found.reduce((best, one) => (one.sum < best.sum ? one : best)).name
}

const MARKS: readonly (readonly [mark: string, name: string])[] = [
  ['fffe', 'utf-16le'],
  ['feff', 'utf-16be'],
]

function isEncoding(name: string): boolean {
  try {
    return new TextDecoder(name) !== undefined
  } catch {
    return false
  }
}

/** Reads a text of any program and country. What it says of itself counts where it isn't plainly wrong. */
export function decodeText(bytes: Buffer, declared = ''): string {
  const marked = MARKS.find(([mark]) => bytes.toString('hex', 0, 2) === mark)?.[1] ?? guessWide(bytes)
  if (marked) return new TextDecoder(marked).decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    return decodeAs(isEncoding(declared) && !/^utf/i.test(declared) ? declared : guess(bytes), bytes)
  }
}
