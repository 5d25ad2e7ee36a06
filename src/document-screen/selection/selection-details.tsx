import { useMemo } from 'react'
import type { AnnotationRecord } from '@/annotations/records'
import { getTool } from '@/annotations/tool-catalogue'
import { getAnnotationToolId } from '@/annotations/tool-styles'
import { setAnnotationsFlag } from '@/canvas/interaction/annotation-flags'
import { withGroupMembers } from '@/canvas/interaction/group-rules'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { DAY } from '@/core/text/dates'
import { getCurrentUser, getCurrentUserId } from '@/core/user/current-user'
import { type PageKey, pageKeyOf } from '@/core/values/document-keys'
import { groupedBy } from '@/core/values/lists'
import { moveAnnotationsToLayerAction } from '@/documents/operations/layer-operations'
import { getDocumentUsers } from '@/documents/store/documents-slice'
import { getLayer, getLayersOfDocument, layerIdOf } from '@/documents/store/layers'
import { getPageById } from '@/documents/store/pages-slice'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { takeFocusForKeys } from '@/ui/kit/key-focus'
import { VirtualizedList } from '@/ui/kit/list/virtualized-list'
import { Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { LayerMenu } from '../markup-list/layer-menu'
import { markupAuthor } from '../markup-list/markup-author'
import { MarkupIcon } from '../markup-list/markup-icon'
import { BAR_WINDOW } from './bar-item'
import { useSelectionMenu } from './menu/menu-context'
import { useSelectionData } from './selection-data'
import { useSelectionFacts } from './selection-facts'

interface Markup {
  readonly annotation: AnnotationRecord
  readonly pageKey: PageKey
}
type Line = { readonly author: string; readonly markups: readonly Markup[] } | Markup

const ROW = 30
const MOST_HEIGHT = 300

/** Locks or hides all; where each of them is, it frees or shows all. */
function toggle(markups: readonly Markup[], flag: 'isLocked' | 'isHidden'): void {
  const isSet = !markups.every(({ annotation }) => annotation[flag])
  for (const onPage of groupedBy(markups, ({ pageKey }) => pageKey.pageId).values()) {
    const [first] = onPage
    const ids = onPage.map(({ annotation }) => annotation.id)
    if (first) void dispatch(setAnnotationsFlag(first.pageKey, ids, flag, isSet))
  }
}

/** Whether the user may change a markup of the selection. Locks don't keep from being opened. */
function useEditRight() {
  const { documentKey, canMarkup } = useSelectionData().data
  const userId = useStoreSelector(getCurrentUserId)
  const role = useStoreSelector(getDocumentRole(documentKey))
  return ({ annotation }: Pick<Markup, 'annotation'>, ignoresLock = false) =>
    canEditAnnotation(annotation, userId, role, canMarkup, ignoresLock)
}

/** Of those that the user may change; without any, there is nothing to press. */
function Flags({ markups: all }: { readonly markups: readonly Markup[] }) {
  const canEdit = useEditRight()
  const markups = all.filter((markup) => canEdit(markup, true))
  if (markups.length === 0) return null
  const isLocked = markups.every(({ annotation }) => annotation.isLocked)
  const isHidden = markups.every(({ annotation }) => annotation.isHidden)
  return (
    <>
      <IconButton
        label={isLocked ? 'Unlock' : 'Lock'}
        icon={isLocked ? ICON_DEFINITIONS.lock : ICON_DEFINITIONS.unlock}
        className="size-6"
        onClick={() => toggle(markups, 'isLocked')}
      />
      <IconButton
        label={isHidden ? 'Show' : 'Hide'}
        icon={isHidden ? ICON_DEFINITIONS.invisible : ICON_DEFINITIONS.visible}
        className="size-6"
        onClick={() => toggle(markups, 'isHidden')}
      />
    </>
  )
}

function MarkupLine({ markup }: { readonly markup: Markup }) {
  const { annotation, pageKey } = markup
  const { documentKey, annotations } = useSelectionData().data
  const canEdit = useEditRight()
  const { documentId } = documentKey
  const layer = useStoreSelector((state) =>
    getLayer(documentId, layerIdOf(annotation, getLayersOfDocument(documentId)(state)))(state),
  )
  const created = Date.parse(annotation.created)
  const move = (layerId: string) =>
    void dispatch(moveAnnotationsToLayerAction(pageKey, withGroupMembers([annotation], annotations), layerId))
  return (
    <>
      <MarkupIcon annotation={annotation} size={16} />
      <span className="min-w-0 flex-1 truncate">
        {annotation.subject || getTool(getAnnotationToolId(annotation))?.visibleName}
      </span>
      <span className="shrink-0 text-fore-200 tabular-nums">{Number.isNaN(created) ? '' : DAY.format(created)}</span>
      <span className="relative flex h-full max-w-24 min-w-14 items-center bg-inherit text-fore-200">
        <span className="truncate">{layer?.label}</span>
        {canEdit(markup) && <LayerMenu row={{ annotation }} documentKey={documentKey} onSelect={move} />}
      </span>
      <Flags markups={[markup]} />
    </>
  )
}

/** The selected markups one by one, by whom they are */
function SelectionHistory() {
  const { selectedByPage, documentKey } = useSelectionData().data
  const user = useStoreSelector(getCurrentUser)
  const users = useStoreSelector(getDocumentUsers(documentKey.documentId))
  const lines = useMemo(() => {
    const markups = Object.entries(selectedByPage).flatMap(([pageId, annotations]) => {
      const page = getPageById(pageId)(getState())
      return page ? annotations.map((annotation) => ({ annotation, pageKey: pageKeyOf(documentKey, page) })) : []
    })
    const byAuthor = [...groupedBy(markups, ({ annotation }) => markupAuthor(annotation, { user, users }))]
    return byAuthor
      .toSorted(([a], [b]) => a.localeCompare(b))
      .flatMap(([author, own]): Line[] => [{ author, markups: own }, ...own])
  }, [selectedByPage, documentKey, user, users])
  return (
    <div style={{ height: Math.min(MOST_HEIGHT, lines.length * ROW) }}>
      <VirtualizedList
        items={lines}
        estimateSize={() => ROW}
        scrollerProps={{ 'aria-label': translate('selectionMenu.details') }}
      >
        {({ item }) =>
          'author' in item ? (
            <div className="flex h-7.5 items-center gap-2 bg-back-200 px-2 text-xs font-semibold">
              <span className="min-w-0 flex-1 truncate">{item.author}</span>
              <Flags markups={item.markups} />
            </div>
          ) : (
            <div className="group/row flex h-7.5 items-center gap-2 border-b border-fore-500/50 bg-back-100 px-2 text-xs">
              <MarkupLine markup={item} />
            </div>
          )
        }
      </VirtualizedList>
    </div>
  )
}

/** Who made the selected markups, and when; a press lists them. */
export function SelectionDetails() {
  const { single, count } = useSelectionData().data
  const { authors, dates } = useSelectionFacts()
  const { side } = useSelectionMenu()
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <Button
          size={null}
          aria-label={translate('selectionMenu.details')}
          title={translate('selectionMenu.details.tooltip')}
          className="h-control gap-2 rounded-md px-2 text-left hover:bg-back-200 max-sm:hidden"
        >
          {single ? (
            <MarkupIcon annotation={single} size={18} />
          ) : (
            <span className="flex size-6 items-center justify-center rounded-full bg-back-300 text-xs font-semibold">
              {count}
            </span>
          )}
          <span className="max-w-24 text-2xs leading-tight">
            <span className="block truncate font-medium">{authors}</span>
            <span className="block truncate text-fore-200">{dates}</span>
          </span>
        </Button>
      </Popover.Trigger>
      <Popover.Content
        {...BAR_WINDOW}
        side={side}
        align="start"
        className="w-104 overflow-hidden p-0"
        aria-label={translate('selectionMenu.details')}
        onOpenAutoFocus={takeFocusForKeys}
      >
        <SelectionHistory />
      </Popover.Content>
    </Popover.Root>
  )
}
