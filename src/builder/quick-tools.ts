import { trackEvent } from '@/account/usage-events'
import { pushLocation } from '@/core/navigation/browser-history'
import { type RouteQuery, toolRoute } from '@/core/navigation/routes'
import { joinList } from '@/core/values/text'

export type QuickTool = 'merge' | 'split' | 'rotate' | 'delete' | 'extract'

/** What the tools that work on pages are called in addresses */
export const QUICK_TOOL_ROUTE_ALIASES: Readonly<Record<string, QuickTool>> = {
  merge: 'merge',
  'merge-pdfs': 'merge',
  split: 'split',
  'split-pdf': 'split',
  'split-pdfs': 'split',
  rotate: 'rotate',
  'rotate-pages': 'rotate',
  delete: 'delete',
  'delete-pages': 'delete',
  extract: 'extract',
  'extract-pdfs': 'extract',
}

type QuickToolStep = 'ToolLoaded' | 'ActionCompleted' | 'FollowupAction' | 'ContinueAction'

export function trackQuickTool(tool: string, step: QuickToolStep, extra: Readonly<Record<string, unknown>> = {}): void {
  trackEvent(`QuilloryPDF.QuickTool.${step}`, { tool, ...extra })
}

export const openQuickTool = (name: string, query: RouteQuery = {}): void => pushLocation(toolRoute({ name }, query))

/** "PDF, PNG, and JPG" */
export const formatFileTypes = (types: readonly string[]): string =>
  joinList([...new Set(types.map((type) => type.toUpperCase()))], 'PDF')
