import { fromKeptBlob, type KeptBlob, toKeptBlob } from '@/core/files/kept-blobs'
import { loadImageElement } from '@/core/images/load'
import { appConfig } from '@/core/platform/environment'
import { createKeyValueStore, type KeyValueRecord } from '@/core/storage/key-value-store'
import { dispatch, getState } from '@/core/store/access'
import { intentRegistry, registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { newId } from '@/core/values/ids'
import { acceptPngHeader, authFetch, authPngHeaders, type RequestOptions } from '@/services/http-client'

export interface ImageRequest {
  /** The address, or what finds it once the network is needed */
  url: string | (() => string | Promise<string>)
  /** Names the image in the cache: pictures behind signed addresses keep one entry while their address changes. */
  urlKey?: string | undefined
  /** Seconds for which a stored picture counts as fresh; without it, for good */
  maxAge?: number | undefined
  headers?: RequestOptions['headers']
}

declare module '@/core/store/root-state' {
  interface RootState {
    /** Object URLs of the images that this page has loaded, by key */
    images: Readonly<Record<string, string>>
  }
  interface Intents {
    image: typeof fetchImage
    imageFetch: typeof fetchImage
    imageExpire: typeof expireImage
  }
  interface CentralActions {
    imagesSet: [urlKey: string, objectUrl: string | null]
    imagesSetGroup: [group: string, value: null]
  }
}

interface StoredImage {
  blob: KeptBlob
  urlGroup: string
}

const storedImages = createKeyValueStore<StoredImage>('imageBlobs', {
  upgrade: createKeyValueStore.valKeyIndex('urlGroup'),
})

/** All sizes of a picture, whatever stands in the query of its address. */
export function imageUrlGroup(urlKey: string): string {
  return urlKey.replace(/\d+x\d+/, '').replace(/\?.*$/s, '')
}

registerStartValue('images', {}, { persist: false, reach: 'window' })

intentRegistry.handler('imagesSet', (state, urlKey, objectUrl) => {
  const { [urlKey]: _old, ...images } = state.images
  return { ...state, images: objectUrl ? { ...images, [urlKey]: objectUrl } : images }
})
intentRegistry.handler('imagesSetGroup', (state, group) => ({
  ...state,
  images: Object.fromEntries(Object.entries(state.images).filter(([urlKey]) => imageUrlGroup(urlKey) !== group)),
}))

export const selectImageUrl =
  (urlKey: string | null | undefined) =>
  (state: RootState): string | undefined =>
    urlKey ? state.images[urlKey] : undefined

async function fromMemory(urlKey: string): Promise<HTMLImageElement | null> {
  const objectUrl = selectImageUrl(urlKey)(getState())
  if (!objectUrl) return null
  try {
    return await loadImageElement(objectUrl)
  } catch {
    dispatch('imagesSet', urlKey, null)
    return null
  }
}

/** Keeps the picture's address only when the picture can be shown. */
async function showBlob(urlKey: string, blob: Blob): Promise<HTMLImageElement | null> {
  const objectUrl = URL.createObjectURL(blob)
  try {
    const image = await loadImageElement(objectUrl)
    dispatch('imagesSet', urlKey, objectUrl)
    return image
  } catch {
    URL.revokeObjectURL(objectUrl)
    return null
  }
}

const isFresh = ({ createdAt }: KeyValueRecord<StoredImage>, maxAge = 0): boolean =>
  !maxAge || createdAt + maxAge * 1000 >= Date.now()

async function fromDisk(urlKey: string, maxAge: number | undefined): Promise<HTMLImageElement | null> {
  // A browser that keeps nothing is no reason to show nothing.
  const record = await storedImages.get(urlKey).catch(() => undefined)
  if (!record) return null
  const blob = fromKeptBlob(record.val.blob)
  if (blob && isFresh(record, maxAge)) return showBlob(urlKey, blob)
  await storedImages.del(urlKey)
  return null
}

const originOf = (address: string) => new URL(address, window.location.href).origin

/** Only our own service may see who asks: anybody can put an address of theirs into a profile or a document. */
function isApiAddress(address: string, apiUrl = appConfig.apiUrl): boolean {
  return apiUrl !== '' && originOf(address) === originOf(apiUrl)
}

async function requestBlob(address: string, headers: RequestOptions['headers']): Promise<Blob | null> {
  const readBlob = (response: Response) => (response.ok ? response.blob() : null)
  if (isApiAddress(address)) {
    const answer = await authFetch({ url: address, headers: headers ?? authPngHeaders, handler: readBlob })
    return answer as Blob | null
  }
  const given = typeof headers === 'function' ? await headers() : headers
  return readBlob(await fetch(address, { headers: given ?? acceptPngHeader() }))
}

async function fromNetwork({ url, headers }: ImageRequest, urlKey: string): Promise<HTMLImageElement | null> {
  const address = typeof url === 'function' ? await url() : url
  const failed = `Could not load image from API [${address}] `
  const blob = await requestBlob(`${address}${address.includes('?') ? '&' : '?'}bust=${newId()}`, headers).catch(
    (reason: unknown) => {
      throw new Error(`${failed}[${reason instanceof Error ? reason.message : String(reason)}]`)
    },
  )
  if (!blob) throw new Error(failed)
  const image = await showBlob(urlKey, blob)
  if (image) void putImageBlob(urlKey, blob).catch(() => {})
  return image
}

/** Stores a picture under a key, as if it had been loaded. */
export async function putImageBlob(urlKey: string, blob: Blob): Promise<void> {
  await storedImages.set(urlKey, { blob: await toKeptBlob(blob), urlGroup: imageUrlGroup(urlKey) })
}

const pendingImageLoads = new Map<string, Promise<HTMLImageElement | null>>()

/** Loads a picture once, whoever asks; its address is found in the state afterwards. Null: no picture came. */
export async function fetchImage(request: ImageRequest): Promise<HTMLImageElement | null> {
  const urlKey = request.urlKey ?? (typeof request.url === 'string' ? request.url : '')
  if (!request.url || !urlKey) throw new Error('No URL provided')
  const pending = pendingImageLoads.get(urlKey)
  if (pending) return pending

  async function load() {
    return (
      (await fromMemory(urlKey)) ?? (await fromDisk(urlKey, request.maxAge)) ?? (await fromNetwork(request, urlKey))
    )
  }
  const loading = load().finally(() => pendingImageLoads.delete(urlKey))
  pendingImageLoads.set(urlKey, loading)
  return loading
}

/** Forgets every size of a picture: call it when what the picture shows has changed or is gone. */
export async function expireImage(urlKey: string): Promise<void> {
  const group = imageUrlGroup(urlKey)
  const keys = await storedImages.transaction((images) => images.index('urlGroup').getAllKeys(group))
  await storedImages.delAll(keys as string[])
  dispatch('imagesSetGroup', group, null)
}

/** Forgets all pictures whose keys are out of date: hundreds in one go. */
export async function expireImages(isStale: (urlKey: string) => boolean): Promise<void> {
  const stored = (await storedImages.getAllKeys()).map(String)
  await storedImages.delAll(stored.filter(isStale))
  for (const urlKey of Object.keys(getState().images)) if (isStale(urlKey)) dispatch('imagesSet', urlKey, null)
}

/** For signing out: the next person at this machine must not find the last one's pictures. */
export async function clearImageCache(): Promise<void> {
  await storedImages.clear()
  // Last, for whoever misses one looks for it on the disk.
  for (const urlKey of Object.keys(getState().images)) dispatch('imagesSet', urlKey, null)
}

intentRegistry.intent('image', fetchImage)
intentRegistry.intent('imageFetch', fetchImage)
intentRegistry.intent('imageExpire', expireImage)
