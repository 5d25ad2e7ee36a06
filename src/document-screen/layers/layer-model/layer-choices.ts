import { useMemo } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { getLayersOfDocument } from '@/documents/store/layers'
import { type LayerSection, layerChoices } from './layer-groups'

/** Where these markups can go, for a menu */
export function useLayerChoices(
  documentId: string,
  markups: readonly Pick<AnnotationRecord, 'userId'>[],
): readonly LayerSection[] {
  const layers = useStoreSelector(getLayersOfDocument(documentId))
  const userId = useStoreSelector(getCurrentUserId)
  const areOwn = markups.every((markup) => markup.userId === userId)
  return useMemo(() => layerChoices(layers, areOwn), [layers, areOwn])
}
