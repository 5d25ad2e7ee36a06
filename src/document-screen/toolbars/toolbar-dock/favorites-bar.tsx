/*
 * Places the favorite toolbar at an edge of its room, or folds it to a square. The room is
 * measured before the first paint and on each resize; from its size and the saved placement follow
 * the edge and whether the toolbar fits. A drag overrides both until it ends, and
 * saveToolbarPlacement is handed to it for the result. Whether the toolbar is folded depends on
 * the fit and on a collapse setting, which opening a tool menu sets to expanded.
 */
import { type CSSProperties, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { selectFavoriteMenu } from '@/canvas/toolbox/tool-menu'
import { useFavoriteToolbars } from '@/canvas/toolbox/toolbar-sync'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { cx } from '@/ui/style/class-names'
import { FLOATING_GRID_GAP } from '../../chrome-metrics'
import { useRightSlotInset } from '../../panels/floating-card'
import { DropPlaces } from '../floating-grid/drop-places'
import { type Room, shownPlacement, type ToolbarPlacement, toolbarFits } from '../floating-grid/placement'
import { ToolbarHandle } from '../floating-grid/toolbar-handle'
import {
  saveToolbarPlacement,
  selectToolbarPlacement,
  setToolbarCollapse,
  useToolbarCollapse,
} from '../floating-grid/toolbar-place'
import { useFloatingControls } from '../floating-grid/use-floating-controls'
import { useToolbarDrag } from '../floating-grid/use-toolbar-drag'
import { MinimalToolbar } from './minimal-toolbar'
import { ToolbarDock } from './toolbar-dock'
import { useSavedEdits } from './use-saved-edits'

/**
 * At the sides, the corners stay free for what floats there. In the middle of an edge, the toolbar stays where it is when
 * the card with properties opens, and the trash has room beside it.
 */
const PLACES: Readonly<Record<ToolbarPlacement, string>> = {
  top: 'inset-x-[max(72px,var(--beside-card))] top-2.5 justify-center',
  bottom: 'inset-x-[max(72px,var(--beside-card))] bottom-2.5 justify-center',
  left: 'inset-y-[100px] left-2.5 items-center',
  right: 'inset-y-[100px] right-(--beside-card) items-center',
  rightDock: 'inset-y-0 right-0 *:h-full *:rounded-none *:border-y-0 *:border-r-0 *:shadow-none',
}

interface FavoritesBarProps {
  readonly documentKey: DocumentKey
  /** Where the folded toolbar stands */
  readonly corner: HTMLElement
}

/** The user's own tools at an edge of the room that it is given; folded to a small square where that is narrow */
export function FavoritesBar({ documentKey, corner }: FavoritesBarProps) {
  useFavoriteToolbars()
  useSavedEdits()
  const isLarge = useBreakpoint('lg')
  const saved = useStoreSelector(selectToolbarPlacement)
  const collapse = useToolbarCollapse()
  const hasMenu = useStoreSelector(selectFavoriteMenu) != null

  // The whole area that is measured; holder is the wrapper of the toolbar inside it and exists
  // only while that is unfolded.
  const room = useRef<HTMLDivElement>(null)
  const holder = useRef<HTMLDivElement>(null)
  const [size, setSize] = useState<Room>()
  const measure = () => {
    const { clientWidth: width = 0, clientHeight: height = 0 } = room.current ?? {}
    // Hands back the same object when nothing has changed, so that React has no new state to draw.
    setSize((last) => (last?.width === width && last.height === height ? last : { width, height }))
  }
  // A layout effect measures before the browser paints, so a toolbar that does not fit is not seen
  // unfolded first.
  useLayoutEffect(measure, [])
  const observe = useResizeObserverRef<HTMLDivElement>(measure)

  // Until there is a size, the saved placement is taken as it is, and the toolbar counts as
  // fitting.
  const wanted = size ? shownPlacement(saved, size, !isLarge) : saved
  const { drag, ...handlers } = useToolbarDrag({ room, holder, placement: wanted, onPlace: saveToolbarPlacement })
  // During a drag, the toolbar is laid out for the edge it would drop on.
  const placement = drag?.target ?? wanted
  const fits = !size || toolbarFits(placement, size)
  // In a room too small for it, the toolbar folds on "auto" but stays open on "expanded". On
  // "collapsed" it is folded even where it fits. A drag keeps it unfolded, since folding would
  // take away the element that is being dragged.
  const isCollapsed = !drag && (collapse === 'collapsed' || (!fits && collapse !== 'expanded'))
  const folded = useRef<HTMLDivElement>(null)
  useFloatingControls(isCollapsed ? folded : holder)
  // The inset reaches PLACES through the variable --beside-card: with an inset of 300, it is 300
  // pixels plus the gap.
  const { inset, canAnimate } = useRightSlotInset(true)
  // An open menu needs the toolbar it stands beside, so a folded one unfolds, and folding it while
  // the menu is open is undone. Once the menu is closed and the toolbar fits on a large screen,
  // "expanded" goes back to "auto", and a room that shrinks later can fold it again.
  useEffect(() => {
    if (hasMenu) setToolbarCollapse('expanded')
    else if (fits && collapse === 'expanded' && isLarge) setToolbarCollapse('auto')
  }, [hasMenu, fits, collapse, isLarge])

  return (
    <div
      ref={useMergedRefs(room, observe)}
      data-toolbar-place={isCollapsed ? undefined : placement}
      className="pointer-events-none absolute inset-0"
      style={{ '--beside-card': `${inset + FLOATING_GRID_GAP}px` } as CSSProperties}
    >
      {drag && size && <DropPlaces room={size} drag={drag} />}
      {isCollapsed ? (
        <MinimalToolbar ref={folded} corner={corner} onExtend={() => setToolbarCollapse('expanded')} />
      ) : (
        <div
          ref={holder}
          className={cx(
            'absolute flex',
            drag ? 'items-center justify-center' : ['*:pointer-events-auto', PLACES[placement]],
            !drag && canAnimate && 'transition-[right] duration-200',
          )}
        >
          <ToolbarDock
            documentKey={documentKey}
            placement={placement}
            end={
              <ToolbarHandle placement={placement} canMove={isLarge && (!size || size.width >= 960)} {...handlers} />
            }
          />
        </div>
      )}
    </div>
  )
}
