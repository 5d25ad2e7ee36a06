import { getFavoriteToolbar } from '@/canvas/toolbox/favorite-toolbars'
import { removeFavoriteToolbarTool, reorderFavoriteToolbarTool } from '@/canvas/toolbox/tool-changes'
import { defineShortcut } from '@/core/keyboard/keys'
import { getState } from '@/core/store/access'
import { isNonEmpty } from '@/core/values/lists'
import type { KeyCommand } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import type { MenuSide } from './tool-menu'

/** A tool on a toolbar of the user's own */
export interface FavoritePlace {
  readonly toolbarId: string
  readonly toolId: string
  /** Of the tools that are shown */
  readonly order: readonly string[]
  readonly side: MenuSide
  /** Opens the picker for another tool in its place. */
  readonly onReplace: () => void
}

/** The user has been told of a failure, and all is as it was. */
const toldAlready = (change: Promise<unknown>) => void change.catch(() => undefined)

/** At the end, without a tool that it is to stand before */
export function putFavoriteBefore(toolbarId: string, toolId: string, nextId: string | undefined): void {
  const { toolIds = [] } = getFavoriteToolbar(getState(), toolbarId) ?? {}
  const toIndex = nextId === undefined ? toolIds.length : toolIds.indexOf(nextId)
  toldAlready(reorderFavoriteToolbarTool({ toolbarId, toolId, toIndex }))
}

const isFirst = ({ toolId, order }: FavoritePlace) => order[0] === toolId
const isLast = ({ toolId, order }: FavoritePlace) => order.at(-1) === toolId

const moveBy =
  (steps: number) =>
  ({ toolbarId, toolId, order }: FavoritePlace) =>
    putFavoriteBefore(toolbarId, toolId, order[order.indexOf(toolId) + steps])

type FavoriteCommand = KeyCommand<FavoritePlace>

const moveBack: FavoriteCommand = {
  id: 'move favorite back',
  label: (_, { side }) => (side === 'bottom' ? '!Move left' : '!Move up'),
  icon: ICON_DEFINITIONS.arrowUp,
  shortcuts: [defineShortcut('arrowUp', 'alt'), defineShortcut('arrowLeft', 'alt')],
  hasKeys: (_, place) => !isFirst(place),
  run: moveBy(-1),
}

const moveOn: FavoriteCommand = {
  id: 'move favorite on',
  label: (_, { side }) => (side === 'bottom' ? '!Move right' : '!Move down'),
  icon: ICON_DEFINITIONS.arrowDown,
  shortcuts: [defineShortcut('arrowDown', 'alt'), defineShortcut('arrowRight', 'alt')],
  hasKeys: (_, place) => !isLast(place),
  // Before the tool after the next one
  run: moveBy(2),
}

const replace: FavoriteCommand = {
  id: 'replace favorite',
  label: 'tools.replaceTool',
  icon: ICON_DEFINITIONS.replace,
  run: ({ onReplace }) => onReplace(),
}

const remove: FavoriteCommand = {
  id: 'remove favorite',
  label: 'tools.remove',
  icon: ICON_DEFINITIONS.trash,
  shortcuts: [defineShortcut('delete'), defineShortcut('backspace')],
  run: ({ toolbarId, toolId }) => toldAlready(removeFavoriteToolbarTool({ toolbarId, toolId })),
}

/** What can be done with a tool where it stands */
export const favoriteCommands = (place: FavoritePlace): readonly (readonly FavoriteCommand[])[] =>
  [
    [...(isFirst(place) ? [] : [moveBack]), ...(isLast(place) ? [] : [moveOn])],
    [replace, remove],
  ].filter(isNonEmpty)
