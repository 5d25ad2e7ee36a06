import { useMemo } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { getLayersOfDocument } from '@/documents/store/layers'
import { areOwnMarkups, type LayerSection, layerChoices } from './layer-groups'

/** Where these markups can go, for a menu */
export function useLayerChoices(documentId: string, markups: readonly AnnotationRecord[]): readonly LayerSection[] {
  const layers = useStoreSelector(getLayersOfDocument(documentId))
  const userId = useStoreSelector(getCurrentUserId)
  const areOwn = areOwnMarkups(markups, userId)
  return useMemo(() => layerChoices(layers, areOwn), [layers, areOwn])
}
