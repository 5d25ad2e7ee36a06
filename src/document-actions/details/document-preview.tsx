import { useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { getAppDialogs } from '@/ui/app-dialogs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { describeSize } from '../document-size'
import { canInviteToDocument } from '../share-access'
import { Thumbnail } from '../thumbnails/thumbnail'
import { DocumentSourceName, getDocumentSource } from './source'
import { DocumentUsers } from './users'

/** 0 while nobody knows */
function useDocumentPageCount({ id, pageCount }: DocumentRecord): number {
  const known = useStoreSelector((state) => getDocumentPageIds({ documentId: id })(state).length)
  return pageCount ?? known
}

interface CycleProps {
  readonly label: string
  readonly isBack?: boolean
  readonly disabled: boolean
  readonly onClick: () => void
}

const Cycle = ({ label, isBack = false, ...rest }: CycleProps) => (
  <Button
    size={null}
    aria-label={label}
    className="size-7 justify-center rounded-full text-fore-200 max-lg:hidden pointer-coarse:size-9"
    {...rest}
  >
    <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={7} className={isBack ? 'rotate-180' : undefined} />
  </Button>
)

/** Where the document lives */
export function SourceMark({ document }: { readonly document: DocumentRecord }) {
  const source = getDocumentSource(document)
  const { icon: Icon } = source
  return (
    <span className="absolute top-0 -right-4 flex h-6 -translate-y-1/2 items-center gap-1.5 rounded-full border border-fore-500 bg-back-100 px-2 font-semibold text-2xs text-fore-200 whitespace-nowrap elevation-xs dark:bg-back-300">
      {Icon && <Icon width={13} />}
      <DocumentSourceName source={source} />
    </span>
  )
}

/** Who else has it; leads to sharing it with more. */
export function PeopleMark({ document }: { readonly document: DocumentRecord }) {
  if ((document.userCount ?? 0) < 2) return null
  const people = <DocumentUsers document={document} size="xs" avatarClassName="border border-white" />
  const { openShareModal } = getAppDialogs()
  // The page below may be white.
  const place =
    'absolute -right-2 -bottom-2 flex min-h-5 items-center rounded-full bg-back-100 pr-1.5 pl-0.5 text-2xs elevation-xs'
  if (!openShareModal || !canInviteToDocument(document)) return <span className={place}>{people}</span>
  return (
    <Button
      size={null}
      aria-label="Who has this document"
      className={place}
      onClick={() => openShareModal(document.id, 'invite')}
    >
      {people}
    </Button>
  )
}

interface DocumentPreviewProps {
  readonly document: DocumentRecord
  readonly size: number
}

/** One document, whose pages can be leafed through */
export function ThumbnailSingle({ document, size }: DocumentPreviewProps) {
  const pageCount = useDocumentPageCount(document)
  const { thumbnails } = document
  // The list of documents tells the first page's picture only.
  const pictures = isCloudDocument(document) ? (Array.isArray(thumbnails) ? thumbnails.length : 1) : pageCount
  const [pageIndex, setPageIndex] = useState(0)
  return (
    <div className="flex w-full flex-col items-center">
      <div className="flex items-center gap-1">
        {pictures > 1 && (
          <Cycle label="Previous page" isBack disabled={pageIndex === 0} onClick={() => setPageIndex(pageIndex - 1)} />
        )}
        <div className="flex items-center justify-center" style={{ width: size, height: size }}>
          <div className="relative">
            <Thumbnail key={pageIndex} document={document} pageIndex={pageIndex} size={size} className="rounded" />
            <SourceMark document={document} />
            <PeopleMark document={document} />
          </div>
        </div>
        {pictures > 1 && (
          <Cycle label="Next page" disabled={pageIndex >= pictures - 1} onClick={() => setPageIndex(pageIndex + 1)} />
        )}
      </div>
      <h2
        className="mt-4 line-clamp-3 max-w-full px-4 text-center font-semibold text-sm wrap-anywhere"
        title={document.title}
      >
        {document.title}
      </h2>
      <p className="mt-0.5 text-fore-300 text-2xs tabular-nums">{describeSize(document.fileSize, pageCount)}</p>
    </div>
  )
}

const MOST_STACKED = 3

/** Several documents as a stack of papers */
export const ThumbnailMultiple = ({
  documents,
  size,
}: {
  readonly documents: readonly DocumentRecord[]
  readonly size: number
}) => (
  <div className="relative w-full" style={{ height: size }}>
    {documents.slice(0, MOST_STACKED).map((document, index) => (
      <div
        key={document.id}
        className="absolute inset-0 flex items-center justify-center"
        style={{ rotate: `${index % 2 === 0 ? -index * 3 : index * 3}deg`, scale: 0.85, zIndex: MOST_STACKED - index }}
      >
        <Thumbnail document={document} size={size} />
      </div>
    ))}
  </div>
)
