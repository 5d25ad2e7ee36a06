import { type CSSProperties, useEffect } from 'react'
import { useIsLater } from '@/core/hooks/timers'
import { useStoreSelector } from '@/core/store/access'
import { fetchDocumentAction } from '@/documents/operations/document-fetching'
import { type DocumentRecord, isCloudDocument, isDocumentDeleted } from '@/documents/store/document-records'
import { getPageAtIndex } from '@/documents/store/pages-slice'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'
import { documentPictureKey, fetchDocumentPicture, useCloudPicture } from './cloud-picture'
import { REST, useDrawnPicture } from './drawn-picture'

interface Size {
  readonly width: number
  readonly height: number
}

const A4: Size = { width: 595, height: 842 }

function fitInto(size: number, { width, height }: Size): CSSProperties {
  const scale = size / Math.max(width, height)
  return { width: width * scale, height: height * scale }
}

/** What a longer document says of its pages is too much for a picture of the first one. */
const MOST_PAGES = 100

/**
 * What was opened here is known by its pages. Others may have changed them since: the picture follows once they are fetched
 * again, as they would be when the document is opened.
 */
function useNewPages(document: DocumentRecord, isResting: boolean): void {
  const { id, hasRemoteResources, accessRevoked, version = 0, cloudVersion = 0, pageCount = 0 } = document
  const isKnown = hasRemoteResources && !accessRevoked && !isDocumentDeleted(document)
  const isOld = Boolean(isKnown && cloudVersion > version && pageCount <= MOST_PAGES)
  useEffect(() => {
    if (!isOld || !isResting) return
    fetchDocumentAction({ documentId: id }).catch((failure) => console.warn('Fetching changed pages failed', failure))
  }, [id, isOld, isResting])
}

interface ThumbnailProps {
  readonly document: DocumentRecord
  readonly pageIndex?: number
  /** Pixels of the square that it fits into */
  readonly size: number
  readonly className?: string
}

/** A page of a document as a small sheet of paper: as this device has drawn it, else as the server has. */
export function Thumbnail({ document, pageIndex = 0, size, className }: ThumbnailProps) {
  const { id } = document
  const isCloud = isCloudDocument(document)
  const isResting = useIsLater(REST)
  useNewPages(document, isResting)
  const dimensions = useStoreSelector((state) => getPageAtIndex(id, pageIndex)(state)?.dimensions) ?? A4
  const drawn = useDrawnPicture(id, pageIndex, !isCloud)
  const isWanted = isCloud && isResting && drawn === null
  const fetched = useCloudPicture(documentPictureKey(id, pageIndex), isWanted, fetchDocumentPicture(id, pageIndex))

  const look = cx('block rounded-[2px] bg-white elevation-xs', className)
  const picture = { draggable: false, className: look }
  if (drawn?.url) return <img alt="" {...picture} src={drawn.url} style={fitInto(size, dimensions)} />
  // It has sides of its own, and is larger than any place for it.
  if (fetched.url) return <img alt="" {...picture} src={fetched.url} style={{ maxWidth: size, maxHeight: size }} />
  const isMissing = isCloud ? fetched.isMissing : drawn === null
  return (
    <span className={cx(look, 'grid place-items-center')} style={fitInto(size, dimensions)}>
      {isMissing && <QlIcon icon={ICON_DEFINITIONS.imageError} width={size / 4} className="text-shade-300" />}
    </span>
  )
}
