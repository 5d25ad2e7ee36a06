import { authLogout } from '@/account/session'
import { getPdfConfig } from '@/core/platform/environment'
import { useStoreSelector } from '@/core/store/access'
import { refreshAndTell } from '@/sync/markup-library/library-sync'
import { getMarkups, getMarkupsFetch } from '@/sync/markup-library/saved-markups'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Loading } from '@/ui/kit/loading'
import { translate } from '@/ui/messages/lookup'
import { EmptyState } from '../panels/empty-state'

/** Why the server doesn't open the library, and what helps */
export function MarkupLibraryErrorState() {
  const isScopeMissing = useStoreSelector((state) => getMarkupsFetch(state).reason === 'missing_scope')
  const { supportUrl } = getPdfConfig()
  return (
    <div className="flex flex-col items-center gap-2 p-4 text-center text-xs">
      <QlIcon icon={ICON_DEFINITIONS.warning} width={24} className="text-fore-300" />
      {isScopeMissing ? (
        <>
          <p className="font-semibold">Please re-sign into your account</p>
          <p className="text-fore-200">
            Sign out of your account and sign back in to access an up-to-date Markup Library
          </p>
          <Button cta plain color="primary" shape="pill" size="xs" onClick={() => authLogout()}>
            Continue log in
          </Button>
        </>
      ) : (
        <>
          <p className="font-semibold">Unable to access the Markup Library.</p>
          <p className="text-fore-200">Please contact support.</p>
          {supportUrl && (
            <Button cta plain color="primary" shape="pill" size="xs" asChild>
              <a href={supportUrl} target="_blank" rel="noreferrer">
                Contact Support
              </a>
            </Button>
          )}
          <Button
            cta
            outline={supportUrl !== ''}
            plain={supportUrl === ''}
            color="primary"
            shape="pill"
            size="xs"
            onClick={() => refreshAndTell(true)}
          >
            Try again
          </Button>
        </>
      )}
    </div>
  )
}

/** What stands in the place of markups, or below them */
export function LibraryState({ isEmpty }: { readonly isEmpty: boolean }) {
  const { status } = useStoreSelector(getMarkupsFetch)
  const isLibraryEmpty = useStoreSelector((state) => Object.keys(getMarkups(state)).length === 0)
  if (status === 'error') return <MarkupLibraryErrorState />
  const offline = status === 'offline' && (
    <p className="shrink-0 px-4 py-2 text-center text-fore-200 text-xs">{translate('canvas.markupLibrary.offline')}</p>
  )
  // Nobody knows what the server has.
  if (!isEmpty || (isLibraryEmpty && offline)) return offline
  if (isLibraryEmpty && status === 'inProgress')
    return (
      <div className="flex flex-1 items-center justify-center">
        <Loading />
      </div>
    )
  return (
    <>
      <EmptyState.Root>
        <EmptyState.Icon icon={isLibraryEmpty ? ICON_DEFINITIONS.markupLibrary : ICON_DEFINITIONS.search} />
        <EmptyState.Title>
          {translate(isLibraryEmpty ? 'canvas.markupLibrary.empty.title' : 'canvas.markupLibrary.noResults.title')}
        </EmptyState.Title>
        {isLibraryEmpty && (
          <EmptyState.Description>{translate('canvas.markupLibrary.empty.description')}</EmptyState.Description>
        )}
      </EmptyState.Root>
      {offline}
    </>
  )
}
