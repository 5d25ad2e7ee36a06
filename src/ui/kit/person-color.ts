import { createContext, use } from 'react'
import { stringHash } from '@/core/values/text'

const COLORS = [
  '#5521ab',
  ...['aqua-700', 'ink-400', 'carmine-700', 'lime-700', 'orange-700', 'yellow-700'].map(
    (name) => `rgb(var(--${name}))`,
  ),
]

/**
 * Colours by a person's id, for a place where nobody may be taken for another: in an open document, cursors, markups and
 * pictures all wear these.
 */
export const PersonColors = createContext<ReadonlyMap<string, string>>(new Map())

/** The one colour of a person, by their id; nowhere else is one chosen. */
export function usePersonColor(id = ''): string {
  const own = COLORS[Math.abs(stringHash(id)) % COLORS.length] ?? '#5521ab'
  return use(PersonColors).get(id) ?? own
}
