export type ShowAllMode = 'showAll' | 'hideAll' | 'hideOthers'

/** What a click on the box for all layers does next */
export function showAllMode(layers: number, hidden: number, isActiveHidden: boolean): ShowAllMode {
  if (hidden === layers) return 'showAll'
  return hidden === layers - 1 || isActiveHidden ? 'hideAll' : 'hideOthers'
}
