import { useMemo } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { memoizeLast } from '@/core/async/calls'
import { getState, useStoreSelector } from '@/core/store/access'
import { DAY } from '@/core/text/dates'
import { getCurrentUser } from '@/core/user/current-user'
import { uniqueValues } from '@/core/values/lists'
import { getDocumentUsers } from '@/documents/store/documents-slice'
import { getLayer, getLayersOfDocument, layerIdOf } from '@/documents/store/layers'
import { getFunctionMessage } from '@/ui/messages/lookup'
import { markupAuthor } from '../markup-list/markup-author'
import { useSelectionData } from './selection-data'

const oneOr = (values: readonly string[], several: 'authors' | 'dates' | 'layers'): string =>
  values.length <= 1 ? (values[0] ?? '') : getFunctionMessage(`selectionMenu.${several}`)({ count: values.length })

/** The bar and the panel show the same ones. */
const daysOf = memoizeLast((annotations: readonly AnnotationRecord[]): readonly string[] => {
  const times = annotations.map(({ created }) => Date.parse(created)).filter((time) => !Number.isNaN(time))
  const days = uniqueValues(times.map((time) => new Date(time).setHours(0, 0, 0, 0)))
  return days.map((day) => DAY.format(day))
})

/** Who made the selected markups, when, and on which layers they lie. Thousands of them aren't asked at every change. */
export function useSelectionFacts() {
  const { annotations, documentKey } = useSelectionData().data
  const { documentId } = documentKey
  const user = useStoreSelector(getCurrentUser)
  const users = useStoreSelector(getDocumentUsers(documentId))
  const authors = useMemo(
    () => uniqueValues(annotations.map((annotation) => markupAuthor(annotation, { user, users }))),
    [annotations, user, users],
  )
  const dates = daysOf(annotations)
  const all = useStoreSelector(getLayersOfDocument(documentId))
  const layers = useMemo(() => {
    const layerIds = uniqueValues(annotations.map((annotation) => layerIdOf(annotation, all)))
    const labels = layerIds.flatMap((id) => getLayer(documentId, id)(getState())?.label ?? [])
    return oneOr(labels, 'layers')
  }, [annotations, all, documentId])
  return { authors: oneOr(authors, 'authors'), dates: oneOr(dates, 'dates'), layers }
}
