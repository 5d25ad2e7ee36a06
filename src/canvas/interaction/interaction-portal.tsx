import {
  createContext,
  Fragment,
  type ReactNode,
  useContext,
  useId,
  useLayoutEffect,
  useState,
  useSyncExternalStore,
} from 'react'

interface PortalItem {
  readonly id: string
  readonly children: ReactNode
}

/** What the markups of a page want to have drawn above the selection */
class PortalItems {
  items: readonly PortalItem[] = []
  readonly #listeners = new Set<() => void>()

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => void this.#listeners.delete(listener)
  }

  set(id: string, children: ReactNode): void {
    const item = { id, children }
    const index = this.items.findIndex((other) => other.id === id)
    this.#change(index < 0 ? [...this.items, item] : this.items.with(index, item))
  }

  remove(id: string): void {
    this.#change(this.items.filter((item) => item.id !== id))
  }

  #change(items: readonly PortalItem[]) {
    this.items = items
    for (const listener of this.#listeners) listener()
  }
}

const PortalContext = createContext<PortalItems | null>(null)

function Provider({ children }: { readonly children?: ReactNode }) {
  const [items] = useState(() => new PortalItems())
  return <PortalContext value={items}>{children}</PortalContext>
}

interface ChildProps {
  readonly isActive: boolean
  readonly children?: ReactNode
}

/** While it is active, its children are drawn by the page's `Renderer` and belong to what surrounds that. */
function Child({ isActive, children }: ChildProps) {
  const id = useId()
  const items = useContext(PortalContext)
  const target = isActive ? items : null
  useLayoutEffect(() => target?.set(id, children), [target, id, children])
  useLayoutEffect(() => () => target?.remove(id), [target, id])
  return target ? null : children
}

const NOTHING: readonly PortalItem[] = []
const never = () => () => {}

function Renderer() {
  const portal = useContext(PortalContext)
  const items = useSyncExternalStore(portal?.subscribe ?? never, () => portal?.items ?? NOTHING)
  if (items.length === 0) return null
  return (
    <g>
      {items.map(({ id, children }) => (
        <Fragment key={id}>{children}</Fragment>
      ))}
    </g>
  )
}

/** Wrap all that is drawn on one page into a provider: markups and tool. */
export const InteractionPortal = { Provider, Child, Renderer }
