import { useContext, useEffect, useMemo, useState } from 'react'
import { getMeasurementUnit } from '@/account/settings'
import { type AnnotationRecord, unwrapReference } from '@/annotations/records'
import { throttle } from '@/core/async/calls'
import { getState, storeAccessor } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import { getCurrentUser } from '@/core/user/current-user'
import type { DocumentKey } from '@/core/values/document-keys'
import { EMPTY_ARRAY, shallowEqualArrays } from '@/core/values/lists'
import { type AnnotationMap, getDocumentAnnotations } from '@/documents/annotations/collection'
import { withoutKnown } from '@/documents/files/file-markups'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { getDocumentById, getDocumentUsers } from '@/documents/store/documents-slice'
import { getLayer, getLayersOfDocument, layerIdOf } from '@/documents/store/layers'
import type { PageRecord } from '@/documents/store/page-records'
import { getPageScale, getPageScales, type PageScale } from '@/documents/store/page-scales'
import { getAllPages, getDocumentPageIds } from '@/documents/store/pages-slice'
import { markupAuthor } from './markup-author'
import { isListedAnnotation, type MarkupRow, toMarkupRow } from './markup-rows'
import { markupReaderOf } from './unopened-pages'

const REBUILD_MS = 100

interface ListedMarkups {
  /** In the order of the pages, the oldest first */
  readonly rows: readonly MarkupRow[]
  readonly isLoading: boolean
  /** Pages whose markups can't be read from the file */
  readonly unreadable: readonly number[]
}

const NOTHING: ListedMarkups = { rows: EMPTY_ARRAY, isLoading: true, unreadable: EMPTY_ARRAY }

/** What the rows of a page are made of. While it is the same, so are they. */
interface PageSource {
  readonly page: PageRecord
  readonly scale: PageScale | undefined
  readonly stored: AnnotationMap | undefined
  readonly inFile: readonly AnnotationRecord[] | null | undefined
}

interface BuiltPage extends PageSource {
  readonly rows: readonly MarkupRow[]
}

/** Builds only what has changed: in a document with 50,000 markups, each new stroke is one row. */
function createRowBuilder(documentKey: DocumentKey) {
  let pages = new Map<string, BuiltPage>()
  let rowsByRecord = new WeakMap<AnnotationRecord, MarkupRow>()
  let common: readonly unknown[] = []

  return (state: RootState, inFile: (page: PageRecord) => PageSource['inFile']): Omit<ListedMarkups, 'isLoading'> => {
    const { documentId } = documentKey
    const layers = getLayersOfDocument(documentId)(state)
    const user = getCurrentUser(state)
    const users = getDocumentUsers(documentId)(state)
    const next = [layers, user, users, getMeasurementUnit(state)]
    if (next.some((value, index) => value !== common[index])) {
      // Names have changed, or the user's unit, which every row may show.
      common = next
      pages = new Map()
      rowsByRecord = new WeakMap()
    }
    const annotations = getDocumentAnnotations(state, documentKey)
    const records = getAllPages(state)

    /** Until its page is looked at, what a file has on a layer is as it was when it was read. */
    const wentWithLayer = (annotation: AnnotationRecord) => layers?.[annotation.layerId ?? '']?.isAnnotationsDeleted

    function build(source: PageSource, isInPlace: boolean): BuiltPage {
      const { page, stored, inFile: found } = source
      const place = {
        pageId: page.id,
        pageIndex: page.index,
        pageLabel: page.label,
        authorOf: (annotation: AnnotationRecord) => markupAuthor(annotation, { user, users }),
        layerOf: (annotation: AnnotationRecord) =>
          getLayer(documentId, layerIdOf(annotation, layers))(state)?.label ?? '',
      }
      const own = Object.values(stored ?? {})
      const others = found
        ? withoutKnown(Object.fromEntries(found.map((each) => [each.id, each])), stored, page.id).filter(
            (annotation) => !wentWithLayer(annotation),
          )
        : []
      const rows = [...own, ...others].flatMap((annotation) => {
        if (!unwrapReference(annotation) || !isListedAnnotation(annotation)) return []
        const known = isInPlace ? rowsByRecord.get(annotation) : undefined
        if (known) return [known]
        const row = toMarkupRow(annotation, place)
        rowsByRecord.set(annotation, row)
        return [row]
      })
      // In the store, everybody has them in an order of their own.
      return { ...source, rows: rows.toSorted((a, b) => a.created - b.created) }
    }

    const built = new Map<string, BuiltPage>()
    const rows: MarkupRow[] = []
    const unreadable: number[] = []
    for (const pageId of getDocumentPageIds(documentId)(state)) {
      const page = records[pageId]
      if (!page) continue
      const scale = getPageScale(state, pageId)
      const source: PageSource = { page, scale, stored: annotations?.[pageId], inFile: inFile(page) }
      const before = pages.get(pageId)
      const isInPlace = before?.scale === scale && before?.page.index === page.index && before.page.label === page.label
      const isSame = isInPlace && before.stored === source.stored && before.inFile === source.inFile
      const result = isSame ? before : build(source, isInPlace)
      built.set(pageId, result)
      for (const row of result.rows) rows.push(row)
      if (source.inFile === null) unreadable.push(page.index + 1)
    }
    pages = built
    return { rows, unreadable }
  }
}

