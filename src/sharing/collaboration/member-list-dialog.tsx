import { useStoreSelector } from '@/core/store/access'
import { useCloseWhenGone } from '@/document-actions/close-when-gone'
import { getDocumentById } from '@/documents/store/documents-slice'
import { Dialog } from '@/ui/kit/dialog/dialog'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'
import { translate } from '@/ui/messages/lookup'
import { MemberList } from './member-list'

interface MemberListDialogProps extends ShownDialogProps {
  readonly documentId: string
}

/** The list of members on a phone; wider screens have it in the header. */
export function MemberListDialog({ documentId, open, onClose }: MemberListDialogProps) {
  const document = useStoreSelector(getDocumentById(documentId))
  useCloseWhenGone(documentId, onClose)
  if (!document) return null
  return (
    <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Dialog.Content fullscreen className="dark overflow-hidden">
        <Dialog.Title className="sr-only">{translate('collaboration.manage.title')}</Dialog.Title>
        <Dialog.Description className="sr-only">{translate('collaboration.manage.description')}</Dialog.Description>
        <Dialog.Close className="absolute top-3 right-3 z-1" />
        <MemberList document={document} firstTab="all" onDone={onClose} />
      </Dialog.Content>
    </Dialog.Root>
  )
}
