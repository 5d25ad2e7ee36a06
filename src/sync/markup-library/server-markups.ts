import type { AnnotationRecord } from '@/annotations/records'
import { createBreather } from '@/core/async/breather'
import { fromApiAnnotation, toApiAnnotation } from '../server-annotations/annotation-records'
import type { PdfApiAnnotation } from '../server-annotations/pdf-annotations'
import type { LibraryMarkup } from './saved-markups'

const PAGE_FIELDS = [
  ...['page', 'hash', 'userId', 'zOrder', 'pageId', 'groupId', 'created', 'layerId', 'revision', 'annotationId'],
  ...['turns', 'isLocked', 'isHidden', 'author', 'scale'],
]

/** Without what ties a markup to its page. They lie over each other in the order of their list. */
export const withoutPage = (annotation: AnnotationRecord, zOrder: number): AnnotationRecord => {
  const fields = Object.entries(annotation).filter(([name]) => !PAGE_FIELDS.includes(name))
  return { ...(Object.fromEntries(fields) as unknown as AnnotationRecord), zOrder }
}

export interface ApiMarkup {
  readonly id: string
  readonly name: string
  readonly tags?: readonly string[]
  readonly eTag: string
  readonly revision: string
  readonly lastModified?: string
  readonly annotations: readonly PdfApiAnnotation[]
  readonly resources?: readonly { readonly id: string; readonly uri?: string }[]
  readonly [further: string]: unknown
}

export function markupToApi({
  lastModifiedAt,
  title: _title,
  projectId: _project,
  ...markup
}: LibraryMarkup): ApiMarkup {
  const annotations = markup.annotations.map((annotation) => toApiAnnotation(annotation))
  return { ...markup, annotations, lastModified: new Date(lastModifiedAt).toISOString() }
}

type Resources = Readonly<Record<string, { readonly uri?: string } | undefined>>

/** Whatever can't be read is left out; a markup of which nothing is left is none. */
function markupFromApi({ lastModified, ...markup }: ApiMarkup, resources: Resources): LibraryMarkup | undefined {
  const annotations = markup.annotations.flatMap((api, index) => {
    try {
      const placed = { ...api, annotationId: `${markup.id}-${index}` }
      return [withoutPage(fromApiAnnotation(placed, { userId: '', pageId: '', resources }), index)]
    } catch (failure) {
      console.warn('A part of a saved markup is unreadable', failure)
      return []
    }
  })
  if (annotations.length === 0) return undefined
  const lastModifiedAt = Date.parse(lastModified ?? '') || Date.now()
  return { ...markup, tags: markup.tags ?? [], annotations, lastModifiedAt }
}

export async function markupsFromApi(all: readonly ApiMarkup[], resources: Resources): Promise<LibraryMarkup[]> {
  const breathe = createBreather()
  const markups: LibraryMarkup[] = []
  for (const api of all) {
    const markup = markupFromApi(api, resources)
    if (markup) markups.push(markup)
    await breathe()
  }
  return markups
}
