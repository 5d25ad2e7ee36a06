import { likeStart } from './stored-values'

/**
 * Who has the same value: this window alone; all windows on this device, which hear of every change at once; or all
 * devices of the user, for its owner keeps it on the server, too.
 */
export type Reach = 'window' | 'windows' | 'devices'

export interface PersistTransforms<S> {
  /** From the state to what is stored */
  save: (state: S) => unknown
  /** And back. It may find anything there: what makes no sense is left out, see `stored-values.ts`. */
  load: (stored: unknown) => S
}

/** What becomes of a value. Whoever declares it must choose. */
export interface StateRules<S> {
  /**
   * Whether it is there again the next time. With `true` it is saved as it is, and what then isn't of the same kind as
   * the start value begins anew.
   */
  readonly persist: boolean | Partial<PersistTransforms<S>>
  readonly reach: Reach
}

interface KnownRules {
  readonly persist: PersistTransforms<unknown> | undefined
  readonly reach: Reach
}

const rulesByKey = new Map<string, KnownRules>()

export function resolvePersist<S>(persist: StateRules<S>['persist'], start: S): PersistTransforms<S> | undefined {
  if (!persist) return undefined
  const { save = (state: S) => state, load = (stored: unknown) => likeStart(start, stored) } =
    persist === true ? {} : persist
  return { save, load }
}

export function setRules<S>(key: string, persist: PersistTransforms<S> | undefined, reach: Reach): void {
  rulesByKey.set(key, { persist: persist as PersistTransforms<unknown> | undefined, reach })
}

/** Nothing as long as the code that owns the root key isn't loaded. */
export const getRules = (key: string): KnownRules | undefined => rulesByKey.get(key)
