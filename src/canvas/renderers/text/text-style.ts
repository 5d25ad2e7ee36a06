import type { CSSProperties } from 'react'

/** Text is measured without kerning, so it is drawn without. */
export const TEXT_STYLE = {
  fontKerning: 'none',
  whiteSpace: 'pre',
  userSelect: 'none',
} as const satisfies CSSProperties

/**
 * For the text area that lies over a text box while it is edited: it breaks its lines where the box does, so that the
 * caret stands beside its letter. Left to itself, a browser also breaks between any two Japanese or Korean letters. What
 * no style prevents is a break behind a dash, question mark or Japanese full stop that a letter follows at once.
 */
export const TEXT_EDITOR_STYLE = {
  fontKerning: 'none',
  whiteSpace: 'pre-wrap',
  wordBreak: 'keep-all',
  overflowWrap: 'anywhere',
} as const satisfies CSSProperties
