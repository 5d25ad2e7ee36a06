import { useStoreSelector } from '@/core/store/access'
import { useCloseWhenGone } from '@/document-actions/close-when-gone'
import { DocumentTagsForm } from '@/document-actions/tags-form'
import { getAllTags } from '@/documents/store/document-filters'
import { getDocumentById } from '@/documents/store/documents-slice'
import { Dialog } from '@/ui/kit/dialog/dialog'
import type { ShownDialogProps } from '@/ui/kit/dialog/shown-dialog'

interface TagsDialogProps extends ShownDialogProps {
  readonly documentId: string
}

export function TagsDialog({ documentId, open, onClose }: TagsDialogProps) {
  const document = useStoreSelector(getDocumentById(documentId))
  useCloseWhenGone(documentId, onClose)
  const known = useStoreSelector(getAllTags)
  if (!document) return null
  return (
    <Dialog.Root open={open} onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Dialog.Content className="w-[28rem] p-5">
        <Dialog.Title className="mb-2 text-lg">Add tags to document</Dialog.Title>
        <Dialog.Description className="sr-only">Tags help you to find the document.</Dialog.Description>
        <Dialog.Close className="absolute top-3 right-3" />
        <DocumentTagsForm documents={[document]} tags={known} />
      </Dialog.Content>
    </Dialog.Root>
  )
}
