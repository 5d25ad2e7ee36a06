import { useState } from 'react'
import { memoizeLast } from '../async/calls'
import { useStoreSelector } from '../store/access'
import type { RootState } from '../store/root-state'
import { EMPTY_ARRAY, shallowEqualArrays } from '../values/lists'
import { shallowEqualObjects } from '../values/records'

type Selectors<Values extends unknown[]> = { [I in keyof Values]: (state: RootState) => Values[I] }

function isShallowlyEqual(a: unknown, b: unknown): boolean {
  if (Array.isArray(a) && Array.isArray(b)) return shallowEqualArrays(a, b)
  return typeof a === 'object' && typeof b === 'object' && a && b ? shallowEqualObjects(a, b) : a === b
}

function useCombination<Values extends unknown[], R>(
  selectors: Selectors<Values>,
  combine: (...values: Values) => R,
  extra: readonly unknown[],
  isEqual?: (a: R, b: R) => boolean,
): R {
  const [combined] = useState(() => {
    let latest = combine
    const call = memoizeLast((values: Values, _extra: readonly unknown[]) => latest(...values), equalLists)
    return (next: typeof combine, values: Values, nextExtra: readonly unknown[]) => {
      latest = next
      return call(values, nextExtra)
    }
  })
  return useStoreSelector(
    (state) => combined(combine, selectors.map((select) => select(state)) as Values, extra),
    isEqual,
  )
}

function equalLists(a: (readonly unknown[])[], b: (readonly unknown[])[]): boolean {
  return a.every((list, i) => shallowEqualArrays(list, b[i] ?? []))
}

/** Combines several values of the state, again only when one of them or of `extra` has changed. */
export function useCombinedSelector<Values extends unknown[], R>(
  selectors: Selectors<Values>,
  combine: (...values: Values) => R,
  extra: readonly unknown[] = EMPTY_ARRAY,
): R {
  return useCombination(selectors, combine, extra)
}

/** The same for results that are made anew but often hold the same members. */
export function useShallowCombinedSelector<Values extends unknown[], R>(
  selectors: Selectors<Values>,
  combine: (...values: Values) => R,
): R {
  return useCombination(selectors, combine, EMPTY_ARRAY, isShallowlyEqual)
}
