import { useQueries, useQuery } from '@tanstack/react-query'
import { queryClient } from '@/core/async/query-client'
import { HttpError } from '@/core/errors'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId, isSignedIn } from '@/core/user/current-user'
import { getAuthToken } from '@/services/http-client'
import {
  capabilityClaims,
  fetchIntegrationPlatform,
  fillPathTemplate,
  type IntegrationEntry,
  type IntegrationManifest,
  integrationOrigin,
  manifestPayload,
  type Payload,
  resolveEntry,
  type StaticComponent,
} from './manifests'

export const MANIFESTS_KEY = ['integrations', 'manifests'] as const

export async function askPlatform<T>(path: string, init?: RequestInit): Promise<T> {
  const response = await fetchIntegrationPlatform(path, init)
  if (!response.ok) throw new HttpError(response.status, response.statusText, await response.text())
  return response.json()
}

/** Nobody is asked where no platform is set up, or without an account. */
const useIsAvailable = () => useStoreSelector(isSignedIn) && integrationOrigin() !== ''

export function useIntegrationManifests() {
  const query = {
    queryKey: [...MANIFESTS_KEY],
    queryFn: () => askPlatform<readonly IntegrationManifest[]>('/api/integrations'),
    enabled: useIsAvailable(),
  }
  return useQuery(query, queryClient)
}

export const useIntegrationManifest = (type: string): IntegrationManifest | undefined =>
  useIntegrationManifests().data?.find((manifest) => manifest.type === type)

/** What the user's token allows */
export function useCapabilities(): Payload | undefined {
  const userId = useStoreSelector(getCurrentUserId)
  const query = {
    queryKey: ['integrations', 'capabilities', userId],
    queryFn: async () => capabilityClaims((await getAuthToken()) ?? ''),
    enabled: useIsAvailable(),
  }
  return useQuery(query, queryClient).data
}

export interface IntegrationEntries {
  readonly manifest: IntegrationManifest
  readonly entries: readonly IntegrationEntry[]
}

/** What the services show in a place of the application, for the thing that the payload tells of */
export function useIntegrationEntries(slot: string, scope: Payload): readonly IntegrationEntries[] {
  const { data: manifests = [] } = useIntegrationManifests()
  const capabilities = useCapabilities()
  const placed = manifests.flatMap((manifest) =>
    capabilities
      ? (manifest.components ?? [])
          .filter((component) => component.scope === scope.scope && component.slot === slot)
          .map(({ component, when }) => ({
            manifest,
            component,
            when,
            payload: { ...manifestPayload(manifest), ...capabilities, ...scope },
          }))
      : [],
  )
  // Some are worked out by the service itself.
  const answers = useQueries(
    {
      queries: placed.map(({ component, payload }) => ({
        queryKey: ['integrations', 'components', component, payload],
        queryFn: () =>
          component.type === 'server'
            ? askPlatform<readonly StaticComponent[]>(fillPathTemplate(component.path, payload))
            : [component],
      })),
    },
    queryClient,
  )
  const entriesOf = (manifest: IntegrationManifest) =>
    placed.flatMap((place, index) =>
      place.manifest === manifest
        ? (answers[index]?.data ?? []).flatMap((component) => resolveEntry({ ...place, component }) ?? [])
        : [],
    )
  return manifests.map((manifest) => ({ manifest, entries: entriesOf(manifest) }))
}
