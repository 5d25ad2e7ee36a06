import { useQuery } from '@tanstack/react-query'
import { queryClient } from '@/core/async/query-client'
import { NetworkRequestError, UnexpectedError } from '@/core/errors'
import { PDF_MIME_TYPE } from '@/core/files/file-types'
import { loadExport } from '@/document-actions/download'
import { IntegrationFrame } from '@/integrations/platform/integration-frame'
import { getAuthToken, refreshTokenAndGetUser } from '@/services/http-client'
import type { IntegrationPage } from '@/ui/app-dialogs'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { Loading } from '@/ui/kit/loading'

interface Pages {
  readonly openPage: (page: IntegrationPage) => void
  readonly closePage: (dialogId: string) => void
}

async function exportPdf(documentId: string): Promise<Blob> {
  const { exportDocument } = await loadExport()
  const file = await exportDocument(documentId)
  if (file.type !== PDF_MIME_TYPE) throw new UnexpectedError('Exported PDF was not a PDF file')
  return file
}

const PageFailure = ({ failure, onRetry }: { readonly failure: unknown; readonly onRetry: () => void }) => {
  const isOffline = NetworkRequestError.is(failure)
  return (
    <div role="alert" className="flex size-full flex-col items-center justify-center gap-2 text-center">
      <h2 className="font-semibold">{isOffline ? 'No connection' : 'Something went wrong'}</h2>
      <p className="text-sm text-fore-200">
        {isOffline
          ? 'Please check your connection and try again.'
          : "We couldn't open this integration. Please try again."}
      </p>
      <Button plain primary size="sm" onClick={onRetry}>
        Retry
      </Button>
    </div>
  )
}

function PageBody({ page, ...pages }: Pages & { readonly page: IntegrationPage }) {
  const token = useQuery(
    { queryKey: ['integration-host', 'token'], queryFn: async () => (await getAuthToken()) ?? '', gcTime: 0 },
    queryClient,
  )
  if (token.error && !token.data) return <PageFailure failure={token.error} onRetry={() => token.refetch()} />
  if (!token.data) return <Loading className="m-auto" />
  return (
    <IntegrationFrame
      {...pages}
      page={page}
      accessToken={token.data}
      exportPdf={exportPdf}
      onTokenWanted={() => void refreshTokenAndGetUser(token.data).then(() => token.refetch())}
    />
  )
}

/** The pages of outside services that are open over the screen, the newest above the others */
export const IntegrationDialogs = ({ pages, ...rest }: Pages & { readonly pages: readonly IntegrationPage[] }) =>
  pages.map((page) => (
    <Dialog.Root key={page.dialogId} open onOpenChange={(isOpen) => isOpen || rest.closePage(page.dialogId)}>
      <Dialog.Content
        focusTrap={false}
        aria-describedby={undefined}
        className="flex h-[520px] max-h-[90vh] w-[640px] max-w-[90vw] flex-col p-0"
      >
        <Dialog.Title className={page.title ? 'px-4 py-3 text-base' : 'sr-only'}>
          {page.title || 'Integration Dialog'}
        </Dialog.Title>
        <Dialog.Close className="absolute top-2 right-2" />
        <PageBody page={page} {...rest} />
      </Dialog.Content>
    </Dialog.Root>
  ))
