import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { describeSize } from '@/document-actions/document-size'
import { PageThumbnail } from '@/document-actions/thumbnails/page-thumbnail'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'

/** Pixels of the longer side */
const SIZE = 160

/** The document itself, where the tool in hand has nothing to set */
export function DocumentCard({ documentKey }: { readonly documentKey: DocumentKey }) {
  const document = useStoreSelector(getDocumentById(documentKey.documentId))
  const pages = useStoreSelector(getDocumentPages(documentKey.documentId))
  const [first] = pages
  if (!document) return null
  const { width = 1, height = 1 } = first?.dimensions ?? {}
  const scale = SIZE / Math.max(width, height)
  return (
    <div className="flex min-h-0 flex-auto flex-col items-center justify-center gap-3 overflow-auto p-4 text-center">
      {first?.dimensions && (
        <div
          className="relative shrink-0 overflow-hidden rounded-md bg-white"
          style={{ width: width * scale, height: height * scale }}
        >
          <PageThumbnail documentKey={documentKey} page={first} width={width * scale} />
        </div>
      )}
      <div className="max-w-full">
        <h3 className="font-semibold text-sm wrap-anywhere">{document.title}</h3>
        <p className="text-fore-200 text-xs tabular-nums">{describeSize(document.fileSize, pages.length)}</p>
      </div>
    </div>
  )
}
