import { ANALYTICS_TAXONOMY, type EventCounter, type EventTree } from '@/core/diagnostics/analytics-taxonomy'
import { addBreadcrumb } from '@/core/diagnostics/crash-reporting'
import { getState } from '@/core/store/access'
import { getAtPath } from '@/core/store/state-paths'
import { getUserSetting } from './settings'

const findCounter = (name: string): EventCounter | EventTree | undefined =>
  getAtPath(getUserSetting('analyticsEvents')(getState()), name) ?? getAtPath(ANALYTICS_TAXONOMY.QuilloryPDF, name)

/** Notes that the user did something; tells whether the event is known. */
export function trackEvent(name: string, data: Record<string, unknown> = {}): boolean {
  if (!findCounter(name)) return false
  addBreadcrumb({ category: 'track', message: name, data })
  return true
}
