/*
 * Draws the folded toolbar as a small square inside the corner element, through a portal, and
 * unfolds it on a click. A drag moves the square by a transform, as an offset from where the
 * layout puts it, and the offset is saved in the user's local settings when the drag ends. Each
 * move goes through place, which keeps the square within its room. The offsets are held in refs
 * and written to the element directly, so dragging needs no render.
 */
import { type Ref, useCallback, useLayoutEffect, useRef } from 'react'
import { createPortal } from 'react-dom'
import { TOOL_TILE_SIZE } from '@/canvas/interaction/tool-icons'
import { isCustomTool, selectCurrentToolRecord } from '@/canvas/toolbox/current-tool'
import { addPoints, ORIGIN, type Point } from '@/core/geometry/points'
import { useResizeObserver } from '@/core/hooks/elements'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import { hasFields, isNumber } from '@/core/values/checks'
import { clamp } from '@/core/values/numbers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { DragAndDrop, isClickSlip } from '@/ui/kit/drag/drag-and-drop'
import { useRightSlotInset } from '../../panels/floating-card'
import { FavoriteGlyph } from './favorite-glyph'

const POSITION_KEY = 'toolbarPosition'
const SIZE = { width: TOOL_TILE_SIZE, height: TOOL_TILE_SIZE }
/**
 * The stored setting may be missing or of another shape; without two numbers, the square stays
 * where the layout puts it.
 */
const isPoint = hasFields({ x: isNumber, y: isNumber })

interface MinimalToolbarProps {
  /** Holds the square. */
  readonly ref: Ref<HTMLDivElement>
  /** Where it stands with what else floats there, until it is dragged */
  readonly corner: HTMLElement
  readonly onExtend: () => void
}

/** The folded toolbar. It can be dragged out of the way, and stays where it was put. */
export function MinimalToolbar({ ref, corner, onExtend }: MinimalToolbarProps) {
  const tool = useStoreSelector(selectCurrentToolRecord)
  const stored = useStoreSelector(selectUserLocalSetting(POSITION_KEY))
  const saved = isPoint(stored) ? (stored as Point) : ORIGIN
  const square = useRef<HTMLDivElement>(null)
  /** From where the layout puts it */
  const offset = useRef(ORIGIN)
  // The offset when the pointer went down. The drag reports its whole way from there, so each move
  // is added to this and not to the last offset.
  const start = useRef(ORIGIN)
  const frame = useRef(0)
  // Letting go after a drag can also count as a click on the button inside; this keeps it from
  // unfolding the toolbar.
  const wasDragged = useRef(false)

  const room = corner.offsetParent
  const { inset } = useRightSlotInset(true)
  /** Never beyond the edges of its room, nor under the card with properties: that leaves only the corner free. */
  const place = useCallback(
    (wanted: Point) => {
      const element = square.current
      // A room without width is not laid out, and clamping to it would give a wrong offset.
      if (!element || !room?.clientWidth) return
      const { offsetLeft, offsetTop, offsetWidth, offsetHeight } = element
      // At height 0, the square may use the full width; elsewhere the card's inset is taken off.
      // In a room 1000 wide with an inset of 300, a square 50 wide at offsetLeft 900 can go to x =
      // 50 in the first case and to x = -250 in the second.
      const width = wanted.y === 0 ? room.clientWidth : room.clientWidth - inset
      offset.current = {
        x: clamp(wanted.x, -offsetLeft, width - offsetLeft - offsetWidth),
        y: clamp(wanted.y, -offsetTop, room.clientHeight - offsetTop - offsetHeight),
      }
      element.style.transform = `translate(${offset.current.x}px, ${offset.current.y}px)`
    },
    [room, inset],
  )
  const putBack = () => {
    // Starts from the saved point, not from the clamped offset, so a square pushed in by a small
    // room returns when the room grows. It keeps out of a drag that is under way.
    if (!square.current?.dataset.dragging) place(saved)
  }
  // Without a list of dependencies, this runs after every render; the observers below catch
  // changes of size that cause none.
  useLayoutEffect(putBack)
  useResizeObserver(corner, putBack)
  useResizeObserver(room, putBack)

  return createPortal(
    <div ref={ref} className="order-1 shrink-0" style={SIZE}>
      <DragAndDrop
        ref={square}
        lazyStart
        className="pointer-events-auto touch-none rounded-xl border border-shade-200 bg-back-100 shadow-md"
        style={SIZE}
        onPointerDown={() => {
          wasDragged.current = false
          start.current = offset.current
        }}
        onStart={() => {
          wasDragged.current = true
        }}
        onMove={(moved) => {
          cancelAnimationFrame(frame.current)
          // Several moves within one frame end in a single placement, that of the last.
          frame.current = requestAnimationFrame(() => place(addPoints(start.current, moved)))
        }}
        onStop={(_event, moved) => {
          // A move still waiting for its frame would otherwise land after the final placement.
          cancelAnimationFrame(frame.current)
          if (!moved) return
          // A slip of the hand during a click puts the square back, and nothing is saved.
          if (isClickSlip(moved)) return place(start.current)
          place(addPoints(start.current, moved))
          // Saves what place has clamped, not the point that the pointer asked for.
          dispatch(setUserLocalSetting(POSITION_KEY, offset.current))
        }}
      >
        <button
          type="button"
          aria-label="Show favorite tools"
          data-toolbar-item="active"
          className="relative flex size-full items-center justify-center rounded-xl text-fore-200 hover:bg-back-200"
          onClick={() => !wasDragged.current && onExtend()}
        >
          {tool && isCustomTool(tool) ? (
            <FavoriteGlyph tool={tool} size={TOOL_TILE_SIZE / 2.5} />
          ) : (
            <QlIcon icon={ICON_DEFINITIONS.brandMark} width={20} />
          )}
        </button>
      </DragAndDrop>
    </div>,
    corner,
  )
}
