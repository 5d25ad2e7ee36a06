import { useSyncExternalStore } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { getHistory, type PageLocation } from '@/core/navigation/browser-history'

/** "#12" stands for the twelfth page. */
const PAGE_HASH_PATTERN = /^#(?<pageNumber>\d+)$/

export function parsePageNumberHash(hash: string): number | undefined {
  const { pageNumber } = PAGE_HASH_PATTERN.exec(hash)?.groups ?? {}
  return pageNumber === undefined ? undefined : Number(pageNumber)
}

const subscribe = (listener: () => void) => getHistory().listen(listener)

/** The part of the page's address behind "#", with the sign */
const useLocationHash = (): string => useSyncExternalStore(subscribe, () => getHistory().location.hash)

export function useHashState(
  navigate: (location: PageLocation) => void,
): [hash: string, setHash: (hash: string) => void] {
  const hash = useLocationHash()
  const setHash = useStableCallback((next: string) => navigate({ ...getHistory().location, hash: next }))
  return [hash, setHash]
}
