import { Toolbar } from 'radix-ui'
import { useContext } from 'react'
import { selectIsCanvasHeaderCollapsed } from '@/canvas/toolbox/collapsed-header'
import {
  selectIsStandardToolbarMinimal,
  selectShowFavoriteToolbar,
  setFavoriteToolbarVisible,
  setStandardToolbarMinimal,
} from '@/canvas/toolbox/toolbar-visibility'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { FittingRow, type RowForm } from '@/ui/kit/list/fitting-row'
import { ToolbarDivider } from '@/ui/kit/toolbar-divider'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'
import { TOOLBAR_SIZE } from '../../chrome-metrics'
import { CanvasGridContext } from '../../panels/grid/canvas-layout'
import { BasicTools } from '../tool-buttons/basic-tools'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { selectGroupTool, selectOpenGroup } from '../tool-selection'
import { GroupButtons } from './group-buttons'
import { GroupTools, type ToolsForm } from './group-tools'
import { LibraryButton } from './library-button'

/** From here on, things are named, not only drawn. */
const WIDE = 1024

interface MarkupToolbarProps {
  readonly documentKey: DocumentKey
}

/** Phones have room for one row only. */
function useIsToolbarCompact(): boolean {
  const hasRoom = useBreakpoint('lg')
  return useStoreSelector(selectIsStandardToolbarMinimal) || !hasRoom
}

/** What the toolbar takes from the pages: a second row has the tools of the open group. */
export function useMarkupToolbarHeight(): number {
  const isCompact = useIsToolbarCompact()
  const isOpen = useStoreSelector(selectOpenGroup) !== null
  return isOpen && !isCompact ? 2 * TOOLBAR_SIZE : TOOLBAR_SIZE
}

/** The button that brings the header back lies over the corner. */
function HeaderButtonRoom({ className }: { readonly className?: string }) {
  const isHeaderHidden = useStoreSelector(selectIsCanvasHeaderCollapsed)
  const hasRoom = useBreakpoint('lg')
  const beside = useContext(CanvasGridContext)?.slots.left.gridSize ?? 0
  return <div className={cx('shrink-0', isHeaderHidden && hasRoom && beside === 0 && 'min-w-[38px]', className)} />
}

function FavoritesSwitch() {
  const isOn = useStoreSelector(selectShowFavoriteToolbar)
  return (
    <Toolbar.Button asChild>
      <IconButton
        label="Favorites Toolbar"
        aria-label="Toggle Favorites Toolbar"
        icon={ICON_DEFINITIONS.favorite}
        isOn={isOn}
        onClickCapture={leaveFocusToPage}
        onClick={() => dispatch(setFavoriteToolbarVisible(!isOn))}
      />
    </Toolbar.Button>
  )
}

function CompactSwitch() {
  const isCompact = useStoreSelector(selectIsStandardToolbarMinimal)
  return (
    <Toolbar.Button asChild>
      <IconButton
        label={isCompact ? 'Expanded Toolbar' : 'Compact Toolbar'}
        aria-label="Toggle Markup Toolbar Compact/Expanded"
        icon={isCompact ? ICON_DEFINITIONS.twoBar : ICON_DEFINITIONS.oneBar}
        onClickCapture={leaveFocusToPage}
        onClick={() => setStandardToolbarMinimal(!isCompact)}
      />
    </Toolbar.Button>
  )
}

type CompactForm = ToolsForm &
  RowForm & { readonly groupsInMenu?: boolean; readonly hasSwitch?: boolean; readonly isTight?: boolean }

const COMPACT_FORMS: readonly CompactForm[] = [
  { from: WIDE, hasSwitch: true, strip: 'full', isNamed: true },
  { from: WIDE, hasSwitch: true, strip: 'full' },
  { from: WIDE, hasSwitch: true, strip: 'short' },
  { from: WIDE, hasSwitch: true, strip: 'short', groupsInMenu: true },
  { strip: 'short' },
  { strip: 'short', groupsInMenu: true },
  { strip: 'short', groupsInMenu: true, toolsInMenu: true },
  { strip: 'none', groupsInMenu: true, toolsInMenu: true },
  { strip: 'none', groupsInMenu: true, toolsInMenu: true, isTight: true },
]

