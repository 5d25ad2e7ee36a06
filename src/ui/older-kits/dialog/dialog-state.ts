import { type ComponentType, createElement, type RefObject, useEffect, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'
import { type BusEvent, nativeEventOf } from '../../kit/event-bus'
import type { TransitionHandle } from '../../kit/transition/use-transition'
import { closestFocusable } from './focusables'
import { placementPosition } from './placement'

interface DialogPosition {
  left: number
  top: number
}

/** An element, or anything else that lies somewhere in the window. */
type DialogAnchor = Pick<Element, 'getBoundingClientRect'>

/** How a dialog is being closed */
export interface CloseOptions {
  escape?: boolean
  isClickOut?: boolean
  isScrollOut?: boolean
  event?: BusEvent
}

type Offset = number | string | undefined
type OwnerProps = Record<string, unknown>

/** The settings that the mounted dialog gives to its state. */
export interface DialogSettings {
  mouseAnchor?: boolean | undefined
  bodyAnchor?: boolean | undefined
  margin?: number | { x?: Offset; y?: Offset } | undefined
  marginLeft?: Offset
  marginTop?: Offset
  position?: DialogPosition | undefined
  placement?: string | undefined
  nonSticky?: boolean | undefined
  /** The oldest dialogs open at what was pressed, leave the focus where it is and report every close. */
  isLegacy?: boolean | undefined
  onOpen?: ((owner: OwnerProps, event?: BusEvent, openState?: unknown) => void) | undefined
  onClose?: ((owner: OwnerProps, options?: CloseOptions) => void) | undefined
  /** True keeps the dialog open. */
  preventClose?: ((owner: OwnerProps, options: CloseOptions | undefined, state: DialogState) => unknown) | undefined
}

/** A mounted dialog, as its state and the dialogs inside it see it. */
export interface DialogInstance {
  readonly settings: DialogSettings
  readonly isOpen: boolean
  readonly transition: TransitionHandle | null
  readonly childDialogs: ReadonlySet<DialogInstance>
  registerChildDialog: (child: DialogInstance) => void
  unregisterChildDialog: (child: DialogInstance) => void
  hide: () => void
  show: () => void
}

interface DialogFields {
  isOpen: boolean
  /** Open, but out of sight, with its content kept */
  isHidden: boolean
  position: DialogPosition
  anchor: DialogAnchor | null
  /** What had the focus when the dialog was opened */
  openTarget: Element | null
  /** Whatever the opener handed to the content */
  openState: unknown
}

interface DialogOperations {
  open: (event?: BusEvent, openState?: unknown) => void
  close: (options?: CloseOptions) => void
  toggle: (event?: BusEvent, openState?: unknown) => void
  show: () => void
  hide: () => void
  attachDialog: (instance: DialogInstance) => () => void
  attachAnchor: (element: DialogAnchor) => void
  detachAnchor: () => void
  updatePosition: () => void
}

export interface DialogState extends DialogFields, DialogOperations {
  name: string
}

/** A place where a component that doesn't own the dialog leaves the element that the dialog belongs to. */
export interface AnchorHolder {
  attach: (element: DialogAnchor) => void
  detach: () => void
  get: () => DialogAnchor | null
}

function createAnchorHolder(): AnchorHolder {
  let anchor: DialogAnchor | null = null
  return {
    attach(element) {
      anchor = element
    },
    detach() {
      anchor = null
    },
    get: () => anchor,
  }
}

const NO_ANCHOR = 'You have to pass an event to dialog.open or there must be an anchor.'

const CLOSED: DialogFields = {
  isOpen: false,
  isHidden: false,
  position: { left: 0, top: 0 },
  anchor: null,
  openTarget: null,
  openState: null,
}

const MOUSE_ANCHOR_SIZE = 28

function mouseAnchor(event: BusEvent): DialogAnchor {
  const { clientX, clientY } = nativeEventOf(event) as MouseEvent
  const half = MOUSE_ANCHOR_SIZE / 2
  const rect = new DOMRect(clientX - half, clientY - half, MOUSE_ANCHOR_SIZE, MOUSE_ANCHOR_SIZE)
  return { getBoundingClientRect: () => rect }
}

function positionAt(anchor: DialogAnchor | null, settings: DialogSettings): DialogPosition {
  if (settings.position) return settings.position
  if (!anchor) return { left: 0, top: 0 }
  const { margin, marginLeft, marginTop, placement } = settings
  const offsets = typeof margin === 'number' ? { x: margin, y: margin } : (margin ?? { x: marginLeft, y: marginTop })
  return placementPosition(anchor, placement, offsets)
}

export interface DialogOptions {
  /** Name of the owner's prop that holds an `AnchorHolder` */
  anchor?: string
  isOpen?: boolean | ((owner: OwnerProps) => boolean)
}

interface Owner {
  options: DialogOptions
  props: OwnerProps
}

function createOperations(
  owner: RefObject<Owner>,
  fields: { current: DialogFields },
  commit: (change: Partial<DialogFields>) => void,
  getState: () => DialogState,
): DialogOperations {
  let instance: DialogInstance | null = null
  let attached: DialogAnchor | null = null
  let wasAttached = false

  const settings = () => instance?.settings ?? {}
  function findAnchor(event?: BusEvent): DialogAnchor | null {
    if (event && settings().mouseAnchor) return mouseAnchor(event)
    if (settings().bodyAnchor) return document.body
    const { options, props } = owner.current
    const holder = options.anchor ? (props[options.anchor] as AnchorHolder | undefined) : undefined
    const found = holder?.get() ?? attached
    if (found || !settings().isLegacy) return found
    if (event?.target instanceof Element) return event.target
    return fields.current.isOpen ? fields.current.anchor : null
  }
  const operations: DialogOperations = {
    open(event, openState = null) {
      const anchor = findAnchor(event)
      if (!anchor && settings().isLegacy) return console.warn(NO_ANCHOR)
      const position = positionAt(anchor, settings())
      settings().onOpen?.(owner.current.props, event, openState)
      const openTarget = document.activeElement
      // A tick later the opening click has passed: it can't count as one outside the dialog.
      setTimeout(() => commit({ anchor, position, openTarget, openState, isOpen: true, isHidden: false }))
    },
    close(options) {
      const { isOpen, openTarget } = fields.current
      const { preventClose, onClose, isLegacy } = settings()
      if (!isOpen && !isLegacy) return
      if (!isLegacy && !options?.isClickOut && openTarget) closestFocusable(openTarget)?.focus()
      if (preventClose?.(owner.current.props, options, getState())) return
      commit({ isOpen: false, isHidden: false, openState: null })
      onClose?.(owner.current.props, options)
    },
    toggle: (event, openState) => (fields.current.isOpen ? operations.close() : operations.open(event, openState)),
    show: () => commit({ isHidden: false }),
    hide: () => commit({ isHidden: true }),
    attachDialog(next) {
      instance = next
      const { options, props } = owner.current
      const opensAtOnce = typeof options.isOpen === 'function' ? options.isOpen(props) : options.isOpen
      if (!wasAttached && opensAtOnce) operations.open()
      wasAttached = true
      return () => {
        if (instance === next) instance = null
      }
    },
    attachAnchor(element) {
      attached = element
    },
    detachAnchor() {
      attached = null
    },
    updatePosition() {
      if (!instance || !fields.current.isOpen) return
      const anchor = findAnchor()
      if (!anchor) return console.warn(NO_ANCHOR)
      if (settings().nonSticky) return
      const position = positionAt(anchor, settings())
      const { left, top } = fields.current.position
      if (position.left !== left || position.top !== top) commit({ anchor, position })
    },
  }
  return operations
}

/** The state of one dialog, for the component that owns it. */
export function useDialogState(name = 'dialog', options: DialogOptions = {}, props: OwnerProps = {}): DialogState {
  const owner = useLatestRef<Owner>({ options, props })
  const [fields, setFields] = useState(CLOSED)
  const [dialog] = useState(() => {
    const latest = { current: CLOSED }
    const lifetime = { isMounted: true }
    const commit = (change: Partial<DialogFields>) => {
      if (!lifetime.isMounted) return
      latest.current = { ...latest.current, ...change }
      setFields(latest.current)
    }
    const getState = (): DialogState => ({ ...latest.current, ...operations, name })
    const operations = createOperations(owner, latest, commit, getState)
    return { operations, lifetime }
  })
  useEffect(() => {
    dialog.lifetime.isMounted = true
    return () => {
      dialog.lifetime.isMounted = false
    }
  }, [dialog])
  return { ...fields, ...dialog.operations, name }
}

/** Gives a component the state of a dialog of its own under the name. */
export const withDialog =
  <Name extends string>(name: Name, options: DialogOptions = {}) =>
  <Props extends object>(Component: ComponentType<Props>) =>
    function WithDialog(props: Omit<Props, Name>) {
      const dialog = useDialogState(name, options, props as OwnerProps)
      return createElement(Component, { ...props, [name]: dialog } as unknown as Props)
    }

export const withAnchor =
  <Name extends string>(name: Name) =>
  <Props extends object>(Component: ComponentType<Props>) =>
    function WithAnchor(props: Omit<Props, Name>) {
      const [holder] = useState(createAnchorHolder)
      return createElement(Component, { ...props, [name]: holder } as unknown as Props)
    }
