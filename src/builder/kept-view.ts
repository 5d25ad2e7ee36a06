import { getState } from '@/core/store/access'
import { registerUiValue, selectUiValue, uiSet } from '@/core/store/ui-state'
import type { QuickTool } from './quick-tools'

/** What the user was about to do in the document builder. It stays so in this window, as its pages do. */
interface BuilderView {
  readonly mode: QuickTool
  /** The pages behind which the document is cut */
  readonly splits: readonly string[]
  /** So many pages has each part that was cut by one length; 0 if none was. */
  readonly splitEvery: number
}

declare module '@/core/store/ui-state' {
  interface UiState {
    builderView: BuilderView
  }
}

registerUiValue('builderView', { mode: 'merge', splits: [], splitEvery: 0 }, { persist: true, reach: 'window' })

export const selectBuilderView = selectUiValue('builderView')
export const changeBuilderView = (changes: Partial<BuilderView>): void =>
  uiSet('builderView', { ...selectBuilderView(getState()), ...changes })
