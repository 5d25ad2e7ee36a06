import { Toolbar } from 'radix-ui'
import { type ReactNode, type Ref, useMemo, useRef } from 'react'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { isCustomTool, selectCurrentToolRecord } from '@/canvas/toolbox/current-tool'
import { favoriteToolbarsStore, selectCurrentFavoriteToolbar, toolsOf } from '@/canvas/toolbox/favorite-toolbars'
import { addToFavorites } from '@/canvas/toolbox/toolbar-sync'
import { selectShowStandardToolbar, selectTemporaryKeyTool } from '@/canvas/toolbox/toolbar-visibility'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'
import { isHorizontalPlacement, MENU_SIDES, type ToolbarPlacement } from '../floating-grid/placement'
import { LibraryButton } from '../markup-toolbar/library-button'
import { BasicTools } from '../tool-buttons/basic-tools'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { ToolbarSwitcher } from '../toolbar-switcher/toolbar-switcher'
import { FavoriteList } from './favorite-list'
import { FavoriteMenuView } from './favorite-menu'
import { isReadyTool } from './favorite-tool'
import type { MenuSide } from './tool-menu'
import { useDigits } from './use-digits'
import { useFavoriteDrag } from './use-favorite-drag'
import { useFavoriteMenu } from './use-favorite-menu'
import { useTileDrag } from './use-tile-drag'

/** A tool of the markup toolbar is in hand, or one whose key is held. */
function isFavoriteResting(state: RootState): boolean {
  const tool = selectCurrentToolRecord(state)
  return selectTemporaryKeyTool(state) != null || !tool || !isCustomTool(tool)
}

interface ToolbarDockProps {
  readonly documentKey: DocumentKey
  readonly placement: ToolbarPlacement
  /** Stands at the end. */
  readonly end?: ReactNode
}

/** The tools of the user's own, in the room that it is given */
export function ToolbarDock({ documentKey, placement, end }: ToolbarDockProps) {
  const toolbar = useStoreSelector(selectCurrentFavoriteToolbar)
  const allTools = favoriteToolbarsStore.useSelector((state) => state.tools)
  const tools = useMemo(() => toolsOf({ tools: allTools }, toolbar).filter(isReadyTool), [allTools, toolbar])
  const toolIds = useMemo(() => tools.map(({ id }) => id), [tools])
  useDigits(tools, documentKey)
  const hasMarkupToolbar = useStoreSelector(selectShowStandardToolbar)
  const isResting = useStoreSelector(isFavoriteResting)

  const side = MENU_SIDES[placement]
  const isHorizontal = isHorizontalPlacement(placement)
  const bar = useRef<HTMLDivElement>(null)
  const trash = useRef<HTMLDivElement>(null)
  const { menu, setMenu, isHidden } = useFavoriteMenu()
  const place = { documentKey, toolbarId: toolbar?.id ?? '', side, menu, setMenu }
  const { isOverTrash, ...drag } = useFavoriteDrag(place.toolbarId, toolIds, trash, () => setMenu(null))
  function add(tool: ToolDefinition, before = toolIds.length) {
    const nextId = toolIds[before]
    const index = nextId === undefined ? -1 : toolbar?.toolIds.indexOf(nextId)
    // A failure has been told.
    addToFavorites({ tool, index }).catch(() => undefined)
  }
  const tile = useTileDrag(bar, isHorizontal, menu?.view === 'toolPicker', add)
  const divider = (
    <span aria-hidden className={cx('shrink-0 bg-shade-200', isHorizontal ? 'mx-1 h-5 w-px' : 'my-1 h-px w-5')} />
  )

  return (
    <TooltipGroup>
      <Toolbar.Root
        ref={bar}
        loop={false}
        orientation={isHorizontal ? 'horizontal' : 'vertical'}
        aria-label="Favorite tools"
        className={cx(
          'relative flex min-h-0 min-w-0 items-center rounded-lg border border-shade-200 text-fore-100 shadow-md transition-colors',
          hasMarkupToolbar && isResting ? 'bg-back-200' : 'bg-back-100',
          isHorizontal ? 'h-[38px] max-w-full' : 'max-h-full w-[38px] flex-col',
        )}
      >
        <ToolbarSwitcher isHorizontal={isHorizontal} side={side} />
        {!hasMarkupToolbar && (
          <>
            <BasicTools
              documentKey={documentKey}
              side={side}
              className={cx('shrink-0 p-0.5', !isHorizontal && 'flex-col')}
            />
            {divider}
          </>
        )}
        <FavoriteList {...place} {...drag} isHorizontal={isHorizontal} gapIndex={tile.place} />
        {divider}
        {!hasMarkupToolbar && <LibraryButton documentKey={documentKey} side={side} takesFirst />}
        <AddToolButton
          side={side}
          isOn={menu?.view === 'toolPicker'}
          onClick={() => setMenu(menu ? null : { view: 'toolPicker' })}
        />
        {end}
        {drag.draggedId && <Trash ref={trash} placement={placement} isOpen={isOverTrash} />}
      </Toolbar.Root>
      <FavoriteMenuView {...place} bar={bar} isHidden={isHidden} onAdd={add} dragOf={tile.dragOf} />
      {tile.picture}
    </TooltipGroup>
  )
}

interface AddToolButtonProps {
  readonly side: MenuSide
  readonly isOn: boolean
  readonly onClick: () => void
}

const AddToolButton = (props: AddToolButtonProps) => (
  <Toolbar.Button asChild>
    <IconButton
      data-toolbar-item
      data-add-tool
      label="Add tool"
      className="size-9 shrink-0 hover:bg-transparent aria-pressed:bg-transparent"
      onClickCapture={leaveFocusToPage}
      {...props}
    >
      <span className="flex size-6 items-center justify-center rounded-full bg-back-300 hover:bg-back-400">
        <QlIcon icon={ICON_DEFINITIONS.plus} width={12} />
      </span>
    </IconButton>
  </Toolbar.Button>
)

const BESIDE_ROW = 'top-1/2 right-full mr-5 -translate-y-1/2'
const ABOVE_COLUMN = 'bottom-full left-1/2 mb-5 -translate-x-1/2'

/** Where there is room beside the toolbar */
const TRASH_PLACES: Readonly<Record<ToolbarPlacement, string>> = {
  top: BESIDE_ROW,
  bottom: BESIDE_ROW,
  left: ABOVE_COLUMN,
  right: ABOVE_COLUMN,
  rightDock: 'top-6 right-full mr-5',
}

interface TrashProps {
  readonly ref: Ref<HTMLDivElement>
  readonly placement: ToolbarPlacement
  /** A tool lies over it. */
  readonly isOpen: boolean
}

const Trash = ({ ref, placement, isOpen }: TrashProps) => (
  <div
    ref={ref}
    className={cx(
      'absolute flex size-[42px] animate-in items-center justify-center rounded-full border bg-back-100 fade-in-0 transition-transform',
      TRASH_PLACES[placement],
      isOpen ? 'scale-125 border-danger-500 text-danger-500' : 'border-shade-200 text-fore-200',
    )}
  >
    <QlIcon icon={ICON_DEFINITIONS.trash} width={18} />
  </div>
)
