import { type UseQueryOptions, useQuery } from '@tanstack/react-query'
import { createContext, use } from 'react'
import { UnexpectedError } from '@/core/errors'

/** What the integration platform says of one service. */
export interface IntegrationManifest {
  type: string
  /** Addresses of the service's logo, below the platform's own. */
  logoPath?: string
  logoDarkPath?: string
}

/** What the application offers to the parts that belong to services of the integration platform. */
export interface IntegrationHost {
  integrationApiOrigin: string
  /** A request to the platform with a token of the payload's scope. */
  fetchIntegrationPlatform: (
    path: string,
    init: RequestInit,
    options: { payload?: Readonly<Record<string, string>> },
  ) => Promise<Response>
}

export const IntegrationHostContext = createContext<IntegrationHost | null>(null)

export function useIntegrationHostContext(): IntegrationHost {
  const host = use(IntegrationHostContext)
  if (!host) throw new UnexpectedError('useIntegrationHostContext: Not within <IntegrationHostProvider />')
  return host
}

export const INTEGRATION_MANIFESTS_QUERY_KEY = ['integrations', 'manifests'] as const

type ManifestOptions<T> = Omit<UseQueryOptions<IntegrationManifest[], Error, T>, 'queryKey' | 'queryFn'>

export function useIntegrationManifests<T = IntegrationManifest[]>(options?: ManifestOptions<T>) {
  const { fetchIntegrationPlatform } = useIntegrationHostContext()
  return useQuery({
    ...options,
    queryKey: INTEGRATION_MANIFESTS_QUERY_KEY as unknown as string[],
    async queryFn(): Promise<IntegrationManifest[]> {
      const init = { method: 'GET', headers: { 'Content-Type': 'application/json' } }
      const response = await fetchIntegrationPlatform('/api/integrations', init, {})
      if (!response.ok) throw new Error(`Failed to fetch integrations: ${response.statusText}`)
      return response.json()
    },
  })
}

export function useIntegrationManifest(type: string) {
  return useIntegrationManifests({ select: (manifests) => manifests.find((manifest) => manifest.type === type) })
}
