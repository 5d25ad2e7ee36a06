/** Joins path parts into one identifier: no name that people type holds it. */
export const UNIT_SEPARATOR = '\u001f'

export function capitalizeFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/** "myFileName" gives "my File Name". */
export function splitCamelCase(text: string): string {
  return text.replace(/[A-Z]/g, ' $&').trim()
}

export function escapeRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
}

/** No count, `true` and every number but 1 mean several. */
export function pluralize(word: string, count?: number | boolean, plural = `${word}s`): string {
  return count === undefined || count === true || (typeof count === 'number' && count !== 1) ? plural : word
}

/** "a", "a and b", "a, b, and c". */
export function joinList(items: readonly string[], textForNone = '', word = 'and'): string {
  const last = items.at(-1)
  if (items.length < 2) return last || textForNone
  if (items.length === 2) return `${items[0]} ${word} ${last}`
  return `${items.slice(0, -1).join(', ')}, ${word} ${last}`
}

/** A signed 32-bit hash; stored ids are made with it, so its values must never change. */
export function stringHash(text: string): number {
  let hash = 0
  for (let i = 0; i < text.length; i += 1) hash = (31 * hash + text.charCodeAt(i)) | 0
  return hash
}

export function stringHashBase36(text: string): string {
  return stringHash(text).toString(36)
}

/** "#" and 3 or 6 hexadecimal digits. */
export function isHexColor(value: unknown): value is string {
  return typeof value === 'string' && /^#(?:[0-9a-f]{3}){1,2}$/i.test(value)
}

/** What blanks part */
export const wordsOf = (text = ''): readonly string[] => text.split(' ').filter(Boolean)
