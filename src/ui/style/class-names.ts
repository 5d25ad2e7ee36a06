import { extendTailwindMerge } from 'tailwind-merge'
import { SCALE } from './token-table'

export type ClassList =
  string | false | null | undefined | 0 | readonly ClassList[] | { readonly [name: string]: unknown }

function join(list: ClassList): string {
  if (!list) return ''
  if (typeof list === 'string') return list
  const names = Array.isArray(list) ? list.map(join) : Object.entries(list).map(([name, on]) => (on ? name : ''))
  return names.filter(Boolean).join(' ')
}

const keysOf = (prefix: string) =>
  Object.keys(SCALE).flatMap((name) => (name.startsWith(prefix) ? [name.slice(prefix.length)] : []))

const merge = extendTailwindMerge({
  extend: {
    theme: { text: keysOf('text-'), radius: keysOf('radius-'), spacing: ['control'] },
    classGroups: { shadow: [{ elevation: ['xs', 'sm', 'md', 'lg', 'xl'] }] },
  },
})

/** Joins class lists; of two classes that say the same thing, the later one stays. */
export function cx(...lists: ClassList[]): string {
  return merge(join(lists))
}
