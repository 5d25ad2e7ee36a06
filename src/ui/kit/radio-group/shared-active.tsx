import {
  type ComponentProps,
  createElement,
  type ElementType,
  type Ref,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { InteractiveDiv } from '../button/interactive'
import { fadeInTransition, flipTransition } from './highlight-motion'
import { Item, type RegisteredItem, useItemRegistry } from './items'

const HIDE_AFTER_MS = 150

interface SharedActiveProps extends Omit<ComponentProps<'div'>, 'ref'> {
  ref?: Ref<HTMLElement>
  /** The item with this value is the active one, unless items say it themselves. */
  value?: unknown
  transitionDuration?: string
  transitionEasing?: string
  component?: ElementType
  innerComponent?: ElementType
  innerRef?: Ref<HTMLElement>
  [prop: string]: unknown
}

/** Shows one of its items, the active one, and moves it there from where the last active one was. */
function SharedActiveContainer({
  value,
  transitionDuration = '200ms',
  transitionEasing = 'ease-in-out',
  component = 'div',
  innerComponent,
  innerRef,
  ref,
  children,
  ...rest
}: SharedActiveProps) {
  const current = useRef<RegisteredItem>(undefined)
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isOnScreen = useRef(false)
  const timing = `${transitionDuration} ${transitionEasing}`
  const isActive = (item: RegisteredItem) => item.isActive ?? (value !== undefined && item.value === value)

  function show(item: RegisteredItem) {
    if (item === current.current) return
    const previous = current.current?.ref.current
    current.current = item
    const element = item.ref.current
    if (element && previous) flipTransition(element, previous, `transform ${timing}`)
    else if (isOnScreen.current) fadeInTransition(element, `opacity ${timing}`)
    // What has been there from the start doesn't come in: panels with many of these would be laid out once for each.
    else if (element) Object.assign(element.style, { display: 'block', opacity: '1' })
  }
  function leave() {
    const element = current.current?.ref.current
    current.current = undefined
    if (!element) return
    element.style.transition = `opacity ${timing}`
    element.style.opacity = '0'
    hiding.current = setTimeout(() => {
      // It may have become active again meanwhile.
      if (current.current?.ref.current !== element) element.style.display = 'none'
    }, HIDE_AFTER_MS)
  }

  const { items, provide } = useItemRegistry({
    onNewItem(item) {
      if (isActive(item)) show(item)
      else if (item.ref.current) item.ref.current.style.display = 'none'
    },
    onItemUpdated(item) {
      if (isActive(item)) return show(item)
      // The next active one may still be told in this go: it then comes from here.
      queueMicrotask(() => {
        if (item === current.current && !isActive(item)) leave()
      })
    },
    onItemRemoved(item) {
      if (item === current.current) current.current = undefined
    },
  })
  useLayoutEffect(() => {
    const active = items.find(isActive)
    if (active) show(active)
    else leave()
  })
  useEffect(() => {
    isOnScreen.current = true
    return () => clearTimeout(hiding.current)
  }, [])

  const inner = innerComponent && { component: innerComponent }
  return createElement(component, { ...rest, ...inner, ref: useMergedRefs(ref, innerRef) }, provide(children))
}

export const SharedActive = Object.assign(SharedActiveContainer, { displayName: 'SharedActive', Item })

/** A `SharedActive` that is drawn like a button. */
function InnerSharedActive(props: SharedActiveProps) {
  return <SharedActive component={InteractiveDiv} {...props} />
}
InnerSharedActive.displayName = 'InnerSharedActive'
