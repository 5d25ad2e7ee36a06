import { useEffect } from 'react'
import { memoizeLast } from '@/core/async/calls'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { fetchSignaturesIfStaleAction, getSignatures, type Signature } from '@/sync/signatures'

const newestFirst = memoizeLast((signatures: ReturnType<typeof getSignatures>): readonly Signature[] =>
  Object.values(signatures).toSorted((a, b) => b.createdAt - a.createdAt),
)

export const selectSignatures = (state: RootState): readonly Signature[] => newestFirst(getSignatures(state))

/** 1 for the newest, and for one that is gone */
export const getSignatureNumber =
  (id: string | undefined) =>
  (state: RootState): number =>
    Math.max(
      0,
      selectSignatures(state).findIndex((signature) => signature.id === id),
    ) + 1

/** With what other devices have saved, for whoever shows them */
export function useSignatures(): readonly Signature[] {
  useEffect(() => {
    fetchSignaturesIfStaleAction().catch((failure) => console.warn('Fetching signatures failed', failure))
  }, [])
  return useStoreSelector(selectSignatures)
}
