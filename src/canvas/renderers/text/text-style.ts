import type { CSSProperties } from 'react'
import { fontSizeOf } from '@/annotations/appearance'
import { type AnnotationRecord, DEFAULT_FONT_FAMILY } from '@/annotations/records'
import { TEXT_FONT_BEHAVIOR, TEXT_LAYOUT_OPTIONS } from '@/annotations/text-layout'
import { memoizeLast } from '@/core/async/calls'
import { alphaHex, isVisibleColor } from '@/core/values/colors'

/** Text is measured without kerning, so it is drawn without. */
export const TEXT_STYLE = {
  fontKerning: 'none',
  whiteSpace: 'pre',
  userSelect: 'none',
} as const satisfies CSSProperties

/** Some systems enlarge small letters: how much. */
const fontScale = memoizeLast((): number => {
  const letter = document.createElement('div')
  letter.textContent = 'M'
  letter.style.cssText = 'position:absolute;visibility:hidden;font-size:100px;line-height:100px'
  document.body.append(letter)
  const scale = letter.getBoundingClientRect().height / 100
  letter.remove()
  return scale || 1
})

/** Of the field that lies over a text box while it is written: it breaks its lines nearly as the box does. */
export function fieldStyle(text: AnnotationRecord) {
  const { getLineHeight, getPadding } = text.type === 'callout' ? TEXT_FONT_BEHAVIOR : TEXT_LAYOUT_OPTIONS
  const fontSize = fontSizeOf(text)
  const color = isVisibleColor(text.stroke) ? text.stroke : '#000000'
  return {
    fontKerning: 'none',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'anywhere',
    // Left to itself, a browser also breaks between any two Korean letters.
    wordBreak: /\p{Script=Hangul}/u.test(text.content ?? '') ? 'keep-all' : 'normal',
    fontSize: `${fontSize / fontScale()}px`,
    lineHeight: `${getLineHeight(fontSize) / fontScale()}px`,
    padding: `${Math.max(0, getPadding(fontSize))}px`,
    fontFamily: text.fontFamily ?? DEFAULT_FONT_FAMILY,
    textAlign:
      text.horizontalAlignment === 'Center' ? 'center' : text.horizontalAlignment === 'Right' ? 'right' : 'left',
    caretColor: `${color}${alphaHex(text.strokeOpacity)}`,
  } as const satisfies CSSProperties
}
