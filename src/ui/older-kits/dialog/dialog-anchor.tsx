import {
  createElement,
  type ElementType,
  type ReactNode,
  type Ref,
  type SyntheticEvent,
  useContext,
  useLayoutEffect,
  useRef,
} from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { DialogContext } from './dialog-provider'
import type { AnchorHolder, DialogState } from './dialog-state'

interface AnchorProps {
  dialog?: DialogState | undefined
  anchor?: AnchorHolder | undefined
  render?: (props: object) => ReactNode
  component?: ElementType
  innerComponent?: ElementType
  ref?: Ref<HTMLElement>
  children?: ReactNode
  [prop: string]: unknown
}

/** The element beside which the dialog is placed */
export function DialogAnchor({ dialog, anchor, render, component = 'div', innerComponent, ref, ...rest }: AnchorProps) {
  const element = useRef<HTMLElement>(null)
  const attach = dialog?.attachAnchor ?? anchor?.attach
  const detach = dialog?.detachAnchor ?? anchor?.detach
  useLayoutEffect(() => {
    if (!attach) console.warn('Anchor with no dialog or anchor')
    if (element.current) attach?.(element.current)
    return detach
  }, [attach, detach])
  const props = {
    ...rest,
    ref: useMergedRefs(element, ref),
    ...(typeof component !== 'string' && { dialog }),
    ...(innerComponent && { component: innerComponent }),
  }
  return render ? render(props) : createElement(component, props)
}

interface ToggleProps {
  dialog?: DialogState | undefined
  /** What is pressed */
  component: ElementType
  innerComponent?: ElementType
  isAnchor?: boolean
  withLongPress?: boolean
  dialogState?: () => unknown
  disabled?: boolean
  onPress?: ((event: never) => unknown) | undefined
  onLongPress?: ((event: never) => unknown) | undefined
  [prop: string]: unknown
}

export function DialogToggle({
  dialog: given,
  component,
  innerComponent,
  isAnchor = false,
  withLongPress = false,
  dialogState,
  openDialog: _open,
  passToggleDialog: _pass,
  blockEventBubbling: _block,
  ...rest
}: ToggleProps) {
  const provided = useContext(DialogContext)
  const dialog = given ?? provided ?? undefined
  const handlerName = withLongPress ? 'onLongPress' : 'onPress'
  function toggle(event: SyntheticEvent) {
    if (!rest.disabled) dialog?.toggle(event, dialogState?.())
    return rest[handlerName]?.(event as never)
  }
  const props = { ...rest, [handlerName]: toggle, ...(innerComponent && { component: innerComponent }) }
  return isAnchor ? <DialogAnchor {...props} dialog={dialog} component={component} /> : createElement(component, props)
}
