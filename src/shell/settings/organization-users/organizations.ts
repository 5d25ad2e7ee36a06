import { useEffect, useState } from 'react'
import { isAnonymousUser } from '@/account/profile'
import { replaceLocation, useSearchParam, withSearchParams } from '@/core/navigation/browser-history'
import type { UserRecord } from '@/core/user/current-user'
import { fetchMyOrganizations, type Organization } from '@/services/organizations'

/** Those that the user belongs to; which one is looked at stands in the address. */
export function useOrganizations(user: UserRecord) {
  const [organizations, setOrganizations] = useState<readonly Organization[]>()
  const hasAccount = !isAnonymousUser(user)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another user has others
  useEffect(() => {
    const aborter = new AbortController()
    setOrganizations(undefined)
    if (hasAccount)
      fetchMyOrganizations({}, null, null, { signal: aborter.signal }).then(
        ({ result = [] }) => setOrganizations(result),
        () => !aborter.signal.aborted && setOrganizations([]),
      )
    return () => aborter.abort()
  }, [user.id, hasAccount])
  const selectedId = useSearchParam('selectedOrganization')
  return {
    organizations: organizations ?? [],
    isLoading: hasAccount && !organizations,
    selected: organizations?.find(({ id }) => id === selectedId) ?? organizations?.[0],
    select: (selectedOrganization: string) => replaceLocation(withSearchParams({ selectedOrganization })),
  }
}
