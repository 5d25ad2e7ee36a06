// The look of the text in a text box is written in two small languages of its own.

import { readContent } from '@/engine/content'
import { componentsToColor } from '@/engine/content-reader'
import type { PdfDictionary } from '@/engine/objects/values'

export interface TextLook {
  /** Undefined where the file doesn't say. */
  readonly color?: string
  readonly size?: number
}

/** By their number in a file. */
export const TEXT_ALIGNMENTS: readonly (string | undefined)[] = [undefined, 'Center', 'Right']

interface DefaultAppearance extends TextLook {
  /** Of lines: some programs keep that of the border here. */
  readonly lineColor?: string
}

/** Programs that write CSS may write colours in either way. */
function readCssColor(text: string): string | undefined {
  const [, hex] = /color:\s*(#[\da-f]{6})/i.exec(text) ?? []
  const [, ...parts] = /color:\s*rgb\(\s*(\d+)[\s,]+(\d+)[\s,]+(\d+)/i.exec(text) ?? []
  return hex ?? componentsToColor(parts.map((part) => Number(part) / 255))
}

/** "DS": "font:Arial 12pt;color:#FF0000". */
export function readTextStyle(annotation: PdfDictionary): TextLook {
  const text = annotation.text('DS') ?? ''
  const color = readCssColor(text)
  const [, size] = /font(?:-size)?:[^;]*?([\d.]+)\s*pt/i.exec(text) ?? []
  return { ...(color && { color }), ...(Number(size) > 0 && { size: Number(size) }) }
}

const COLOR_OPERATORS = ['g', 'rg', 'k']
const LINE_COLOR_OPERATORS = ['G', 'RG', 'K']

/** "DA": "1 0 0 rg /Helv 12 Tf", the operators of a page's drawing. */
export function readDefaultAppearance(annotation: PdfDictionary): DefaultAppearance {
  let color: string | undefined
  let lineColor: string | undefined
  let size: number | undefined
  const bytes = Uint8Array.from(annotation.text('DA') ?? '', (character) => character.charCodeAt(0))
  for (const { operator, operands } of readContent(bytes)) {
    const numbers = operands.filter((operand) => typeof operand === 'number')
    if (COLOR_OPERATORS.includes(operator)) color = componentsToColor(numbers)
    if (LINE_COLOR_OPERATORS.includes(operator)) lineColor = componentsToColor(numbers)
    if (operator === 'Tf') size = numbers[0]
  }
  return { ...(color && { color }), ...(lineColor && { lineColor }), ...(size && { size }) }
}
