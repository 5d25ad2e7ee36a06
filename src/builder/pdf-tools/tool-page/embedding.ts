import { useWindowEvent } from '@/core/hooks/effects'
import { appConfig } from '@/core/platform/environment'
import { wordsOf } from '@/core/values/text'

type MessageOut =
  /** The first pages are there. */
  | { readonly action: 'quilloryPdf/showToolsApp' }
  /** Leads to results that were made in the frame. */
  | { readonly action: 'quilloryPdf/open'; readonly path: string }

/** Tells the site that shows the tools in a frame; no other one hears it. */
export function tellEmbedder(message: MessageOut): void {
  if (window.parent === window) return
  for (const origin of [window.location.origin, ...wordsOf(appConfig.fileLoaderOrigins)]) {
    window.parent.postMessage(message, origin)
  }
}

const isFile = (value: unknown): value is File => value instanceof File

/** The site around the frame may hand over files. */
export function useEmbedderFiles(onFiles: (files: readonly File[]) => void): void {
  useWindowEvent('message', ({ data, origin, source }) => {
    if (source !== window.parent || !wordsOf(appConfig.fileLoaderOrigins).includes(origin)) return
    const { type, files } = (data ?? {}) as { readonly type?: unknown; readonly files?: unknown }
    if (type === 'toolFiles' && Array.isArray(files)) onFiles(files.filter(isFile))
  })
}
