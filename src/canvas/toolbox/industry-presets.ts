import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { loadPart } from '@/core/async/load-part'
import { reportError } from '@/core/diagnostics/crash-reporting'
import type { ToolbarIconId } from './toolbar-icons'

const INDUSTRY_TOOLBARS = [
  { id: 'architecture', name: 'Architecture', icon: 'architecture' },
  { id: 'construction', name: 'Construction', icon: 'construction' },
  { id: 'engineering', name: 'Engineering', icon: 'engineering' },
  { id: 'finance', name: 'Finance', icon: 'finance' },
  { id: 'it', name: 'IT', icon: 'it' },
  { id: 'legal', name: 'Legal', icon: 'legal' },
  { id: 'other', name: 'Other', icon: 'other' },
  { id: 'realEstate', name: 'Real Estate', icon: 'realEstate' },
  { id: 'student', name: 'Student', icon: 'student' },
  { id: 'utilities', name: 'Utilities', icon: 'utilities' },
] as const satisfies readonly { id: string; name: string; icon: ToolbarIconId }[]

type Industry = (typeof INDUSTRY_TOOLBARS)[number]
export type IndustryId = Industry['id']

export const getIndustries = (): readonly Industry[] => INDUSTRY_TOOLBARS

/** Null when its tools can't be fetched. */
export async function loadIndustryToolbar(
  id: IndustryId,
): Promise<(Industry & { readonly tools: readonly ToolDefinition[] }) | null> {
  const industry = INDUSTRY_TOOLBARS.find((known) => known.id === id)
  if (!industry) return null
  try {
    const { PRESET_TOOLBARS } = await loadPart(() => import('./preset-toolbars'))
    return { ...industry, tools: PRESET_TOOLBARS[id] }
  } catch (failure) {
    reportError(failure)
    return null
  }
}
