import { registerUiValue, uiSet } from '@/core/store/ui-state'

/** "menu" lists the others, for where there is no room for a menu. */
export type HelpDialog = 'menu' | 'shortcuts' | 'news' | 'suggestion' | 'issue' | 'phoneFeedback' | 'developer'

declare module '@/core/store/ui-state' {
  interface UiState {
    helpDialog: HelpDialog | null
  }
}

registerUiValue('helpDialog', null, { persist: false, reach: 'window' })

export const openHelp = (dialog: HelpDialog): void => uiSet('helpDialog', dialog)
export const closeHelp = (): void => uiSet('helpDialog', null)
