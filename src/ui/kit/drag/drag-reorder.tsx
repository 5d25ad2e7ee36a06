import {
  type ComponentProps,
  type CSSProperties,
  createContext,
  type ElementType,
  type ReactNode,
  type Ref,
  type RefObject,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { flushSync } from 'react-dom'
import { UnexpectedError } from '@/core/errors'
import { ORIGIN } from '@/core/geometry/points'
import { useLatestRef } from '@/core/hooks/values'
import { DragAndDrop, type DragAndDropProps, isClickSlip } from './drag-and-drop'
import { type DraggedItem, type ReorderContainer, ReorderDrag, type ReorderHandlers } from './reorder-drag'

const ContainerContext = createContext<ReorderContainer | null>(null)

type GripHandlers = Required<Pick<DragAndDropProps, 'onStart' | 'onMove' | 'onStop'>>
const ItemContext = createContext<GripHandlers | null>(null)

function useRequired<T>(context: React.Context<T | null>, inside: string): T {
  const value = useContext(context)
  UnexpectedError.assert(value, `This belongs inside ${inside}`)
  return value
}

const HANDLER_NAMES = ['onDrag', 'onMove', 'onReorder', 'updateList', 'onDrop', 'onDropDone', 'onCancel'] as const

/** The element itself, or the handle of a list that has one */
type Scroller = RefObject<HTMLElement | { readonly element: HTMLElement | null } | null>

export type DragReorderProps<Value> = Omit<ComponentProps<'div'>, keyof ReorderHandlers> &
  ReorderHandlers<Value> & {
    readonly component?: ElementType
    /** Scrolls by itself while an item is held at its edge. */
    readonly scroller?: Scroller | undefined
    /** Further inputs go to the component. */
    readonly [input: string]: unknown
  }

/** Things that the user puts in order by dragging them. Whoever uses it keeps the order and draws it. */
function Root<Value>({ component: Component = 'div', scroller, ...props }: DragReorderProps<Value>) {
  const handlers = Object.fromEntries(HANDLER_NAMES.map((name) => [name, props[name]])) as ReorderHandlers
  const latest = useLatestRef({ handlers, scroller })
  const [container] = useState<ReorderContainer>(() => ({
    items: new Set(),
    get handlers() {
      return latest.current.handlers
    },
    get scroller() {
      const { current = null } = latest.current.scroller ?? {}
      return current && 'element' in current ? current.element : current
    },
  }))
  const rest: Record<string, unknown> = { ...props }
  for (const name of HANDLER_NAMES) delete rest[name]
  return (
    <ContainerContext value={container}>
      <Component {...rest} />
    </ContainerContext>
  )
}

interface ItemFields {
  readonly value: unknown
  readonly axis?: DraggedItem['axis']
  readonly boxOffset?: number
  /** What others must be dragged over to take the item's place, given the item's element. */
  readonly getBoxNode?: (node: HTMLElement | null) => HTMLElement | null
}

interface DragReorderItemProps extends ItemFields, Omit<ComponentProps<'div'>, 'children'> {
  /** Without one, the children draw the item's element and give it the ref. */
  readonly component?: ElementType
  readonly placeholderComponent?: ElementType
  readonly placeholderStyle?: CSSProperties
  readonly children?: ReactNode | ((isDragging: boolean, ref: Ref<HTMLElement>) => ReactNode)
}

const DEFAULT_BOX_OFFSET = -12

/** The dragged element lies under the pointer again when that is let go, so the browser adds a click. */
function swallowClick() {
  const end = new AbortController()
  const swallow = (event: Event) => {
    event.stopPropagation()
    event.preventDefault()
  }
  window.addEventListener('click', swallow, { capture: true, signal: end.signal })
  setTimeout(() => end.abort())
}

/** An item that can be taken along, and what the pointer does with it */
function useHeldItem(latestFields: Required<ItemFields>) {
  const container = useRequired(ContainerContext, 'a DragReorder')
  const fields = useLatestRef(latestFields)
  const node = useRef<HTMLElement>(null)
  const placeholder = useRef<HTMLElement>(null)
  const drag = useRef<ReorderDrag>(undefined)
  /** Of the element, while its place is held for it */
  const [size, setSize] = useState<ReorderDrag['size'] | null>(null)

  const [item] = useState(() => {
    const own: DraggedItem = {
      dropValue: undefined,
      get value() {
        return fields.current.value
      },
      get axis() {
        return fields.current.axis
      },
      get boxOffset() {
        return fields.current.boxOffset
      },
      getDropValue: () => own.dropValue ?? fields.current.value,
      getNode: () => node.current,
      getBox: () => placeholder.current ?? fields.current.getBoxNode(node.current),
    }
    return own
  })
  useLayoutEffect(() => {
    container.items.add(item)
    return () => void container.items.delete(item)
  }, [container, item])

  const isHeld = size !== null
  const [handlers] = useState(() => {
    const cancel = () => {
      drag.current?.cancel()
      drag.current = undefined
      setSize(null)
    }
    const grip: GripHandlers = {
      onStart() {
        // Not while it still glides into its place.
        if (placeholder.current || !node.current) return
        drag.current = new ReorderDrag(container, item, node.current)
        setSize(drag.current.size)
      },
      onMove: (moved) => drag.current?.move(moved),
      onStop(event, moved = ORIGIN) {
        if (event.type === 'pointercancel') return cancel()
        if (drag.current && !isClickSlip(moved)) swallowClick()
        const dropped = drag.current
        drag.current = undefined
        dropped?.drop(placeholder.current).then(() =>
          // In one go: for no moment do the element and its placeholder both take room.
          flushSync(() => {
            dropped.settle()
            setSize(null)
          }),
        )
      },
    }
    return { grip, cancel }
  })
  useEffect(() => {
    if (!isHeld) return
    const cancelByKey = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || !drag.current) return
      // A dialog around the list stays open.
      event.stopPropagation()
      event.preventDefault()
      handlers.cancel()
    }
    window.addEventListener('keydown', cancelByKey, true)
    return () => window.removeEventListener('keydown', cancelByKey, true)
  }, [isHeld, handlers])
  // Deleted elsewhere in the middle of a drag
  useEffect(() => () => drag.current?.cancel(), [])
  return { node, placeholder, size, grip: handlers.grip }
}

