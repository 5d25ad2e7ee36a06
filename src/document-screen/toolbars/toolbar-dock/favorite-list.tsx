/*
 * Draws the tools of one favorite toolbar in a row or a column that scrolls and can be reordered
 * by dragging. The order, the dragged id and the drag handlers come from the parent, and the
 * records are looked up by id in the favorite store. While a tile from the picker hovers, a dashed
 * gap shows where it would land.
 */
import { Fragment, useRef } from 'react'
import { favoriteToolbarsStore } from '@/canvas/toolbox/favorite-toolbars'
import type { FavoriteMenu } from '@/canvas/toolbox/tool-menu'
import type { DocumentKey } from '@/core/values/document-keys'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { ScrollArea } from '@/ui/kit/scroll-area'
import { cx } from '@/ui/style/class-names'
import { DraggableTool } from './favorite-tool'
import type { MenuSide } from './tool-menu'
import type { useFavoriteDrag } from './use-favorite-drag'

/** The room that a tool takes on the bar */
const TOOL_SIZE = 36

/**
 * These three fields take their types from useFavoriteDrag, so a change to what the hook returns
 * shows up here.
 */
interface FavoriteListProps extends Pick<ReturnType<typeof useFavoriteDrag>, 'order' | 'handlers' | 'draggedId'> {
  readonly documentKey: DocumentKey
  readonly toolbarId: string
  readonly side: MenuSide
  readonly isHorizontal: boolean
  /** Where a tile of the picker would fall */
  readonly gapIndex: number | null | undefined
  readonly menu: FavoriteMenu | null
  readonly setMenu: (menu: FavoriteMenu | null) => void
}

const Gap = () => <div aria-hidden className="size-9 shrink-0 rounded-md border border-dashed border-primary-400" />

/** Scrolls where there are more tools than room. */
export function FavoriteList({
  order,
  handlers,
  draggedId,
  gapIndex,
  menu,
  setMenu,
  isHorizontal,
  ...place
}: FavoriteListProps) {
  // One element serves both wrappers: ScrollArea attaches the ref, and DragReorder gets it as the
  // scroller for its drags.
  const scroller = useRef<HTMLDivElement>(null)
  const tools = favoriteToolbarsStore.useSelector((state) => state.tools)
  // The type is tested, not the truth of the value, because 0 is a real place: before the first
  // tool. Null and undefined both mean that there is no gap.
  const isDraggedOver = draggedId !== null || typeof gapIndex === 'number'
  return (
    <ScrollArea.Navigable
      ref={scroller}
      horizontal={isHorizontal}
      size={TOOL_SIZE}
      // A dragged tool is seen outside, too.
      className={cx('min-h-0', draggedId && '[&_[data-gradient-viewport]]:[mask-image:none]!')}
    >
      <DragReorder
        {...handlers}
        scroller={scroller}
        // Nobody asks what the tools are over which another one is dragged.
        className={cx('flex', !isHorizontal && 'flex-col', isDraggedOver && 'pointer-events-none')}
      >
        {order.map((toolId, index) => {
          // An id without a record is passed over, yet the index still counts it, so gapIndex
          // refers to places in order. With three ids, 0 to 2 stand before a tool, and 3 matches
          // none of them: that gap is drawn after the loop.
          const tool = tools[toolId]
          return (
            tool && (
              <Fragment key={toolId}>
                {gapIndex === index && <Gap />}
                <DraggableTool
                  {...place}
                  tool={tool}
                  toolId={toolId}
                  order={order}
                  isDragged={toolId === draggedId}
                  menu={menu}
                  onReplace={() => setMenu({ view: 'toolPicker', replacedId: toolId })}
                />
              </Fragment>
            )
          )
        })}
        {gapIndex === order.length && <Gap />}
      </DragReorder>
    </ScrollArea.Navigable>
  )
}
