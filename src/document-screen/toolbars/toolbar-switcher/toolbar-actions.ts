import { favoriteToolbarsStore, toolsOf } from '@/canvas/toolbox/favorite-toolbars'
import { type IndustryId, loadIndustryToolbar } from '@/canvas/toolbox/industry-presets'
import {
  buildFavoriteToolbar,
  createFavoriteToolbar,
  deleteFavoriteToolbar,
  updateFavoriteToolbar,
} from '@/canvas/toolbox/toolbar-changes'
import type { FavoriteToolbarRecord } from '@/canvas/toolbox/toolbar-records'
import { messageCritical } from '@/ui/toasts/toasts-slice'

/** What fails has been taken back; the user hears of it. */
const telling = (during: string, change: Promise<void>) =>
  change.catch((failure) => void messageCritical(during, failure))

export const addBlankToolbar = () =>
  telling('adding new blank toolbar', createFavoriteToolbar(buildFavoriteToolbar({ name: 'New blank toolbar' })))

/** False when the preset can't be fetched */
export async function addPresetToolbar(id: IndustryId): Promise<boolean> {
  const preset = await loadIndustryToolbar(id)
  if (preset) void telling('adding toolbar', createFavoriteToolbar(buildFavoriteToolbar(preset)))
  return preset !== null
}

export function duplicateToolbar(toolbar: FavoriteToolbarRecord) {
  const tools = toolsOf(favoriteToolbarsStore.getState(), toolbar)
  const copy = buildFavoriteToolbar({ name: `${toolbar.name} (Copy)`, icon: toolbar.icon, tools })
  return telling('duplicating toolbar', createFavoriteToolbar(copy))
}

export const deleteToolbar = ({ id }: FavoriteToolbarRecord) => telling('deleting toolbar', deleteFavoriteToolbar(id))

export const renameToolbar = ({ id, name, icon }: FavoriteToolbarRecord) =>
  telling(`updating toolbar: ${name}`, updateFavoriteToolbar({ toolbarId: id, updates: { name, icon } }))
