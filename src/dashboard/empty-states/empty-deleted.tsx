import { loadPart } from '@/core/async/load-part'
import { getState, useStoreSelector } from '@/core/store/access'
import { pluralize } from '@/core/values/text'
import { deleteDocumentsPermanentlyAction } from '@/documents/operations/trash'
import { isTrashView } from '@/documents/store/document-filters'
import { getDeletedDocumentCount, getDeletedDocuments } from '@/documents/store/documents-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'

interface EmptyDeletedProps {
  readonly isNamed?: boolean
  readonly className?: string
}

/** Empties the trash; it is there while the trash is shown and has something in it. */
export function EmptyDeleted({ isNamed = false, className = '' }: EmptyDeletedProps) {
  const isTrash = useStoreSelector(isTrashView)
  const count = useStoreSelector(getDeletedDocumentCount)
  if (!isTrash || count === 0) return null
  const empty = async () => {
    const shown = getDeletedDocuments(getState()).map(({ id }) => id)
    const { askUser } = await loadPart(() => import('@/ui/kit/dialog/ask-user'))
    const isConfirmed = await askUser({
      title: `Delete all ${count} ${pluralize('document', count)} in Recently deleted?`,
      description:
        'Everything in Recently deleted will be destroyed immediately, along with all their markups. Nothing here can be recovered afterwards, by you or by Quillory support.',
      confirmText: 'Delete all permanently',
    })
    if (isConfirmed) await deleteDocumentsPermanentlyAction(shown)
  }
  return (
    <IconButton
      label="Delete all"
      icon={ICON_DEFINITIONS.trash}
      isNamed={isNamed}
      className={`rounded-full ${className}`}
      onClick={empty}
    />
  )
}
