import { useMemo } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { getLayersOfDocument } from '@/documents/store/layers'
import { groupLayers, type LayerSection, layerGroupSections } from './layer-groups'

/** The layers that markups can go to: a private one takes only those of its owner. */
export function useLayerChoices(
  documentId: string,
  markups: readonly Pick<AnnotationRecord, 'userId'>[],
): readonly LayerSection[] {
  const layers = useStoreSelector(getLayersOfDocument(documentId))
  const userId = useStoreSelector(getCurrentUserId)
  const areOwn = markups.every((markup) => markup.userId === userId)
  return useMemo(() => {
    const open = Object.entries(layers ?? {}).filter(([, { isPrivate }]) => areOwn || !isPrivate)
    return layerGroupSections(groupLayers(Object.fromEntries(open)))
  }, [layers, areOwn])
}
