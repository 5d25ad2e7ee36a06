import {
  type ComponentProps,
  type ComponentType,
  createContext,
  createElement,
  type ElementType,
  type ReactNode,
  useContext,
  useState,
} from 'react'
import { type Enhancer, type With, withFields } from '../../style/enhancer'
import { type DialogState, useDialogState } from './dialog-state'

/** The state of the dialog that the components inside open and close */
export const DialogContext = createContext<DialogState | null>(null)
/** Where dialogs are rendered */
export const DialogRootContext = createContext<HTMLElement | null>(null)

interface ProviderProps {
  dialog?: DialogState | undefined
  children?: ReactNode
}

function OwnProvider({ children }: ProviderProps) {
  return <DialogContext value={useDialogState()}>{children}</DialogContext>
}

/** Gives a dialog's state to everything inside: the one given, or one of its own. */
export function DialogProvider({ dialog, children }: ProviderProps) {
  return dialog ? <DialogContext value={dialog}>{children}</DialogContext> : <OwnProvider>{children}</OwnProvider>
}

/** Fills a prop from the nearest provider when the caller left it out. */
export function dialogFromProvider<P extends object, Name extends string>(
  name: Name,
): Enhancer<P, With<P, Record<Name, DialogState | null>>> {
  return (props) => {
    const provided = useContext(DialogContext)
    return withFields(props, { [name]: (props as Record<string, unknown>)[name] ?? provided })
  }
}

/** Dialogs below are rendered into its element. */
export function DialogRootProvider({
  component = 'div',
  children,
  ...rest
}: ComponentProps<'div'> & { component?: ElementType | ComponentType }) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  return createElement(
    component as ElementType,
    { ...rest, ref: setElement },
    <DialogRootContext value={element}>{children}</DialogRootContext>,
  )
}
