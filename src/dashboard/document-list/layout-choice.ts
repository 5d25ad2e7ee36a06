import { getLayout } from '@/account/settings'
import type { RootState } from '@/core/store/root-state'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import type { RowSize } from './row-columns'

export const LAYOUTS = [
  { value: 'list_lg', label: 'Large list', icon: ICON_DEFINITIONS.list },
  { value: 'list_md', label: 'Medium list', icon: ICON_DEFINITIONS.listDefault },
  { value: 'list_sm', label: 'Compact list', icon: ICON_DEFINITIONS.listCompact },
  { value: 'grid_sm', label: 'Tiles', icon: ICON_DEFINITIONS.grid },
] as const

export type LayoutValue = (typeof LAYOUTS)[number]['value']

const isRowSize = (size: string): size is RowSize => size === 'lg' || size === 'md' || size === 'sm'

/** Settings come from elsewhere, too: an unknown one shows the large list. */
export function selectLayoutValue(state: RootState): LayoutValue {
  const { value } = getLayout(state)
  return LAYOUTS.find((layout) => layout.value === value)?.value ?? 'list_lg'
}

export function parseLayout(value: LayoutValue): { readonly isList: boolean; readonly size: RowSize } {
  const [type, size = ''] = value.split('_')
  return { isList: type === 'list', size: isRowSize(size) ? size : 'lg' }
}

/** Pixels; a finger needs more. */
export const ROW_HEIGHTS: Readonly<Record<RowSize, { readonly wide: number; readonly mobile: number }>> = {
  lg: { wide: 40, mobile: 48 },
  md: { wide: 30, mobile: 44 },
  sm: { wide: 24, mobile: 38 },
}
