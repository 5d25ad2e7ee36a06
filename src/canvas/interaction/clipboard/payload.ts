import { parseAnnotation } from '@/annotations/parse-record'
import { type AnnotationRecord, isReferenceAnnotation, mapAnnotationTree } from '@/annotations/records'
import { normalizeQuarterTurns } from '@/core/geometry/angles'
import { base64ToUtf8, utf8ToBase64 } from '@/core/values/base64'
import type { PageKey } from '@/core/values/document-keys'
import type { ClipboardPayload } from '@/documents/annotations/collection'
import { LOCAL_DOCUMENT_URI } from '@/documents/annotations/resources'
import type { PageRecord } from '@/documents/store/page-records'
import { annotationBounds, annotationsBoundingBox } from '../../renderers/annotation-bounds'

/** Marks the element that carries markups in the HTML of the clipboard, so that they survive other programs. */
const ANNOTATIONS_CLIPBOARD_ATTRIBUTE = 'data-quillory-pdf-annotations'

/** Markups that are to be pasted, and how the page lies that they were made for. */
export type PastePayload = Pick<ClipboardPayload, 'annotations' | 'turns'>

export interface CopyOptions {
  readonly isCut?: boolean
  readonly cleanResourcesOnReplace?: boolean
}

export const buildClipboardPayload = (
  page: PageRecord,
  annotations: readonly AnnotationRecord[],
  pageKey: PageKey,
  { isCut = false, ...options }: CopyOptions = {},
): ClipboardPayload => ({
  ...options,
  isCut,
  page,
  turns: page.dimensions?.turns ?? 0,
  pageId: page.id,
  pageKey,
  boundingBox: annotationsBoundingBox(annotations) ?? {},
  annotations,
})

export const toClipboardHtml = (payload: ClipboardPayload): string =>
  `<div ${ANNOTATIONS_CLIPBOARD_ATTRIBUTE}="">${utf8ToBase64(JSON.stringify(payload))}</div>`

const MARKED_ELEMENT = new RegExp(`<div[^>]*${ANNOTATIONS_CLIPBOARD_ATTRIBUTE}[^>]*>(.*?)</div>`, 'is')

/** Files are fetched from our own server by their keys: whoever has written the HTML names no other place. */
const withoutForeignFiles = (annotation: AnnotationRecord): AnnotationRecord =>
  mapAnnotationTree(annotation, ({ resourceReferences: files, ...part }) => ({
    ...part,
    ...(files && {
      resourceReferences: files.map(({ uri, ...file }) =>
        uri?.startsWith(LOCAL_DOCUMENT_URI) ? { ...file, uri } : file,
      ),
    }),
    ...(isReferenceAnnotation(part) && part.annotation && { annotation: withoutForeignFiles(part.annotation) }),
  }))

/** Any page can write such HTML: what is no sound markup is left out. Null when nothing remains. */
export function parseClipboardHtml(html: string): PastePayload | null {
  const [, text] = MARKED_ELEMENT.exec(html) ?? []
  if (text === undefined) return null
  try {
    const { annotations, turns } = JSON.parse(base64ToUtf8(text.replaceAll(/\s/g, '')))
    const markups = (annotations as unknown[]).flatMap((annotation) => parseAnnotation(annotation) ?? [])
    const placed = markups.filter((annotation) => annotationBounds(annotation)).map(withoutForeignFiles)
    return placed.length > 0 ? { annotations: placed, turns: normalizeQuarterTurns(Number(turns) || 0) } : null
  } catch (failure) {
    console.warn('failed to parse annotation from clipboard', failure)
    return null
  }
}
