import { useMemo } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { uniqueValues } from '@/core/values/lists'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getLayersOfDocument, isStaticLayerId, STATIC_LAYERS } from '@/documents/store/layers'
import { getFunctionMessage } from '@/ui/messages/lookup'
import { markupAuthor } from '../markup-list/markup-author'
import { useSelectionData } from './selection-data'

const SHORT_DATE = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric', year: 'numeric' })

const oneOr = (values: readonly string[], several: 'authors' | 'dates' | 'layers'): string =>
  values.length === 1 ? (values[0] ?? '') : getFunctionMessage(`selectionMenu.${several}`)({ count: values.length })

/** Who made the selected markups, when, and on which layers they lie */
export function useSelectionFacts() {
  const { annotations, documentKey, countByLayer } = useSelectionData().data
  const authors = useStoreSelector((state) => {
    const people = { user: getCurrentUser(state), users: getDocumentById(documentKey.documentId)(state)?.users }
    return oneOr(uniqueValues(annotations.map((annotation) => markupAuthor(annotation, people))), 'authors')
  })
  const dates = useMemo(() => {
    const times = annotations.map(({ created }) => Date.parse(created)).filter((time) => !Number.isNaN(time))
    return oneOr(uniqueValues(times.map((time) => SHORT_DATE.format(time))), 'dates')
  }, [annotations])
  const layers = useStoreSelector((state) => {
    const labels = Object.keys(countByLayer).flatMap((id) =>
      isStaticLayerId(id)
        ? STATIC_LAYERS[id].label
        : (getLayersOfDocument(documentKey.documentId)(state)?.[id]?.label ?? []),
    )
    return labels.length === 0 ? '' : oneOr(labels, 'layers')
  })
  return { authors, dates, layers }
}
