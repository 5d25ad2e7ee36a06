import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { DocumentSourceName, getDocumentSource } from '@/document-actions/details/source'
import type { DocumentRecord } from '@/documents/store/document-records'
import { translate } from '@/ui/messages/lookup'
import { DocumentStatus } from './document-status'

const DELAY = 1000

/** One card for all tabs: it opens for a pointer that rests, and then glides along with it. */
export function useHoverCard() {
  const [at, setAt] = useState<{ readonly tabId: string; readonly left: number }>()
  const [isOpen, setIsOpen] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const stop = () => clearTimeout(timer.current)
  useEffect(() => () => clearTimeout(timer.current), [])
  function close() {
    stop()
    setIsOpen(false)
  }
  function enter(tabId: string, { currentTarget, pointerType }: PointerEvent) {
    if (pointerType === 'touch') return
    stop()
    setAt({ tabId, left: currentTarget.getBoundingClientRect().left })
    if (!isOpen) timer.current = setTimeout(() => setIsOpen(true), DELAY)
  }
  return { at: isOpen ? at : undefined, enter, close }
}

interface HoverCardProps {
  readonly document: DocumentRecord
  readonly left: number
}

/** Names a document in full, and says where it lives. */
export function HoverCard({ document, left }: HoverCardProps) {
  const source = getDocumentSource(document)
  const isLocal = source.name === 'Local'
  const [title, text] = isLocal
    ? [
        translate('dashboard.document.type.local.tooltip.title'),
        translate('dashboard.document.type.local.tooltip.description'),
      ]
    : [document.title, document.accessRevoked ? 'Access revoked' : <DocumentSourceName key="name" source={source} />]
  return (
    <div
      role="tooltip"
      className="pointer-events-none fixed top-[45px] z-[1000] w-[234px] animate-in rounded-md border border-fore-500 bg-back-100 p-3 text-sm shadow-md transition-[left] duration-200 ease-linear fade-in-0"
      style={{ left: Math.min(left, window.innerWidth - 242) }}
    >
      <div className="font-semibold wrap-anywhere">{title}</div>
      <div className="mt-1 flex items-center gap-1.5 text-xs text-fore-200">
        {!isLocal && <DocumentStatus document={document} />}
        <span>{text}</span>
      </div>
    </div>
  )
}
