import type { AnnotationRecord } from '@/annotations/records'
import { characters, type Paragraph, splitLines } from '@/annotations/text-layout'
import { getTextMeasurement } from '@/annotations/text-measurement'
import { memoizeLast } from '@/core/async/calls'
import { deepEqual } from '@/core/values/deep-equal'
import { fieldStyle } from './text-style'

/** Where the browser breaks a paragraph */
function linesOf(paragraph: Text, lineHeight: number): string[] {
  const range = document.createRange()
  const lines = ['']
  let [end, foot] = [0, Number.POSITIVE_INFINITY]
  for (const letter of characters(paragraph.data)) {
    range.setStart(paragraph, end)
    end += letter.length
    range.setEnd(paragraph, end)
    const { bottom, height } = range.getBoundingClientRect()
    if (bottom > foot + lineHeight / 2) lines.push('')
    if (height > 0) foot = bottom
    lines.push(lines.pop() + letter)
  }
  return lines.map((line) => line.trimEnd())
}

type FieldStyle = ReturnType<typeof fieldStyle>

/** Whatever draws the text asks for them. A font that has come since may break them elsewhere. */
const linesIn = memoizeLast((content: string, style: FieldStyle, width: number, _measurement: unknown): Paragraph[] => {
  const field = document.createElement('div')
  const place = { position: 'absolute', visibility: 'hidden', boxSizing: 'border-box', width: `${width}px` }
  Object.assign(field.style, style, place)
  const paragraphs = splitLines(content).map((written) =>
    field.appendChild(document.createElement('div')).appendChild(document.createTextNode(written)),
  )
  document.body.append(field)
  const lineHeight = Number.parseFloat(style.lineHeight)
  const lines = paragraphs.map((paragraph) => ({ text: paragraph.data, lines: linesOf(paragraph, lineHeight) }))
  field.remove()
  return lines
}, deepEqual)

/**
 * The lines of a text, as the field has them in which it is written: browsers also break lines behind hyphens and the like,
 * the page doesn't. Until all is written, its letters follow, so that the caret stands beside them.
 */
export const fieldLines = (text: AnnotationRecord, width: number): Paragraph[] =>
  linesIn(text.content ?? '', fieldStyle(text), width, getTextMeasurement())
