import { keyedSingleFlight } from '@/core/async/calls'
import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { NotFoundError, UnexpectedError } from '@/core/errors'
import { fromKeptBlob, type KeptBlob, toKeptBlob } from '@/core/files/kept-blobs'
import { createResourceManager } from '@/core/files/resource-manager'
import { loadImageElement } from '@/core/images/load'
import { withRoomOnDisk } from '@/core/storage/disk-space'
import { createKeyValueStore } from '@/core/storage/key-value-store'
import type { DocumentKey } from '@/core/values/document-keys'
import { resourcePath } from '@/services/endpoints'
import { httpGet } from '@/services/http-client'
import { toUploadError, uploadFile } from '@/services/upload-requests'
import { readStoredDocument } from '../storage/browser-storage'

interface StoredResource {
  /** Absent for a copy of what the server has. */
  documentKey?: DocumentKey
  data: { readonly file: KeptBlob }
}

/** A picture that markups show. The address lives as long as somebody holds the picture. */
export interface ImageResource {
  readonly url: string
  readonly blob: Blob
}

/** The files that markups draw: pictures, stamps and snapshots. */
export const annotationResourceStore = createKeyValueStore<StoredResource>('annotationsResources', {
  upgrade: createKeyValueStore.valKeyIndex('documentKey'),
})

export const LOCAL_DOCUMENT_URI = 'store:/documents/'
const DAY_MS = 24 * 60 * 60 * 1000
const KEEP_DOWNLOADS_MS = 30 * DAY_MS

async function readResource(key: string, uri: string | undefined): Promise<Blob | null> {
  if (uri?.startsWith(LOCAL_DOCUMENT_URI)) {
    const document = await readStoredDocument(key)
    return document ? new Blob([document.data], { type: 'application/pdf' }) : null
  }
  return fromKeptBlob((await annotationResourceStore.get(String(key)))?.val?.data?.file) ?? null
}

/** The file as this device has it; null when it hasn't. */
export async function getAnnotationResourceBlob(key: string, uri?: string): Promise<Blob | null> {
  try {
    return await readResource(key, uri)
  } catch (failure) {
    console.error('Error retrieving from annotations resources store', key, failure)
    return null
  }
}

export async function saveAnnotationResource(
  key: string,
  { file }: { readonly file: Blob },
  documentKey?: DocumentKey,
): Promise<void> {
  const data = { file: await toKeptBlob(file) }
  await withRoomOnDisk(() => annotationResourceStore.set(String(key), documentKey ? { documentKey, data } : { data }))
}

const fetchDownloadUri = httpGet<{ uri?: string }>(resourcePath)
const pendingUris = keyedSingleFlight<string, { uri?: string }>()

/** Markups that show the same picture ask once. */
export const getResourceDownloadUri = (resourceId: string): Promise<{ uri?: string }> =>
  pendingUris(resourceId, () => fetchDownloadUri({ resourceId }))

export const uploadResource = (resourceId: string, file: File | Blob): Promise<unknown> =>
  new Promise((onSuccess, reject) => {
    const onFail = (failure: unknown) => reject(toUploadError(failure))
    uploadFile(resourcePath, { resourceId }, file, { onSuccess, onFail })
  })

async function downloadAnnotationResource(key: string): Promise<Blob> {
  const { uri } = await getResourceDownloadUri(key)
  if (!uri) {
    throw new NotFoundError('NOT_FOUND_RESOURCE_URI', 'The api returned no download uri for the resource').withData({
      key,
    })
  }
  const response = await fetch(uri)
  if (!response.ok) {
    throw new UnexpectedError('Failed to download annotation resource').withData({ key, status: response.status })
  }
  return response.blob()
}

/** The file from this device or, when it isn't here, from the server. */
export const findAnnotationFile = async (key: string, uri?: string): Promise<Blob> =>
  (await getAnnotationResourceBlob(key, uri)) ?? downloadAnnotationResource(key)

async function makeImageResource(blob: Blob): Promise<ImageResource> {
  const url = URL.createObjectURL(blob)
  try {
    await loadImageElement(url)
    return { url, blob }
  } catch (failure) {
    URL.revokeObjectURL(url)
    throw new UnexpectedError('Annotation resource is not a loadable image').withCause(failure)
  }
}

let hasRemovedOldDownloads = false

/** Copies of what the server has would pile up for ever. */
async function removeOldDownloads(): Promise<void> {
  if (hasRemovedOldDownloads) return
  hasRemovedOldDownloads = true
  const oldest = Date.now() - KEEP_DOWNLOADS_MS
  await annotationResourceStore.transaction(async (records) => {
    for (let cursor = await records.openCursor(); cursor; cursor = await cursor.continue()) {
      const { val, createdAt } = cursor.value as { val?: StoredResource; createdAt: number }
      if (!val?.documentKey && createdAt < oldest) await cursor.delete()
    }
  }, 'readwrite')
}

/** The picture from this device or, when that is allowed, from the server. */
export async function loadAnnotationImage(key: string, allowDownload: boolean): Promise<ImageResource> {
  const local = await getAnnotationResourceBlob(key)
  // A damaged copy is no reason to go without the picture while the server has it.
  const image = local && (await makeImageResource(local).catch(() => null))
  if (image) return image
  if (!allowDownload) {
    throw new NotFoundError(
      'NOT_FOUND_ANNOTATION_RESOURCE',
      'The annotation resource is not available locally',
    ).withData({ key })
  }
  const blob = await downloadAnnotationResource(key)
  const downloaded = await makeImageResource(blob)
  try {
    await saveAnnotationResource(key, { file: blob })
    await removeOldDownloads()
  } catch (error) {
    addBreadcrumb({
      level: 'error',
      message: 'Error caching annotation resource to store',
      data: { key, error },
    })
  }
  return downloaded
}

const ANNOTATION_IMAGE_CACHE_BYTES = 64 * 1024 * 1024

/** All markups that show a picture share it. Call `get` with the key, the key again and whether it may be downloaded. */
export const annotationImageResources = createResourceManager<ImageResource, [key: string, allowDownload: boolean]>({
  debugName: 'annotationImage',
  get: loadAnnotationImage,
  free: ({ url }) => URL.revokeObjectURL(url),
  estimateSizeBytes: ({ blob }) => blob.size,
  maxBytes: ANNOTATION_IMAGE_CACHE_BYTES,
})

/** Takes in a picture that the user has just added. */
export const insertAnnotationImage = (key: string, blob: Blob) =>
  annotationImageResources.dangerouslyInsertResource(key, { url: URL.createObjectURL(blob), blob })
