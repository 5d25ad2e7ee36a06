import { useMemo } from 'react'
import { sortAnnotations } from '@/annotations/drawing-order'
import type { PageDimensions } from '@/annotations/page-dimensions'
import type { AnnotationRecord } from '@/annotations/records'
import { memoizeLast } from '@/core/async/calls'
import { useMemoCompare, useSameObject } from '@/core/hooks/values'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { EMPTY_OBJECT, shallowEqualObjects } from '@/core/values/records'
import {
  type AnnotationMap,
  changesOnlyLook,
  EMPTY_CHANGESET,
  getChangeset,
  getPageAnnotationMap,
} from '@/documents/annotations/collection'
import {
  getPageSelection,
  getVisibilityOptions,
  isAnnotationHidden,
  isAnnotationSelectable,
} from '@/documents/annotations/selection'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { applyEdition } from '@/sync/annotation-edition'

type Annotations = readonly AnnotationRecord[]

interface MarkupRights {
  /** The document takes markups from this user. */
  readonly canMarkup: boolean
  /** Decides instead of the rights that the user has in each selected markup. */
  readonly overrideCanEdit?: boolean | undefined
}

/** The markups of a page, as far as somebody can work with them here. */
export interface PageMarkups {
  readonly userId: string
  readonly annotations: AnnotationMap
  /** Ids */
  readonly selection: readonly string[]
  readonly selectedAnnotations: Annotations
  /** With the edition in progress, unless it changes colours and lines alone: those are drawn, and nothing else asks */
  readonly changedSelectedAnnotations: Annotations
  /** Colours and lines of the selected markups are being edited. */
  readonly isRestyled: boolean
  /** All of them are locked. */
  readonly isLockedSelection: boolean
  /** The user may change all that is selected. */
  readonly canEdit: boolean
  readonly isEditable: (annotation: AnnotationRecord) => boolean
  /** The lowest first. Worked out when somebody asks, and the same list until something changes. */
  readonly selectableAnnotations: () => Annotations
  readonly visibleAnnotations: () => Annotations
}

export function usePageMarkups(
  pageKey: PageKey,
  dimensions: PageDimensions,
  { canMarkup, overrideCanEdit }: MarkupRights,
): PageMarkups {
  const annotations: AnnotationMap = useStoreSelector((state) => getPageAnnotationMap(state, pageKey)) ?? EMPTY_OBJECT
  const selection = useStoreSelector((state) => getPageSelection(state, pageKey)) ?? EMPTY_ARRAY
  const visibility = useStoreSelector((state) => getVisibilityOptions(state, pageKey), shallowEqualObjects)
  const isRestyled = useStoreSelector((state) => changesOnlyLook(getChangeset(state, pageKey)))
  const changeset = useStoreSelector((state) => (isRestyled ? EMPTY_CHANGESET : getChangeset(state, pageKey)))
  const userId = useStoreSelector(getCurrentUserId)
  const role = useStoreSelector(getDocumentRole(pageKey))

  const lists = useMemo(() => {
    const options = { ...visibility, bypassLocked: true }
    // What somebody else has locked is part of the page for everybody who may not unlock it.
    const isSelectable = (annotation: AnnotationRecord) =>
      isAnnotationSelectable(annotation, options) &&
      (!annotation.isLocked || canEditAnnotation(annotation, userId, role, canMarkup, true))
    const all = () => Object.values(annotations).filter(({ type }) => type)
    return {
      isSelectable,
      isEditable: (annotation: AnnotationRecord) => canEditAnnotation(annotation, userId, role, canMarkup),
      selectableAnnotations: memoizeLast(() => sortAnnotations(all().filter(isSelectable))),
      visibleAnnotations: memoizeLast(() => all().filter((annotation) => !isAnnotationHidden(annotation, visibility))),
    }
  }, [annotations, visibility, userId, role, canMarkup])

  const selected = useMemo(
    () => selection.flatMap((id) => annotations[id] ?? []).filter(lists.isSelectable),
    [selection, annotations, lists],
  )
  // Other markups of the page change, too, and mustn't disturb what is done to these.
  const selectedAnnotations = useMemoCompare(() => selected, selected)
  const changedSelectedAnnotations = useMemo(() => {
    if (changeset === EMPTY_CHANGESET) return selectedAnnotations
    return selectedAnnotations.map((annotation) =>
      lists.isEditable(annotation) ? applyEdition(annotation, changeset, dimensions) : annotation,
    )
  }, [selectedAnnotations, changeset, lists, dimensions])
  const rights = useMemo(
    () => ({
      isLockedSelection: selectedAnnotations.length > 0 && selectedAnnotations.every(({ isLocked }) => isLocked),
      canEdit: overrideCanEdit ?? selectedAnnotations.every(lists.isEditable),
    }),
    [selectedAnnotations, overrideCanEdit, lists],
  )
  const { isEditable, selectableAnnotations, visibleAnnotations } = lists
  return useSameObject({
    ...{ userId, annotations, selection, selectedAnnotations, changedSelectedAnnotations, isRestyled },
    ...{ isEditable, selectableAnnotations, visibleAnnotations },
    ...rights,
  })
}