function Item({
  value,
  axis = 'both',
  boxOffset = DEFAULT_BOX_OFFSET,
  getBoxNode = (node) => node,
  component: Component,
  placeholderComponent: Placeholder = 'div',
  placeholderStyle,
  children,
  ...rest
}: DragReorderItemProps) {
  const { node, placeholder, size, grip } = useHeldItem({ value, axis, boxOffset, getBoxNode })
  const isHeld = size !== null
  const content = typeof children === 'function' ? children(isHeld, node) : children
  return (
    <ItemContext value={grip}>
      {size && (
        <Placeholder
          ref={placeholder}
          style={{ flexShrink: 0, ...placeholderStyle, width: size.width, height: size.height }}
        />
      )}
      {Component ? (
        <Component ref={node} data-dragged={isHeld || undefined} {...rest}>
          {content}
        </Component>
      ) : (
        content
      )}
    </ItemContext>
  )
}

/** The part of an item that the pointer takes hold of. A click on it stays a click. */
function Grip({ onStart, onMove, onStop, ...rest }: DragAndDropProps) {
  const drag = useRequired(ItemContext, 'a DragReorder.Item')
  return (
    <DragAndDrop
      lazyStart
      {...rest}
      onStart={(event) => {
        onStart?.(event)
        drag.onStart(event)
      }}
      onMove={(...move) => {
        onMove?.(...move)
        drag.onMove(...move)
      }}
      onStop={(...stop) => {
        onStop?.(...stop)
        drag.onStop(...stop)
      }}
    />
  )
}

export const DragReorder = Object.assign(Root, { Item, Grip })
