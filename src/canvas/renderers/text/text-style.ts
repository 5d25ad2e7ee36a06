import type { CSSProperties } from 'react'

/** Text is measured without kerning, so it is drawn without. */
export const TEXT_STYLE = {
  fontKerning: 'none',
  whiteSpace: 'pre',
  userSelect: 'none',
} as const satisfies CSSProperties

/**
 * For the text area that lies over a text box while it is edited: it breaks its lines where the box does, so that the
 * caret stands beside its letter. Left to itself, a browser also breaks between any two Japanese or Korean letters. Breaks
 * that no style prevents are kept away by what `unbroken-words.ts` puts into the text.
 */
export const TEXT_EDITOR_STYLE = {
  fontKerning: 'none',
  whiteSpace: 'pre-wrap',
  wordBreak: 'keep-all',
  overflowWrap: 'anywhere',
} as const satisfies CSSProperties
