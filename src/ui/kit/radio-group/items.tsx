/*
 * Lets a container follow elements at whatever depth below it. The container passes its children
 * through `provide`; an `Item` inside finds the registry by context and signs in when it mounts
 * and out when it unmounts. Both sides share one mutable `RegisteredItem`, which the `Item`
 * refills after a commit, so the container can read the element and its state without rendering
 * again.
 */
import {
  type ComponentProps,
  createContext,
  createElement,
  type ElementType,
  type ReactNode,
  type Ref,
  use,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useMergedRefs } from '@/core/hooks/refs'

export interface RegisteredItem {
  readonly ref: { readonly current: HTMLElement | null }
  isActive?: boolean
  value?: unknown
}

interface Registry {
  registerItem: (item: RegisteredItem) => void
  unregisterItem: (item: RegisteredItem) => void
  updateItem: (item: RegisteredItem) => void
}

const RegistryContext = createContext<Registry | null>(null)

interface ItemHooks {
  onNewItem?: (item: RegisteredItem) => void
  onItemUpdated?: (item: RegisteredItem) => void
  onItemRemoved?: (item: RegisteredItem) => void
}

/** Knows the items below it, in the order in which they were mounted. */
export function useItemRegistry({ onNewItem, onItemUpdated, onItemRemoved }: ItemHooks) {
  const items = useRef<RegisteredItem[]>([]).current
  const added = useStableCallback((item: RegisteredItem) => onNewItem?.(item))
  const updated = useStableCallback((item: RegisteredItem) => onItemUpdated?.(item))
  const removed = useStableCallback((item: RegisteredItem) => onItemRemoved?.(item))
  // The registry has to keep its identity: `Item` has it as an effect dependency, so a new one
  // would make the mounted items sign out and in again.
  const registry = useMemo(
    (): Registry => ({
      registerItem(item) {
        items.push(item)
        added(item)
      },
      unregisterItem(item) {
        items.splice(items.indexOf(item), 1)
        removed(item)
      },
      updateItem: updated,
    }),
    [items, added, updated, removed],
  )
  const provide = (children: ReactNode) => <RegistryContext value={registry}>{children}</RegistryContext>
  return { items, provide }
}

interface ItemProps extends Omit<ComponentProps<'div'>, 'ref'> {
  component?: ElementType
  innerRef?: Ref<HTMLElement>
  isActive?: boolean
  value?: unknown
  [prop: string]: unknown
}

export function Item({ component = 'div', innerRef, isActive, value, ...rest }: ItemProps) {
  const registry = use(RegistryContext)
  const ref = useRef<HTMLElement>(null)
  const item = useRef<RegisteredItem>({ ref }).current
  const isKnown = useRef(false)

  // Stands before the registering effect, so that on mount the fields are filled when the item is
  // registered. `isKnown` is still false then, so a new item is reported as new and not as updated
  // too.
  useLayoutEffect(() => {
    item.isActive = isActive
    item.value = value
    if (isKnown.current) registry?.updateItem(item)
  }, [registry, item, isActive, value])

  useLayoutEffect(() => {
    if (!registry) {
      console.warn('Missing Refs context')
      return
    }
    isKnown.current = true
    registry.registerItem(item)
    return () => {
      isKnown.current = false
      registry.unregisterItem(item)
    }
  }, [registry, item])

  return createElement(component, { ...rest, ref: useMergedRefs(ref, innerRef) })
}
