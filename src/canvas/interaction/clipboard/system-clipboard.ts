import { isImageMimeType, PDF_MIME_TYPE } from '@/core/files/file-types'
import { isFirefox, isWebKit } from '@/core/platform/platform'
import type { ClipboardPayload } from '@/documents/annotations/collection'
import { type PastePayload, parseClipboardHtml, toClipboardHtml } from './payload'

export type PasteContent =
  | { readonly type: 'image' | 'pdf'; readonly blob: Blob }
  | { readonly type: 'annotations'; readonly annotations: PastePayload }
  | { readonly type: 'text'; readonly text: string }

const HTML = 'text/html'
const TEXT = 'text/plain'

/** What the clipboard offers, each under its type. */
interface Offer {
  readonly image: Blob | null | undefined
  readonly pdf: Blob | null | undefined
  readonly html: string
  readonly text: string
}

function choose({ image, pdf, html, text }: Offer): PasteContent | null {
  if (image) return { type: 'image', blob: image }
  if (pdf) return { type: 'pdf', blob: pdf }
  const annotations = html ? parseClipboardHtml(html) : null
  if (annotations) return { type: 'annotations', annotations }
  return text ? { type: 'text', text } : null
}

/** The event's data is gone as soon as its handlers have returned: call this at once. */
export function readClipboardEvent({ clipboardData }: ClipboardEvent): PasteContent | null {
  if (!clipboardData?.items.length) return null
  const fileOf = (isWanted: (type: string) => boolean) =>
    Array.from(clipboardData.items)
      .find(({ kind, type }) => kind === 'file' && isWanted(type))
      ?.getAsFile()
  return choose({
    image: fileOf(isImageMimeType),
    pdf: fileOf((type) => type === PDF_MIME_TYPE),
    html: clipboardData.getData(HTML),
    text: clipboardData.getData(TEXT),
  })
}

/** These browsers ask the user each time, but only for what comes from elsewhere: it is newer than what was copied here. */
const isRefusedByUser = (failure: unknown): boolean =>
  (isFirefox() || isWebKit()) && failure instanceof DOMException && failure.name === 'NotAllowedError'

/** For pasting from a menu. Null also when the browser reads no clipboards. */
export async function readClipboard(): Promise<PasteContent | 'refused' | null> {
  try {
    const [item] = await navigator.clipboard.read()
    if (!item) return null
    const blobOf = async (type: string | undefined) => (type && item.types.includes(type) ? item.getType(type) : null)
    const textOf = async (type: string) => (await blobOf(type))?.text() ?? ''
    return choose({
      image: await blobOf(item.types.find(isImageMimeType)),
      pdf: await blobOf(PDF_MIME_TYPE),
      html: await textOf(HTML),
      text: await textOf(TEXT),
    })
  } catch (failure) {
    return isRefusedByUser(failure) ? 'refused' : null
  }
}

const toHtmlBlob = (payload: ClipboardPayload) => new Blob([toClipboardHtml(payload)], { type: HTML })

/** Puts markups on the clipboard, through the event if there is one. Resolves to false when that is refused. */
export async function writeAnnotationsToClipboard(payload: ClipboardPayload, event?: ClipboardEvent): Promise<boolean> {
  if (event?.clipboardData) {
    event.clipboardData.setData(HTML, toClipboardHtml(payload))
    // Else the browser copies what is selected of the page.
    event.preventDefault()
    return true
  }
  return writePromisedAnnotations(Promise.resolve(payload))
}

/**
 * The same for markups that are still being made. Browsers only listen to somebody who has just pressed something: call it
 * at once. When the markups fail, the clipboard holds what it held before.
 */
export async function writePromisedAnnotations(payload: Promise<ClipboardPayload>): Promise<boolean> {
  const html = payload.then(toHtmlBlob)
  // A browser that refuses at once doesn't wait for them: nobody else would hear that they failed.
  html.catch(() => undefined)
  try {
    await navigator.clipboard.write([new ClipboardItem({ [HTML]: html })])
    return true
  } catch {
    return false
  }
}
