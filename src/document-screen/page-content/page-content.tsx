import { useContext, useMemo } from 'react'
import { useCanvasContextMenu } from '@/canvas/interaction/context-menu/canvas-context-menu'
import { useUserColors } from '@/canvas/live/user-colors'
import { ListBase } from '@/canvas/renderers/annotation'
import { selectCurrentToolRecord, selectToolRecord } from '@/canvas/toolbox/current-tool'
import { PAGE_TOOL_COMPONENTS } from '@/canvas/tools/page-tools'
import { selectInterruptedTool } from '@/canvas/tools/unfinished-shape'
import type { PageContentProps } from '@/canvas/viewer/page-content'
import { useIsLater } from '@/core/hooks/timers'
import { useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { shallowEqualObjects } from '@/core/values/records'
import { getVisibilityOptions } from '@/documents/annotations/selection'
import { DocumentHandleContext } from '@/documents/opening/document-handle'

import { can } from '@/documents/store/role-permissions'
import { getUsersColor } from '@/documents/store/viewer-state'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { isToolRefused } from '../document-canvas/tool-rights'
import { usePageDrawings } from './page-drawings'
import { usePageSync } from './page-sync'
import { TextHighlights } from './text-highlights'

/** Milliseconds; pages that rush by don't draw their markups. */
const ANNOTATIONS_LIST_DELAY_MS = 100

/** While the user wants to see who drew what, everybody's markups have a colour of their own. */
function useMarkupColors({ documentId }: PageKey) {
  const uniqueColorsOn = useStoreSelector(getUsersColor)
  const colors = useUserColors(documentId)
  const userColorMap = useMemo(() => Object.fromEntries(colors), [colors])
  return { uniqueColorsOn, userColorMap }
}

function Annotations({ pageKey, dimensions, cannotFetch }: PageContentProps) {
  const visibility = useStoreSelector((state) => getVisibilityOptions(state, pageKey), shallowEqualObjects)
  usePageSync(pageKey, cannotFetch)
  const colors = useMarkupColors(pageKey)
  return <ListBase {...visibility} {...colors} pageKey={pageKey} dimensions={dimensions} />
}

function PageAnnotations(props: PageContentProps) {
  const isWanted = useIsLater(ANNOTATIONS_LIST_DELAY_MS)
  return isWanted && <Annotations {...props} />
}

/** The tool in the user's hand, on this page */
function PageTool({ pageKey, pageIndex, viewportIndex, dimensions }: PageContentProps) {
  const interrupted = useStoreSelector((state) => selectToolRecord(state, selectInterruptedTool(state)))
  const toolName = useStoreSelector((state) =>
    isToolRefused(pageKey)(state) ? undefined : (interrupted ?? selectCurrentToolRecord(state))?.name,
  )
  const role = useStoreSelector(getDocumentRole(pageKey))
  const document = useContext(DocumentHandleContext)
  const menu = useCanvasContextMenu()
  usePageDrawings(pageKey, pageIndex)
  const Tool = toolName && PAGE_TOOL_COMPONENTS[toolName]
  if (!Tool) return null
  const page = { pageId: pageKey, pageIndex, viewportIndex, dimensions, document }
  return (
    <Tool
      {...page}
      {...(interrupted && { actualTool: interrupted })}
      canMarkup={can('document/markup', role)}
      openContextMenu={menu?.open}
      closeContextMenu={menu?.close}
    />
  )
}

/** What lies on a page: its markups, and over them the tool that works on them */
export function PageContent(props: PageContentProps) {
  return (
    <>
      {props.hasFont && <PageAnnotations {...props} />}
      <TextHighlights {...props} />
      {props.isVisible && <PageTool {...props} />}
    </>
  )
}
