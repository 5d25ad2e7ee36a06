import { Toolbar } from 'radix-ui'
import { Fragment, type ReactNode, useMemo, useRef } from 'react'
import type { ToolDefinition } from '@/annotations/tool-catalogue'
import { isCustomTool, selectCurrentToolRecord } from '@/canvas/toolbox/current-tool'
import { favoriteToolbarsStore, selectCurrentFavoriteToolbar, toolsOf } from '@/canvas/toolbox/favorite-toolbars'
import { replaceFavoriteToolbarTool } from '@/canvas/toolbox/toolbar-changes'
import type { ToolbarTool } from '@/canvas/toolbox/toolbar-records'
import { addToFavorites } from '@/canvas/toolbox/toolbar-sync'
import { selectShowStandardToolbar, selectTemporaryKeyTool } from '@/canvas/toolbox/toolbar-visibility'
import { defineShortcut, type KeyName } from '@/core/keyboard/keys'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { can } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import type { Command } from '@/ui/commands/command'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { ScrollArea } from '@/ui/kit/scroll-area'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { getEditorTranslation } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { ToolEditor } from '../../tool-properties/tool-editor'
import { BasicTools } from '../tool-buttons/basic-tools'
import { leaveFocusToPage } from '../tool-buttons/tool-button'
import { ToolPicker } from '../tool-picker/tool-picker'
import { ToolbarSwitcher } from '../toolbar-switcher/toolbar-switcher'
import { chooseFavorite, DraggableTool, isReadyTool } from './favorite-tool'
import { ToolMenuContainer } from './tool-menu'
import { useFavoriteDrag } from './use-favorite-drag'
import { useFavoriteMenu } from './use-favorite-menu'
import { useTileDrag } from './use-tile-drag'

/** The room that a tool takes on the bar */
const TOOL_SIZE = 36

/** 1 to 9 take the first tools in hand, 0 the last one. */
function useDigits(tools: readonly ToolbarTool[], documentKey: DocumentKey): void {
  const commands = useMemo(
    () =>
      Array.from({ length: 10 }, (_, digit): Command => {
        const tool = tools.at(digit - 1)
        return {
          id: `favorite ${digit}`,
          label: '!Favorite tool',
          shortcuts: [defineShortcut(String(digit) as KeyName)],
          hasKeys: (state) => tool !== undefined && can('document/markup', getDocumentRole(documentKey)(state)),
          run: () => tool && chooseFavorite(tool, documentKey),
        }
      }),
    [tools, documentKey],
  )
  useCommandKeys(commands, undefined)
}

export interface ToolbarDockProps {
  readonly documentKey: DocumentKey
  readonly placement: 'top' | 'left' | 'right'
  /** Stands at the end. */
  readonly end?: ReactNode
}

