import { PreconditionError, UnexpectedError } from '@/core/errors'
import { dataUriToBlob } from '@/core/files/blobs'
import { toQueryString } from '@/core/navigation/routes'
import { appConfig } from '@/core/platform/environment'
import { newId } from '@/core/values/ids'
import { SECOND_MS } from '@/core/values/numbers'
import { wordsOf } from '@/core/values/text'

/** A large file over a slow line takes its time; somebody who waits longer has given up. */
export const LOADER_TIMEOUT_MS = 120 * SECOND_MS

interface LoaderAnswer {
  readonly type?: string
  readonly id?: string
  readonly status?: 'fail'
  readonly error?: unknown
  /** The file as a data address; else its bytes are beside it */
  readonly data?: string
  readonly arrayBuffer?: ArrayBuffer
}

function toFile({ data, arrayBuffer }: LoaderAnswer, name: string): File {
  if (data) {
    const blob = dataUriToBlob(data)
    return new File([blob], name, { type: blob.type })
  }
  if (!arrayBuffer) throw new UnexpectedError('The loader sent no file')
  return new File([arrayBuffer], name, { type: 'application/pdf' })
}

function webAddress(address: string | null | undefined): URL | undefined {
  const url = URL.canParse(address ?? '') ? new URL(address ?? '') : undefined
  return url && /^https?:$/.test(url.protocol) ? url : undefined
}

export interface LoadedFile {
  readonly url?: string | null | undefined
  /** The page that fetches the file */
  readonly loader?: string | null | undefined
  readonly fileName?: string | null | undefined
}

/** Has a page of another origin fetch a file, in a frame that nobody sees. */
export function loadFileThroughLoader({ url, loader, fileName }: LoadedFile): Promise<File> {
  const page = webAddress(loader)
  // The address may stand in a link that anybody can write.
  if (!page || !webAddress(url) || !wordsOf(appConfig.fileLoaderOrigins).includes(page.origin))
    return Promise.reject(new PreconditionError('FILE_LOADER_FORBIDDEN', `No file may be loaded through "${loader}".`))

  const id = newId()
  const frame = document.createElement('iframe')
  frame.hidden = true
  frame.setAttribute('sandbox', 'allow-scripts allow-same-origin')
  frame.src = `${loader}?${toQueryString({ id, url: encodeURIComponent(url ?? '') })}`
  return new Promise<File>((resolve, reject) => {
    const listen = ({ data, source, origin }: MessageEvent<LoaderAnswer | null>) => {
      if (source !== frame.contentWindow || origin !== page.origin) return
      if (data?.type !== 'quilloryPdf/fileLoaded' || data.id !== id) return
      finish(() => {
        if (data.status === 'fail') throw data.error
        return toFile(data, fileName || 'New document')
      })
    }
    const timer = setTimeout(
      () => finish(() => Promise.reject(new PreconditionError('FILE_LOADER_SILENT', 'The loader has not answered.'))),
      LOADER_TIMEOUT_MS,
    )
    function finish(answer: () => File | Promise<File>): void {
      clearTimeout(timer)
      window.removeEventListener('message', listen)
      frame.remove()
      new Promise<File>((settle) => settle(answer())).then(resolve, reject)
    }
    window.addEventListener('message', listen)
    document.body.append(frame)
  })
}
