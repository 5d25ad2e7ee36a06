import { type ReactNode, useEffect, useState } from 'react'
import { onDownloadProgressEvent } from '@/documents/worker/pdf-sdk-client'
import { LoadingLogo } from '@/ui/kit/loading'

interface LoadingDocumentProps {
  readonly documentId: string
  readonly children?: ReactNode
}

/** Until there are pages to show */
export function LoadingDocument({ documentId, children }: LoadingDocumentProps) {
  const [percent, setPercent] = useState<number>()
  useEffect(
    () =>
      onDownloadProgressEvent((download) => {
        if (download.documentId === documentId) setPercent(download.progress)
      }),
    [documentId],
  )
  return (
    <div
      className="viewer-loading absolute inset-0 flex items-center justify-center"
      role="status"
      aria-label="Opening the document"
    >
      {children ?? <LoadingLogo width={56} />}
      {percent !== undefined && (
        <div className="viewer-fade absolute top-[calc(50%+140px)] h-[5px] w-[120px] overflow-hidden rounded-full bg-shade-300">
          <div className="size-full bg-white" style={{ transform: `translateX(${percent - 100}%)` }} />
        </div>
      )}
    </div>
  )
}