/** The tools of the user's own, in the room that it is given */
export function ToolbarDock({ documentKey, placement, end }: ToolbarDockProps) {
  const toolbar = useStoreSelector(selectCurrentFavoriteToolbar)
  const allTools = useStoreSelector((state) => favoriteToolbarsStore.getState(state).tools)
  const tools = useMemo(() => toolsOf({ tools: allTools }, toolbar).filter(isReadyTool), [allTools, toolbar])
  const canMarkup = useStoreSelector((state) => can('document/markup', getDocumentRole(documentKey)(state)))
  useDigits(tools, documentKey)

  const hasMarkupToolbar = useStoreSelector(selectShowStandardToolbar)
  const isResting = useStoreSelector((state) => {
    const tool = selectCurrentToolRecord(state)
    return selectTemporaryKeyTool(state) != null || !tool || !isCustomTool(tool)
  })
  const isHorizontal = placement === 'top'
  const menuSide = { top: 'bottom', left: 'right', right: 'left' } as const
  const bar = useRef<HTMLDivElement>(null)
  const scroller = useRef<HTMLDivElement>(null)
  const trash = useRef<HTMLDivElement>(null)
  const addButton = useRef<HTMLButtonElement>(null)
  const { menu, setMenu, isHidden } = useFavoriteMenu()
  const isLarge = useBreakpoint('lg')
  // Looked up when it is asked for: a tool that was just added is drawn first.
  const anchor = {
    get current() {
      const toolId = menu?.view === 'toolEditor' ? menu.toolId : ''
      return (
        bar.current?.querySelector<HTMLElement>(`[data-favorite-tool="${CSS.escape(toolId)}"]`) ?? addButton.current
      )
    },
  }

  const toolIds = useMemo(() => tools.map(({ id }) => id), [tools])
  const toolbarId = toolbar?.id ?? ''
  const { order, handlers, draggedId, isOverTrash } = useFavoriteDrag(toolbarId, toolIds, trash, () => setMenu(null))

  // Whatever fails has been told.
  const add = (tool: ToolDefinition, place = tools.length) => {
    const nextId = toolIds[place]
    const index = nextId === undefined ? -1 : toolbar?.toolIds.indexOf(nextId)
    addToFavorites({ tool, index }).catch(() => undefined)
  }
  const replace = (tool: ToolDefinition, toolId: string) => {
    setMenu({ view: 'toolEditor', toolId })
    const index = toolbar?.toolIds.indexOf(toolId)
    replaceFavoriteToolbarTool({ toolbarId, tool, index }).catch(() => undefined)
  }
  const tile = useTileDrag(bar, isHorizontal, add)
  const divider = (
    <span aria-hidden className={cx('shrink-0 bg-shade-200', isHorizontal ? 'mx-1 h-5 w-px' : 'my-1 h-px w-5')} />
  )
  const gap = <div aria-hidden className="size-9 shrink-0 rounded-md border border-dashed border-primary-400" />

  return (
    <TooltipGroup>
      <Toolbar.Root
        ref={bar}
        loop={false}
        orientation={isHorizontal ? 'horizontal' : 'vertical'}
        aria-label="Favorite tools"
        className={cx(
          'relative flex min-h-0 min-w-0 items-center rounded-lg border border-shade-200 text-fore-100 shadow-md transition-colors',
          // A tool of the other toolbar is in hand.
          hasMarkupToolbar && isResting ? 'bg-back-200' : 'bg-back-100',
          isHorizontal ? 'h-[38px] max-w-full' : 'max-h-full w-[38px] flex-col',
        )}
      >
        <ToolbarSwitcher isHorizontal={isHorizontal} side={menuSide[placement]} />
        {!hasMarkupToolbar && (
          <>
            <BasicTools documentKey={documentKey} className={cx('shrink-0 p-0.5', !isHorizontal && 'flex-col')} />
            {divider}
          </>
        )}
        <ScrollArea.Navigable
          ref={scroller}
          horizontal={isHorizontal}
          size={TOOL_SIZE}
          // A dragged tool is seen outside, too.
          className={cx('min-h-0', draggedId && '[&_[data-gradient-viewport]]:[mask-image:none]!')}
        >
          <DragReorder {...handlers} scroller={scroller} className={cx('flex', !isHorizontal && 'flex-col')}>
            {order.map((id, index) => {
              const tool = allTools[id]
              return (
                tool && (
                  <Fragment key={id}>
                    {tile.drag?.place === index && gap}
                    <DraggableTool
                      tool={tool}
                      documentKey={documentKey}
                      toolbarId={toolbarId}
                      toolId={id}
                      order={order}
                      isHorizontal={isHorizontal}
                      isDragged={id === draggedId}
                      isMenuOpen={menu?.view === 'toolEditor' && menu.toolId === id}
                      setMenu={setMenu}
                      onReplace={() => setMenu({ view: 'toolPicker', replacedId: id })}
                    />
                  </Fragment>
                )
              )
            })}
            {tile.drag?.place === order.length && gap}
          </DragReorder>
        </ScrollArea.Navigable>
        {divider}
        <Toolbar.Button asChild>
          <IconButton
            ref={addButton}
            data-toolbar-item
            label="Add tool"
            side={menuSide[placement]}
            isOn={menu?.view === 'toolPicker'}
            className="size-9 shrink-0 hover:bg-transparent aria-pressed:bg-transparent"
            onClick={(event) => {
              setMenu(menu ? null : { view: 'toolPicker' })
              leaveFocusToPage(event)
            }}
          >
            <span className="flex size-6 items-center justify-center rounded-full bg-back-300 hover:bg-back-400">
              <QlIcon icon={ICON_DEFINITIONS.plus} width={12} />
            </span>
          </IconButton>
        </Toolbar.Button>
        {end}
        {draggedId && (
          <div
            ref={trash}
            className={cx(
              'absolute flex size-[42px] animate-in items-center justify-center rounded-full border bg-back-100 fade-in-0 transition-transform',
              isHorizontal ? 'top-1/2 right-full mr-5 -translate-y-1/2' : 'bottom-full left-1/2 mb-5 -translate-x-1/2',
              isOverTrash ? 'scale-125 border-danger-500 text-danger-500' : 'border-shade-200 text-fore-200',
            )}
          >
            <QlIcon icon={ICON_DEFINITIONS.trash} width={18} />
          </div>
        )}
      </Toolbar.Root>
      <ToolMenuContainer
        isOpen={menu !== null}
        isHidden={isHidden}
        onClose={() => {
          setMenu(null)
          tile.stop()
        }}
        side={menuSide[placement]}
        anchor={anchor}
        className={cx(
          'flex flex-col overflow-hidden',
          menu?.view === 'toolPicker' ? 'h-[min(620px,70dvh)] lg:w-[352px]' : 'lg:w-[260px]',
        )}
      >
        {menu?.view === 'toolEditor' && <ToolEditor toolId={menu.toolId} documentKey={documentKey} showPin={isLarge} />}
        {menu?.view === 'toolPicker' && (
          <ToolPicker
            isReplacement={menu.replacedId !== undefined}
            whyNot={canMarkup ? undefined : getEditorTranslation('canvas.readOnly')}
            dragOf={isLarge ? tile.dragOf : undefined}
            onPick={(tool) => (menu.replacedId ? replace(tool, menu.replacedId) : add(tool))}
          />
        )}
      </ToolMenuContainer>
      {tile.picture}
    </TooltipGroup>
  )
}
