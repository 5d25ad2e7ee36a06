import { useMutation, useQuery } from '@tanstack/react-query'
import { useEffect } from 'react'
import { queryClient } from '@/core/async/query-client'
import { takeSearchParam } from '@/core/navigation/browser-history'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Loading } from '@/ui/kit/loading'
import { messageError } from '@/ui/toasts/toasts-slice'
import { executeAction } from './actions'
import { type IntegrationManifest, manifestPayload } from './manifests'
import { askPlatform, MANIFESTS_KEY, useCapabilities } from './queries'

interface ProviderStatus {
  readonly connected?: unknown
  readonly name?: string | null
  readonly email?: string | null
}

/** The action by which a service takes documents out of the user's list */
export const UPLOAD_ACTION = 'doc-list-upload'
const oauthPath = (type: string) => `/api/integrations/${encodeURIComponent(type)}/oauth`
const statusKey = (type: string) => ['integration-host', 'oauth', type, 'status']

/** Back from the service's consent page, the address says so, once. */
function useReturn(type: string): void {
  useEffect(() => {
    if (takeSearchParam(`${type}Connected`).length === 0) return
    void queryClient.invalidateQueries({ queryKey: statusKey(type) })
  }, [type])
}

async function connect(type: string): Promise<void> {
  try {
    const query = new URLSearchParams({ returnUrl: window.location.href })
    const { authorizeUrl } = await askPlatform<{ authorizeUrl: string }>(`${oauthPath(type)}/authorize?${query}`)
    if (/^https?:/.test(authorizeUrl)) window.location.assign(authorizeUrl)
  } catch (failure) {
    console.warn('Connecting a service failed', failure)
    messageError('The service can’t be reached. Try again later.')
  }
}

/** The user's account at a service of the integration platform */
export function PlatformAccount({ manifest }: { readonly manifest: IntegrationManifest }) {
  const { type, name = type } = manifest
  useReturn(type)
  const userId = useStoreSelector(getCurrentUserId)
  const capabilities = useCapabilities()
  const status = useQuery(
    {
      queryKey: statusKey(type),
      queryFn: () => askPlatform<ProviderStatus>(`${oauthPath(type)}/status`),
      retry: 1,
    },
    queryClient,
  )
  const disconnect = useMutation(
    {
      mutationFn: () => askPlatform(oauthPath(type), { method: 'DELETE' }),
      onSuccess: () =>
        Promise.all(
          [statusKey(type), [...MANIFESTS_KEY]].map((queryKey) => queryClient.invalidateQueries({ queryKey })),
        ),
    },
    queryClient,
  )
  const upload = manifest.actions?.find((action) => action.type === UPLOAD_ACTION)
  if (status.isPending) return <Loading className="mx-auto my-3" />
  if (!status.data?.connected) {
    return (
      <Button
        size={null}
        className="h-10 w-full justify-start gap-2 px-2 text-xs text-fore-200"
        onClick={() => connect(type)}
      >
        <QlIcon icon={ICON_DEFINITIONS.circlePlus} width={24} />
        Connect {name} account
      </Button>
    )
  }
  const payload = { ...manifestPayload(manifest), ...capabilities, scope: 'books', projectId: userId, kind: 'document' }
  return (
    <div className="flex items-center">
      <Button
        size={null}
        className="h-10 min-w-0 flex-1 flex-col items-start justify-center px-2 text-left hover:bg-back-200"
        disabled={!upload}
        onClick={() => upload && executeAction(upload, payload)}
      >
        <span className="truncate text-xs font-medium">{status.data.name ?? name}</span>
        <span className="truncate text-[10px] text-fore-200">{status.data.email}</span>
      </Button>
      <IconButton
        label="Remove"
        icon={ICON_DEFINITIONS.trash}
        className="size-8"
        onClick={() => disconnect.mutateAsync().catch(() => messageError('The account could not be removed.'))}
      />
    </div>
  )
}
