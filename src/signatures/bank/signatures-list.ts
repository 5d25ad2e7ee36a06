import { useEffect } from 'react'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { fetchSignaturesIfStaleAction, type Signature, selectSignatures } from '@/sync/signatures'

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
