import type { ReactNode } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { type MessageKey, messageText } from '@/ui/messages/lookup'
import { closeDocument } from './close-document'

const FailedDocument = () => (
  <span className="relative text-fore-300">
    <QlIcon icon={ICON_DEFINITIONS.document} width={74} className="rotate-180" />
    <span className="absolute -top-1 -right-1 flex size-6 items-center justify-center rounded-full bg-danger-500 text-white">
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
export const Overlay = ({
  documentId,
  icon = <FailedDocument />,
  name,
  title,
  description,
  children,
}: OverlayProps) => (
  <main className="dark flex size-full flex-col items-center justify-center gap-6 overflow-auto bg-desk p-6 text-center text-fore-100">
    {icon}
    <div className="max-w-[600px]">
      {name && <p className="mb-1 text-sm text-fore-200 wrap-anywhere">{name}</p>}
      <h1 className="text-2xl font-semibold">{messageText(title)}</h1>
      <p className="mt-2 text-fore-200">{description}</p>
    </div>
    <div className="flex flex-col items-center gap-3">
      {children}
      <Button link onClick={() => closeDocument(documentId)}>
        {messageText('document.close')}
      </Button>
    </div>
  </main>
)
