// The codes by which drawings format texts, and write signs that no keyboard has

import { colorOf } from './colours'
import type { Color, TextFont } from './records'
import { fontOf } from './typefaces'

export interface TextRun {
  readonly text: string
  readonly height: number
  /** Of its letters, beside those of the font */
  readonly width: number
  readonly font: TextFont
  readonly slant: number
  readonly color?: Color | undefined
  readonly isUnderlined?: boolean
  /** One above the other: a fraction with or without a line, or a tolerance */
  readonly stack?: { readonly over: string; readonly under: string; readonly hasLine: boolean }
}

const SIGNS: Readonly<Record<string, string>> = { c: 'Ø', d: '°', p: '±', '%': '%' }

const fromCode = (digits: string, radix: number) => String.fromCodePoint(Number.parseInt(digits, radix))

/** Signs that few fonts have are written as others that look alike. */
export const settleSigns = (text: string): string =>
  text
    .replace(/%%(\d{3})/g, (_, code) => fromCode(code, 10))
    .replace(/%%([cdp%])/gi, (_, sign) => SIGNS[sign.toLowerCase()] ?? '')
    .replace(/%%[uok]/gi, '')
    .replace(/\\U\+([\da-f]{4})/gi, (_, code) => fromCode(code, 16))
    .replace(/\\M\+\d[\da-f]{4}/gi, '?')
    .replace(/[\u2205\u2300]/g, 'Ø')

export const isUnderlined = (text: string): boolean => /%%u/i.test(text)

type Format = Omit<TextRun, 'text' | 'stack'>

function changeFormat(format: Format, code: string, value: string): Format {
  const number = Number.parseFloat(value)
  switch (code) {
    case 'H':
      return number > 0 ? { ...format, height: /x$/i.test(value) ? format.height * number : number } : format
    case 'W':
      return number > 0 ? { ...format, width: number } : format
    case 'Q':
      return { ...format, slant: (number * Math.PI) / 180 || 0 }
    case 'C':
      return { ...format, color: number === 256 || Number.isNaN(number) ? undefined : number }
    case 'c':
      return { ...format, color: colorOf(number & 255, (number >> 8) & 255, (number >> 16) & 255) }
    case 'f':
    case 'F': {
      const [name = '', ...options] = value.split('|')
      return { ...format, font: fontOf(name, options.includes('b1'), options.includes('i1')) }
    }
  }
  return format
}

function readStack(value: string): TextRun['stack'] {
  const [, over = value, sign = '', under = ''] = /^(.*?)([/#^])(.*)$/.exec(value) ?? []
  return { over: settleSigns(over.trim()), under: settleSigns(under.trim()), hasLine: sign !== '^' }
}

/** Codes with a value, which ends with a semicolon */
const WITH_VALUE = /[HWQCcfFSpAT]/

/** The lines of a text as they are written, each with its runs of letters of one kind */
export function readRuns(source: string, start: Format): TextRun[][] {
  const text = source.replaceAll('^I', '\t').replaceAll('^J', '\\P').replaceAll('^M', '')
  const lines: TextRun[][] = [[]]
  const outer: Format[] = []
  let format = start
  let word = ''
  const end = () => {
    if (word) lines.at(-1)?.push({ ...format, text: settleSigns(word) })
    word = ''
  }
  for (let at = 0; at < text.length; at++) {
    const sign = text[at] ?? ''
    if (sign === '{') {
      end()
      outer.push(format)
    } else if (sign === '}') {
      end()
      format = outer.pop() ?? format
    } else if (sign === '\n') {
      end()
      lines.push([])
    } else if (sign !== '\\') word += sign
    else {
      const code = text[++at] ?? ''
      if ('\\{}'.includes(code)) word += code
      else if (code === '~') word += '\u00a0'
      else if ('PNX'.includes(code)) {
        end()
        lines.push([])
      } else if ('Ll'.includes(code)) {
        end()
        format = { ...format, isUnderlined: code === 'L' }
      } else if ((code === 'U' || code === 'M') && text[at + 1] === '+') {
        // What `settleSigns` reads
        word += `\\${code}`
      } else if (WITH_VALUE.test(code)) {
        const stop = text.indexOf(';', at)
        const value = text.slice(at + 1, stop < 0 ? text.length : stop)
        at = stop < 0 ? text.length : stop
        end()
        if (code === 'S') lines.at(-1)?.push({ ...format, text: '', stack: readStack(value) })
        else format = changeFormat(format, code, value)
      }
    }
  }
  end()
  return lines
}

/** The first line as people read it, without its codes */
export function readPlainLine(text: string): string {
  const [line = []] = readRuns(text, { height: 1, width: 1, font: fontOf(''), slant: 0 })
  return line
    .map((run) => (run.stack ? ` ${run.stack.over}/${run.stack.under}` : run.text))
    .join('')
    .trim()
}
