import { useEffect, useState } from 'react'
import { NotFoundError } from '@/core/errors'
import { getState, useStoreSelector } from '@/core/store/access'
import { fetchThumbnailsAction } from '@/documents/operations/document-edits'
import { getDocumentById } from '@/documents/store/documents-slice'
import { fetchImage, type ImageRequest, selectImageUrl } from '@/ui/kit/cached-image/image-cache'

/** The address of a picture as this page has it, once it is there */
interface CloudPicture {
  readonly url: string | undefined
  readonly isMissing: boolean
}

/** Shows what the cache has; what it lacks is fetched as soon as somebody wants it. */
export function useCloudPicture(
  urlKey: string,
  isWanted: boolean,
  fetchPicture: (urlKey: string) => Promise<unknown>,
): CloudPicture {
  const url = useStoreSelector(selectImageUrl(urlKey))
  const [missing, setMissing] = useState<string>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: where the picture comes from is asked only when it is needed.
  useEffect(() => {
    if (!isWanted || url) return
    let isCurrent = true
    fetchPicture(urlKey).catch((failure) => {
      console.warn('A picture could not be fetched', failure)
      if (isCurrent) setMissing(urlKey)
    })
    return () => {
      isCurrent = false
    }
  }, [urlKey, isWanted, url])
  return { url, isMissing: !url && missing === urlKey }
}

async function fetchOrFail(request: ImageRequest): Promise<void> {
  if (!(await fetchImage(request))) throw new NotFoundError('NOT_FOUND_PICTURE', 'What came is no picture')
}

export const fetchPictureAt = (url: string) => (urlKey: string) => fetchOrFail({ url, urlKey })

// ---- pages of documents ----

export const DOCUMENT_PICTURES = 'documentCloudThumbnail'
export const documentPictureKey = (documentId: string, pageIndex: number) =>
  `${DOCUMENT_PICTURES}/${documentId}/${pageIndex}`

/** Milliseconds for which an address is still taken after its end: clocks differ. */
const GRACE = 20_000

function isValid(address: unknown): address is string {
  if (typeof address !== 'string' || !address) return false
  const end = Date.parse(new URL(address, window.location.href).searchParams.get('se') ?? '')
  return Number.isNaN(end) || end >= Date.now() - GRACE
}

async function findAddress(documentId: string, pageIndex: number, mustBeNew: boolean): Promise<string> {
  const { thumbnail, thumbnails, version = 0, cloudVersion = 0 } = getDocumentById(documentId)(getState()) ?? {}
  // Each new list of documents has a new address, but of the first page only.
  const known = [pageIndex === 0 && thumbnail, Array.isArray(thumbnails) && thumbnails[pageIndex]].find(isValid)
  // An address names a page of a file, and how it was turned: there may be another first page by now.
  if (known && !mustBeNew && cloudVersion <= version) return known
  const address = (await fetchThumbnailsAction({ documentId }))[pageIndex]
  if (!address) throw new NotFoundError('NOT_FOUND_PICTURE', 'The server has no picture of this page')
  return address
}

/** An address may be refused before its end: then a new one is asked for once. */
export const fetchDocumentPicture = (documentId: string, pageIndex: number) => (urlKey: string) => {
  const fetchAt = (mustBeNew: boolean) =>
    fetchOrFail({ url: () => findAddress(documentId, pageIndex, mustBeNew), urlKey })
  return fetchAt(false).catch(() => fetchAt(true))
}
