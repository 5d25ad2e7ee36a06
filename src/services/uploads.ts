import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { hasStatus, NetworkRequestError } from '@/core/errors'
import type { RouteParams } from '@/core/navigation/routes'
import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { GB } from '@/core/values/numbers'
import { ownValue } from '@/core/values/records'
import { formatBytes } from '@/core/values/sizes'
import { toUploadError, uploadFile } from './upload-requests'

/** Further fields of the request stand beside these. */
export interface FileUpload {
  readonly id: string
  readonly kind: string
  /** From 0 to 1; only the server's answer makes it 1. */
  readonly progress: number
  readonly status: 'queueing' | 'inProgress' | 'succeeded' | 'failed'
  readonly fileName?: string | undefined
  readonly fileSize?: number | undefined
  readonly error?: unknown
  readonly [field: string]: unknown
}

type FileUploads = Readonly<Record<string, FileUpload>>

declare module '@/core/store/root-state' {
  interface RootState {
    fileUploads?: FileUploads
  }
}

// A running upload ends with its window.
const slice = defineStore(store, {
  key: 'fileUploads',
  initialState: {} as FileUploads,
  persist: false,
  reach: 'window',
})

export const uploadKey = (kind: string, id: string) => `${kind}+${id}`

export const fileUploadSetAction = slice.defineSliceAction('set', (uploads, upload: FileUpload) => ({
  ...uploads,
  [uploadKey(upload.kind, upload.id)]: upload,
}))
const updateUpload = slice.defineSliceAction('update', (uploads, key: string, fields: Partial<FileUpload>) => {
  const upload = ownValue(uploads, key)
  return upload ? { ...uploads, [key]: { ...upload, ...fields } } : uploads
})
/** The server has the file, but can't do anything with it. */
export const failUpload = (kind: string, id: string, error: { readonly type: string }): void =>
  void updateUpload(uploadKey(kind, id), { status: 'failed', progress: 1, error })
const removeUploads = slice.defineSliceAction('remove', (uploads, keys: readonly string[]) =>
  Object.fromEntries(Object.entries(uploads).filter(([key]) => !keys.includes(key))),
)

export const getFileUploads = (state: RootState): FileUploads => slice.getState(state)
export const hasActiveUploads = (state: RootState): boolean =>
  Object.values(getFileUploads(state)).some(({ status }) => status === 'queueing' || status === 'inProgress')

export interface FileUploadRequest {
  readonly id: string
  /** Together with the id it names the upload. */
  readonly kind: string
  readonly path: (params?: RouteParams) => string
  readonly params?: RouteParams
  readonly file: File | Promise<File>
  readonly fileName?: string | undefined
  /** Fields of the form, in front of the file */
  readonly data?: Readonly<Record<string, unknown>>
  /** What else the upload's record tells */
  readonly fields?: Readonly<Record<string, unknown>>
}

export interface FileUploadOptions {
  readonly method?: 'POST' | 'PUT'
  /** Receives the text of the server's answer. */
  onSuccess?(responseText: string): void
  onProgress?(part: number): void
}

/** The server refuses files that are larger. */
export const MOST_UPLOAD_BYTES = GB

/** Nothing, where it may help to try again. */
export const explainTooLarge = (failure: unknown): string | undefined =>
  hasStatus(failure, 413)
    ? `It is larger than the ${formatBytes(MOST_UPLOAD_BYTES, 1024)} that a document in the cloud can have, or than your network lets through.`
    : undefined

const aborters = new Map<string, () => void>()

export function abortUpload(kind: string, id: string): boolean {
  const abort = aborters.get(uploadKey(kind, id))
  abort?.()
  return abort !== undefined
}

export function fileUploadsDeleteAction(kind: string, ids: readonly string[]): void {
  for (const id of ids) abortUpload(kind, id)
  removeUploads(ids.map((id) => uploadKey(kind, id)))
}

/** Uploads a file with everybody seeing how far it is; ends when the server has it. */
export async function fileUploadCreate(request: FileUploadRequest, options: FileUploadOptions = {}): Promise<void> {
  const { id, kind, path, params = {}, data, fields } = request
  const key = uploadKey(kind, id)
  fileUploadsDeleteAction(kind, [id])
  const known = request.file instanceof File ? request.file : undefined
  const names = { fileName: request.fileName ?? known?.name, fileSize: known?.size }
  fileUploadSetAction({ ...fields, id, kind, progress: 0, status: 'queueing', ...names })
  let isAborted = false
  aborters.set(key, () => {
    isAborted = true
  })
  try {
    const file = await request.file
    if (!/^https?:/.test(path(params))) throw new NetworkRequestError('OFFLINE')
    addBreadcrumb({ level: 'debug', message: `Starting file upload for ${kind} with id ${id}` })
    const answer = await new Promise<string>((resolve, reject) => {
      const abort = uploadFile(path, params, file, {
        ...(data && { data }),
        method: options.method ?? 'POST',
        onSuccess: ({ target }) => resolve((target as XMLHttpRequest).responseText),
        onFail: (failure) => reject(toUploadError(failure)),
        onProgress(part) {
          updateUpload(key, { status: 'inProgress', progress: Math.min(part, 0.99) })
          options.onProgress?.(part)
        },
      })
      aborters.set(key, abort)
      if (isAborted) abort()
    })
    updateUpload(key, { status: 'succeeded', progress: 1 })
    options.onSuccess?.(answer)
  } catch (error) {
    addBreadcrumb({ level: 'error', message: `File upload failed for ${kind} with id ${id}`, data: { error } })
    updateUpload(key, { status: 'failed', progress: 1, error })
    throw error
  } finally {
    aborters.delete(key)
  }
}