/** The groups and the tools of the open one in one row */
function CompactRow({ documentKey, content }: RowProps) {
  return (
    <FittingRow forms={COMPACT_FORMS} content={content} className="h-full">
      {({ hasSwitch, groupsInMenu = false, isTight, ...tools }) => (
        <div className={cx('flex flex-1 items-center', isTight && '**:data-toolbar-divider:hidden')}>
          <HeaderButtonRoom />
          <BasicTools documentKey={documentKey} />
          <ToolbarDivider />
          <GroupButtons documentKey={documentKey} isMenu={groupsInMenu} />
          <GroupTools documentKey={documentKey} hasDivider {...tools} />
          <div className="ml-auto flex items-center gap-0.5 pl-2">
            <LibraryButton documentKey={documentKey} />
            <FavoritesSwitch />
            {hasSwitch && <CompactSwitch />}
          </div>
        </div>
      )}
    </FittingRow>
  )
}

const GROUP_FORMS = [
  { from: WIDE, isNamed: true, isMenu: false },
  { isNamed: false, isMenu: false },
  { isNamed: false, isMenu: true },
]

const TOOL_FORMS: readonly (ToolsForm & RowForm)[] = [
  { from: WIDE, strip: 'full', isNamed: true },
  { strip: 'full' },
  { strip: 'short' },
  { strip: 'short', toolsInMenu: true },
  { strip: 'none', toolsInMenu: true },
]

interface RowProps extends MarkupToolbarProps {
  /** What stands there: other tools have other widths. */
  readonly content: string
}

/** The groups in the middle of a row, and the tools of the open one below them */
function ExpandedRows({ documentKey, content }: RowProps) {
  const isOpen = useStoreSelector(selectOpenGroup) !== null
  return (
    <>
      <FittingRow forms={GROUP_FORMS} content="groups" style={{ height: TOOLBAR_SIZE }}>
        {({ isNamed, isMenu }) => (
          <>
            <HeaderButtonRoom className="flex-1 basis-0" />
            <BasicTools documentKey={documentKey} />
            <ToolbarDivider />
            <GroupButtons documentKey={documentKey} isMenu={isMenu} isNamed={isNamed} />
            <div className="flex min-w-fit flex-1 basis-0 justify-end gap-0.5 pl-2">
              <LibraryButton documentKey={documentKey} />
              <FavoritesSwitch />
              {isNamed && <CompactSwitch />}
            </div>
          </>
        )}
      </FittingRow>
      {isOpen && (
        <FittingRow
          forms={TOOL_FORMS}
          content={content}
          className="animate-in fade-in-0 slide-in-from-top-2 duration-200"
          style={{ height: TOOLBAR_SIZE }}
        >
          {(tools) => (
            <div className="mx-auto flex items-center">
              <GroupTools documentKey={documentKey} {...tools} />
            </div>
          )}
        </FittingRow>
      )}
    </>
  )
}

/** All tools by their groups. It fills the place that it is given, `useMarkupToolbarHeight()` high. */
export function MarkupToolbar({ documentKey }: MarkupToolbarProps) {
  const isCompact = useIsToolbarCompact()
  const content = useStoreSelector((state) => {
    const group = selectOpenGroup(state)
    return `${group} ${group && selectGroupTool(state, group)}`
  })
  const Rows = isCompact ? CompactRow : ExpandedRows
  return (
    <TooltipGroup>
      <Toolbar.Root
        data-toolbar
        aria-label="Markup tools"
        className="size-full border-b border-shade-200 bg-back-100 px-1.5 text-fore-100 [--control:var(--bar-control)]"
      >
        <Rows documentKey={documentKey} content={content} />
      </Toolbar.Root>
    </TooltipGroup>
  )
}
