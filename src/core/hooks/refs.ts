import { type Ref, type RefCallback, type RefObject, useMemo } from 'react'

/** What a ref holds; anything else is given back as it is. */
export function refCurrent<T>(value: T | RefObject<T>): T {
  return typeof value === 'object' && value !== null && Object.hasOwn(value, 'current')
    ? (value as RefObject<T>).current
    : (value as T)
}

function setRef<T>(ref: Ref<T> | undefined, value: T | null): void {
  if (typeof ref === 'function') ref(value)
  else if (ref) ref.current = value
}

/** One ref callback that sets them all. */
function mergeRefs<T>(...refs: (Ref<T> | undefined)[]): RefCallback<T> {
  return (value) => {
    for (const ref of refs) setRef(ref, value)
  }
}

export function useMergedRefs<T>(...refs: (Ref<T> | undefined)[]): RefCallback<T> {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the list's items are what counts, not the list.
  return useMemo(() => mergeRefs(...refs), refs)
}

const VOID_ELEMENTS: ReadonlySet<unknown> = new Set([
  ...['area', 'base', 'br', 'col', 'embed', 'hr', 'img', 'input', 'link', 'meta', 'param', 'source', 'track', 'wbr'],
])

/** Whether the tag's element can't have children. */
export function isVoidElement(tag: unknown): boolean {
  return VOID_ELEMENTS.has(tag)
}