/** The markups of a document, also on pages that were never opened. What changes shows within a tenth of a second. */
export function useMarkupRows(documentKey: DocumentKey): ListedMarkups {
  const document = useContext(DocumentHandleContext)
  const [listed, setListed] = useState(NOTHING)
  const build = useMemo(() => createRowBuilder(documentKey), [documentKey])
  useEffect(() => {
    if (!document) return
    const reader = markupReaderOf(document)
    function update() {
      const state = getState()
      const hasFile = getDocumentById(documentKey.documentId)(state)?.hasRetrievedDataFromDocument
      const records = getAllPages(state)
      const unopened = getDocumentPageIds(documentKey.documentId)(state).flatMap((pageId) => {
        const page = records[pageId]
        return page && page.documentAnnotationsStatus !== 'done' ? [page] : []
      })
      if (hasFile) reader.want(unopened)
      const next = build(state, (page) => (page.documentAnnotationsStatus === 'done' ? undefined : reader.get(page.id)))
      const isLoading = !hasFile || unopened.some(({ id }) => reader.get(id) === undefined)
      setListed((before) => {
        const rows = shallowEqualArrays(before.rows, next.rows) ? before.rows : next.rows
        const isSame =
          rows === before.rows &&
          before.isLoading === isLoading &&
          shallowEqualArrays(before.unreadable, next.unreadable)
        return isSame ? before : { ...next, rows, isLoading }
      })
    }
    const updateSoon = throttle(update, REBUILD_MS, { eager: true })
    let before: readonly unknown[] = []
    // The store speaks for every change, most of which are none here.
    function onStoreChange() {
      const state = getState()
      const inputs = [
        getDocumentAnnotations(state, documentKey),
        getDocumentPageIds(documentKey.documentId)(state),
        getAllPages(state),
        getLayersOfDocument(documentKey.documentId)(state),
        getDocumentById(documentKey.documentId)(state),
        getDocumentUsers(documentKey.documentId)(state),
        getCurrentUser(state),
        getPageScales(state),
        getMeasurementUnit(state),
      ]
      if (inputs.every((input, index) => input === before[index])) return
      before = inputs
      updateSoon().catch(() => undefined)
    }
    const stops = [
      storeAccessor.subscribe(onStoreChange),
      reader.onChange(() => void updateSoon().catch(() => undefined)),
    ]
    onStoreChange()
    return () => {
      for (const stop of stops) stop()
      updateSoon.cancel()
      reader.want(EMPTY_ARRAY)
    }
  }, [document, documentKey, build])
  return listed
}
