import { useCallback, useMemo } from 'react'
import { useMarkupTarget } from '@/canvas/interaction/context-menu/markup-menu'
import type { MarkupTarget } from '@/canvas/interaction/context-menu/markup-target'
import { annotationsBoundingBox } from '@/canvas/renderers/annotation-bounds'
import type { PagePoint } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import type { PageKey } from '@/core/values/document-keys'
import { EMPTY_ARRAY } from '@/core/values/lists'
import type { SelectionData } from './selection-data'

/** The selection as the commands of menus take it. Where some of it isn't the user's, nothing of it is removed. */
export function useSelectionTarget(
  { annotations, canEditAll, canMarkup }: SelectionData,
  pageKey: PageKey,
): MarkupTarget {
  const pastePoint = useCallback((): PagePoint | undefined => {
    const box = annotationsBoundingBox(annotations)
    return box ? rectCenter(box) : undefined
  }, [annotations])
  const ids = useMemo(() => annotations.map(({ id }) => id), [annotations])
  return useMarkupTarget({ pageKey, ids, editableIds: canEditAll ? ids : EMPTY_ARRAY, canMarkup, pastePoint })
}
