import { createContext, type ReactNode, use, useCallback, useEffect, useMemo, useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { CommandItems } from '@/ui/commands/command-menu'
import { DropdownMenu } from '@/ui/kit/menu'
import type { ContextMenuRequest } from '../gestures/context-menu'
import { PASTE_IN_PLACE } from './markup-commands'
import { MarkupMenuItems, PrimaryActions, useMarkupTarget } from './markup-menu'
import type { MarkupTarget } from './markup-target'
import { PAGE_MARKUP_COMMANDS, PAGE_SCALE, type PageTarget, pageGroups, SAVE_AS_TEMPLATE } from './page-menu-commands'
import { PointMenu } from './point-menu'
import { SELECT_ALL_TEXT, selectWordAt, TEXT_MARKUPS } from './text-menu-commands'

interface ContentProps {
  readonly request: ContextMenuRequest
  readonly markups: MarkupTarget
  readonly page: PageTarget
}

function PageMenu({ request: { pdfDocument }, markups, page }: ContentProps) {
  const { pageKey } = page
  const pageCount = useStoreSelector((state) => getDocumentPageIds(pageKey)(state).length)
  return (
    <>
      <PrimaryActions target={markups} />
      <DropdownMenu.Separator />
      <CommandItems groups={[[PASTE_IN_PLACE]]} context={markups} />
      {pdfDocument && (
        <>
          <DropdownMenu.Separator />
          <CommandItems groups={pageGroups(pageKey, pageCount)} context={{ ...page, pdfDocument }} />
          <DropdownMenu.Separator />
          <CommandItems groups={[[PAGE_SCALE]]} context={page} />
        </>
      )}
      <DropdownMenu.Separator />
      <CommandItems groups={[Object.values(PAGE_MARKUP_COMMANDS)]} context={page} />
      {pdfDocument && <CommandItems groups={[[SELECT_ALL_TEXT]]} context={{ ...page, pdfDocument }} />}
    </>
  )
}

/** Beside the pages themselves, such as in a list of them */
function ThumbnailMenu({ request: { pdfDocument }, page }: ContentProps) {
  const { pageKey } = page
  const pageCount = useStoreSelector((state) => getDocumentPageIds(pageKey)(state).length)
  return (
    pdfDocument && (
      <CommandItems
        groups={[[SAVE_AS_TEMPLATE], ...pageGroups(pageKey, pageCount)]}
        context={{ ...page, pdfDocument }}
      />
    )
  )
}

function TextMenu({ request: { pageKey, pagePoint }, markups }: ContentProps) {
  useEffect(() => selectWordAt(pageKey, pagePoint), [pageKey, pagePoint])
  return (
    <>
      <PrimaryActions target={markups} />
      <DropdownMenu.Separator />
      <CommandItems groups={[TEXT_MARKUPS]} context={{ pageKey, pagePoint, canMarkup: markups.canMarkup }} />
    </>
  )
}

const KINDS = {
  page: { label: 'Page context menu', Content: PageMenu },
  thumbnail: { label: 'Page context menu', Content: ThumbnailMenu },
  text: { label: 'Text context menu', Content: TextMenu },
  annotations: {
    label: 'Annotations context menu',
    Content: ({ markups }: ContentProps) => <MarkupMenuItems target={markups} />,
  },
}

function MenuContent({ request }: Pick<ContentProps, 'request'>) {
  const { kind, pageKey, pagePoint, cannotWrite, annotationIds } = request
  const annotations = useStoreSelector((state) => getPageAnnotationMap(state, pageKey))
  const userId = useStoreSelector(getCurrentUserId)
  const role = useStoreSelector(getDocumentRole(pageKey))
  const ids = annotationIds ?? EMPTY_ARRAY
  const editableIds = useMemo(
    () => ids.filter((id) => canEditAnnotation(annotations?.[id], userId, role, !cannotWrite)),
    [ids, annotations, userId, role, cannotWrite],
  )
  const pastePoint = useCallback(() => pagePoint, [pagePoint])
  const markups = useMarkupTarget({ pageKey, ids, editableIds, canMarkup: !cannotWrite, pastePoint })
  const { Content } = KINDS[kind]
  return <Content request={request} markups={markups} page={{ pageKey, canEdit: !cannotWrite }} />
}

interface CanvasContextMenu {
  readonly open: (request: ContextMenuRequest) => void
  readonly close: () => void
}

const CanvasContextMenuContext = createContext<CanvasContextMenu | null>(null)

export const useCanvasContextMenu = (): CanvasContextMenu | null => use(CanvasContextMenuContext)

/** Shows the menus of the pages inside. */
export function CanvasContextMenuRoot({ children }: { readonly children: ReactNode }) {
  const [request, setRequest] = useState<ContextMenuRequest | null>(null)
  const menu = useMemo(() => ({ open: setRequest, close: () => setRequest(null) }), [])
  return (
    <CanvasContextMenuContext value={menu}>
      {children}
      {request && (
        <PointMenu at={request} label={KINDS[request.kind].label} onClose={menu.close}>
          <MenuContent request={request} />
        </PointMenu>
      )}
    </CanvasContextMenuContext>
  )
}
