/*
 * Puts the tool in hand on a favorite toolbar, and asks which one where the user has a choice. A
 * press either opens a popover with the toolbars or goes straight to add; a pick in the popover
 * ends in add as well. From there the popover closes, a hidden favorite toolbar is shown, and
 * addToFavorites gets the tool with the id of the chosen toolbar. The list of toolbars comes from
 * the favorite store, the tool and the user from the main store, so the button follows changes in
 * both.
 */
import { type ComponentProps, useState } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { selectCurrentToolRecord } from '@/canvas/toolbox/current-tool'
import { favoriteToolbarsStore } from '@/canvas/toolbox/favorite-toolbars'
import { addToFavorites } from '@/canvas/toolbox/toolbar-sync'
import { selectShowFavoriteToolbar, setFavoriteToolbarVisible } from '@/canvas/toolbox/toolbar-visibility'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Popover } from '@/ui/kit/popover'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { ToolbarIcon } from '../toolbar-switcher/toolbar-icon'

/** Keeps the tool in hand, with its colours and widths, on a toolbar of the user's own. */
export function AddToFavorite(props: Omit<ComponentProps<typeof IconButton>, 'label'>) {
  const [isChoosing, setIsChoosing] = useState(false)
  const tool = useStoreSelector(selectCurrentToolRecord)
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const { toolbars, toolbarList } = favoriteToolbarsStore.useSelector((state) => state)
  // Guests, and users with fewer than two toolbars, skip the popover: add then runs without an id,
  // and the target is left to addToFavorites. With two toolbars, a signed-in user gets the
  // popover.
  const hasChoice = !isGuest && toolbarList.length > 1

  function add(toolbarId?: string) {
    setIsChoosing(false)
    // The tool can go while the popover is open, so it is checked again here, after the popover
    // has been closed.
    if (!tool) return
    // The toolbar stands there before the tool flies in. A failure has been told.
    if (!selectShowFavoriteToolbar(getState())) dispatch(setFavoriteToolbarVisible(true))
    addToFavorites({ tool, toolbarId }).catch(() => undefined)
  }

  return (
    <Popover.Root open={isChoosing} onOpenChange={setIsChoosing}>
      <Popover.Anchor asChild>
        <IconButton
          label="Add to Favorites"
          aria-label="Add tool to favorite toolbar"
          icon={ICON_DEFINITIONS.addToFavorite}
          whyNot={!tool || tool.noFavorite ? 'Choose a tool to draw with first' : undefined}
          onClickCapture={leaveFocusToPage}
          onClick={() => (hasChoice ? setIsChoosing(!isChoosing) : add())}
          {...props}
        />
      </Popover.Anchor>
      <Popover.Content className="w-64 p-2">
        <h2 className="px-2 pt-1 pb-2 text-sm font-semibold">Add Tool to Favorite Toolbars</h2>
        {toolbarList.map((id) => {
          // An id in the list may have no record in toolbars; such an entry draws nothing.
          const toolbar = toolbars[id]
          return (
            toolbar && (
              <button
                key={id}
                type="button"
                aria-label={`Add tool to ${toolbar.name} toolbar`}
                className="flex min-h-control w-full items-center gap-2.5 rounded-md px-2 text-sm hover:bg-back-200"
                onClick={() => add(id)}
              >
                <ToolbarIcon icon={toolbar.icon} />
                <span className="flex-1 truncate text-left">{toolbar.name}</span>
                <span className="flex size-5 items-center justify-center rounded-full bg-back-300">
                  <QlIcon icon={ICON_DEFINITIONS.plus} width={10} />
                </span>
              </button>
            )
          )
        })}
      </Popover.Content>
    </Popover.Root>
  )
}
