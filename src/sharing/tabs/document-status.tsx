import { getDocumentSource } from '@/document-actions/details/source'
import type { DocumentRecord } from '@/documents/store/document-records'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Loading } from '@/ui/kit/loading'

function Picture({ document }: { readonly document: DocumentRecord }) {
  if (document.accessRevoked)
    return (
      <span className="grid size-4 place-items-center rounded-full bg-danger-500 text-white">
        <QlIcon icon={ICON_DEFINITIONS.cross} width={8} />
      </span>
    )
  if (document.isUploading) return <Loading width={14} />
  const { icon: Icon } = getDocumentSource(document)
  return Icon && <Icon width={document.fileSource ? 12 : 14} />
}

/** Where a document lives, and whether something is the matter with it */
export const DocumentStatus = ({ document }: { readonly document: DocumentRecord }) => (
  <span className="flex w-4 shrink-0 justify-center">
    <Picture document={document} />
  </span>
)
