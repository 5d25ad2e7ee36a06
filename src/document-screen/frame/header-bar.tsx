/*
 * Draws the bar across the top edge of the document screen, with the title between a link to the
 * root route and the controls for opening another document and for the account. The title comes
 * from the store by document id, so the bar follows any change of it there. The bar is positioned
 * absolutely and takes no room in the layout.
 */
import { AccountMenu } from '@/account/account-menu'
import { rootRoute } from '@/core/navigation/routes'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { OpenButton } from '@/document-actions/open-button'
import { getDocumentById } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Logo } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { RouterLink } from '@/ui/kit/link'
import { CANVAS_HEADER_HEIGHT } from '../chrome-metrics'

/** Above everything: the document's name, and the way to another one */
export function HeaderBar({ documentKey }: { readonly documentKey: DocumentKey }) {
  // Undefined while the store has no document of this id: the heading is then empty, and the rest
  // of the bar still works.
  const title = useStoreSelector((state) => getDocumentById(documentKey.documentId)(state)?.title)
  return (
    <header
      className="pointer-events-auto absolute inset-x-0 top-0 z-30 flex items-center gap-2 bg-back-200 pr-2 text-fore-100"
      style={{ height: CANVAS_HEADER_HEIGHT }}
    >
      <RouterLink
        to={rootRoute()}
        aria-label="Documents"
        className="flex h-full w-[42px] shrink-0 items-center justify-center hover:bg-back-300"
      >
        <Logo dark width={20} />
      </RouterLink>
      <h1 className="min-w-0 truncate text-sm font-semibold">{title}</h1>
      <OpenButton
        size={null}
        className="ml-auto h-control shrink-0 justify-center gap-1.5 rounded-md px-2.5 text-sm text-fore-200"
      >
        <QlIcon icon={ICON_DEFINITIONS.folder} width={16} />
        Open
      </OpenButton>
      <AccountMenu />
    </header>
  )
}
