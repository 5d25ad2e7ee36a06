import { useEffect } from 'react'
import { openNewDocumentDialog, openNotebook } from '@/builder/new-document/open-dialog'
import { openToolDialog } from '@/builder/open-tool-dialog'
import { openQuickTool, QUICK_TOOL_ROUTE_ALIASES } from '@/builder/quick-tools'
import { getHistory, replaceLocation } from '@/core/navigation/browser-history'
import { notFoundRoute, rootRoute } from '@/core/navigation/routes'
import type { ScreenProps } from './screen-table'
import { Splash } from './splash'

const VIEWS = ['blank', 'colorTemplates', 'gridTemplates', 'customTemplates'] as const

/** What a link can begin. The list of documents lies behind it. */
const STARTS: Readonly<Record<string, (view: string | null, withoutAutoUpload: boolean) => unknown>> = {
  'new-document': (wanted, withoutAutoUpload) => {
    const view = VIEWS.find((known) => known === wanted)
    openNewDocumentDialog({ ...(view && { view }), withoutAutoUpload })
  },
  'create-notebook-paper': (_view, withoutAutoUpload) => openNotebook({ withoutAutoUpload }),
  'open-quick-tool': (tool) => {
    if (tool && Object.hasOwn(QUICK_TOOL_ROUTE_ALIASES, tool)) openQuickTool(tool)
    else openToolDialog(tool ?? undefined)
  },
}

function useStart(action: string): void {
  useEffect(() => {
    const query = new URLSearchParams(getHistory().location.search)
    const start = Object.hasOwn(STARTS, action) ? STARTS[action] : undefined
    replaceLocation(start ? rootRoute() : notFoundRoute())
    start?.(query.get('view'), query.get('withoutAutoUpload') === 'true')
  }, [action])
}

/** "/documents/open?view=gridTemplates" */
export function NewDocumentLink() {
  useStart('new-document')
  return <Splash />
}

/** "/actions/open-quick-tool?view=compress-pdfs" */
export function ActionLink({ params: { action = '' } }: ScreenProps) {
  useStart(action)
  return <Splash />
}
