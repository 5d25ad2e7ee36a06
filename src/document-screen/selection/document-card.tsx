/*
 * Shows a document as a card: a thumbnail of its first page with two marks laid over it, then the
 * title, the size and, where sharing is allowed, a button for it. The document and its pages come
 * from the store by id, so the card follows changes there. Without page dimensions the thumbnail
 * and marks are left out and the text remains.
 */
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { PeopleMark, SourceMark } from '@/document-actions/details/document-preview'
import { canShareDocument, DOCUMENT_COMMANDS } from '@/document-actions/document-commands'
import { describeSize } from '@/document-actions/document-size'
import { PageThumbnail } from '@/document-actions/thumbnails/page-thumbnail'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { useCommand } from '@/ui/commands/use-command'
import { Button } from '@/ui/kit/button/button'

/** Pixels of the longer side */
const SIZE = 160

function ShareButton({ documentId }: { readonly documentId: string }) {
  // The hook sits in a component of its own, so it runs only for documents that can be shared,
  // without a conditional hook in the card.
  const { label, run } = useCommand(DOCUMENT_COMMANDS.share, { documentIds: [documentId] })
  return (
    <Button cta plain color="cloud" shape="pill" size="2xs" className="min-h-7 px-3 text-xs" onClick={run}>
      {label}
    </Button>
  )
}

/** The document itself, where the tool in hand has nothing to set */
export function DocumentCard({ documentKey }: { readonly documentKey: DocumentKey }) {
  const document = useStoreSelector(getDocumentById(documentKey.documentId))
  const pages = useStoreSelector(getDocumentPages(documentKey.documentId))
  const [first] = pages
  // Comes after both selectors, since hooks must run in the same order on each render.
  if (!document) return null
  const { width = 1, height = 1 } = first?.dimensions ?? {}
  // The longer side becomes 160 and the ratio stays: 600 by 800 gives 0.2, thus 120 by 160.
  // Smaller pages are enlarged.
  const scale = SIZE / Math.max(width, height)
  return (
    <div className="flex min-h-0 flex-auto flex-col items-center justify-center gap-3 overflow-auto p-4 text-center">
      {first?.dimensions && (
        <div className="relative mt-3 shrink-0" style={{ width: width * scale, height: height * scale }}>
          <div className="size-full overflow-hidden rounded-md bg-white">
            <PageThumbnail documentKey={documentKey} page={first} width={width * scale} />
          </div>
          <SourceMark document={document} />
          <PeopleMark document={document} />
        </div>
      )}
      <div className="max-w-full">
        <h3 className="font-semibold text-sm wrap-anywhere">{document.title}</h3>
        <p className="text-fore-200 text-xs tabular-nums">{describeSize(document.fileSize, pages.length)}</p>
      </div>
      {canShareDocument(document) && <ShareButton documentId={document.id} />}
    </div>
  )
}
