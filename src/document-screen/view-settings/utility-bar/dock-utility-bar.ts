import { setUserSettingAction } from '@/account/settings-changes'
import { dispatch } from '@/core/store/access'

/** What floats in place of the bar: else nobody could bring it back. */
const FLOATING_CONTROLS = ['showUndoRedo', 'showPageIndicator', 'showZoomControls'] as const

export function dockUtilityBar(isDocked: boolean): void {
  if (!isDocked) for (const key of FLOATING_CONTROLS) dispatch(setUserSettingAction(key, true))
  dispatch(setUserSettingAction('showUtilityBar', isDocked))
}
