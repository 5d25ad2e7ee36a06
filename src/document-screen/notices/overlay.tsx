import type { ReactNode } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { FailureView } from '@/ui/failures/failure-view'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { type MessageKey, messageText } from '@/ui/messages/lookup'
import { closeDocument, nextDocumentId } from './close-document'

const FailedDocument = () => (
  <span className="relative block">
    <QlIcon icon={ICON_DEFINITIONS.document} width={40} className="rotate-180" />
    <span className="absolute -top-1.5 -right-2.5 flex size-5 items-center justify-center rounded-full bg-danger-500 text-white">
      <QlIcon icon={ICON_DEFINITIONS.cross} width={10} />
    </span>
  </span>
)

interface OverlayProps {
  readonly documentId: string
  readonly icon?: ReactNode
  /** The document's own name, where it is known */
  readonly name?: string | undefined
  readonly title: MessageKey
  readonly description: ReactNode
  /** Ways out besides closing the document */
  readonly children?: ReactNode
}

/** Stands in for a document that can't be shown, says why, and leads on. */
export function Overlay({ documentId, icon = <FailedDocument />, name, title, description, children }: OverlayProps) {
  const hasNext = useStoreSelector((state) => nextDocumentId(state, documentId) !== undefined)
  return (
    <main className="dark size-full">
      <FailureView className="bg-desk" icon={icon} name={name} title={messageText(title)} description={description}>
        {children}
        <Button variant="outline" color="secondary" shape="pill" onClick={() => closeDocument(documentId)}>
          {messageText(hasNext ? 'document.close' : 'document.closeAndReturn')}
        </Button>
      </FailureView>
    </main>
  )
}
