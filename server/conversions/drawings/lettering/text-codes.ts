// The codes by which drawings format texts, and write signs that no keyboard has

import { colorOf } from '../colours'
import type { Color, TextFont } from '../records'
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

/** How a paragraph stands in its frame */
export interface ParagraphFormat {
  /** Of its first line, beside the others */
  readonly indent: number
  readonly left: number
  /** Where what follows a tab begins */
  readonly tabs: readonly number[]
  /** Which part of the free room lies before its lines; else as the whole text */
  readonly align?: number | undefined
  /** All lines but its last one reach from side to side. */
  readonly isJustified?: boolean
}

interface CodedFormat extends ParagraphFormat {
  /** Its lengths count in heights of the text's letters, not in the drawing's units. */
  readonly isInHeights: boolean
}

export interface Paragraph extends CodedFormat {
  readonly runs: readonly TextRun[]
}

const ALIGNMENTS: Readonly<Record<string, number>> = { l: 0, j: 0, d: 0, c: 0.5, r: 1 }

/** "xqc,i-3,l4,t4,8"; once there was an "x", what follows counts in heights, too. */
function changeParagraph(format: CodedFormat, value: string): CodedFormat {
  const isInHeights = format.isInHeights || /^x/i.test(value)
  let next = { ...format, isInHeights }
  let isTab = false
  for (const word of value.split(',')) {
    const [, code = '', rest = ''] = /^x?([a-z*]?)(.*)$/i.exec(word) ?? []
    const number = Number.parseFloat(rest) || 0
    isTab = code === 't' || (isTab && code === '')
    if (code === '*') next = { ...PLAIN, isInHeights }
    else if (code === 'i') next = { ...next, indent: number }
    else if (code === 'l') next = { ...next, left: number }
    else if (code === 'q') next = { ...next, align: ALIGNMENTS[rest], isJustified: rest === 'j' }
    else if (isTab) next = { ...next, tabs: code === 't' ? [number] : [...next.tabs, number] }
  }
  return next
}

const PLAIN: CodedFormat = { isInHeights: false, indent: 0, left: 0, tabs: [] }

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

/** The paragraphs of a text, each with its runs of letters of one kind */
export function readParagraphs(source: string, start: Format): Paragraph[] {
  const text = source.replaceAll('^I', '\t').replaceAll('^J', '\\P').replaceAll('^M', '')
  const paragraphs: Paragraph[] = []
  const outer: Format[] = []
  let format = start
  let layout = PLAIN
  let runs: TextRun[] = []
  let word = ''
  const endWord = () => {
    if (word) runs.push({ ...format, text: settleSigns(word) })
    word = ''
  }
  const endParagraph = () => {
    endWord()
    paragraphs.push({ ...layout, runs })
    runs = []
  }
  for (let at = 0; at < text.length; at++) {
    const sign = text[at] ?? ''
    if (sign === '{') {
      endWord()
      outer.push(format)
    } else if (sign === '}') {
      endWord()
      format = outer.pop() ?? format
    } else if (sign === '\n') endParagraph()
    else if (sign !== '\\') word += sign
    else {
      const code = text[++at] ?? ''
      if ('\\{}'.includes(code)) word += code
      else if (code === '~') word += '\u00a0'
      else if ('PNX'.includes(code)) endParagraph()
      else if ('Ll'.includes(code)) {
        endWord()
        format = { ...format, isUnderlined: code === 'L' }
      } else if ((code === 'U' || code === 'M') && text[at + 1] === '+') {
        // What `settleSigns` reads
        word += `\\${code}`
      } else if (WITH_VALUE.test(code)) {
        const stop = text.indexOf(';', at)
        const value = text.slice(at + 1, stop < 0 ? text.length : stop)
        at = stop < 0 ? text.length : stop
        endWord()
        if (code === 'S') runs.push({ ...format, text: '', stack: readStack(value) })
        else if (code === 'p') layout = changeParagraph(layout, value)
        else format = changeFormat(format, code, value)
      }
    }
  }
  endParagraph()
  return paragraphs
}

/** The first line as people read it, without its codes */
export function readPlainLine(text: string): string {
  const [line] = readParagraphs(text, { height: 1, width: 1, font: fontOf(''), slant: 0 })
  const words = line?.runs.map((run) => (run.stack ? ` ${run.stack.over}/${run.stack.under}` : run.text))
  return words?.join('').trim() ?? ''
}
