import {
  type ComponentProps,
  type ComponentType,
  type CSSProperties,
  createContext,
  type ElementType,
  type ReactNode,
  useContext,
  useEffect,
  useLayoutEffect,
  useMemo,
  useState,
} from 'react'
import { getState, useStoreSelector } from '@/core/store/access'
import { registerUiValue, uiSet } from '@/core/store/ui-state'
import { ClassicTransition, CssTransition } from './transition/transition'
import './backdrop.css'

export interface BackdropOptions {
  /** Lets the pointer through, unless another one that is on doesn't. */
  withoutMouseEvents?: boolean | undefined
}

interface BackdropSwitch {
  activateBackdrop: (options: BackdropOptions) => void
  deactivateBackdrop: (options: BackdropOptions) => void
}

const BackdropContext = createContext<BackdropSwitch | null>(null)

function BaseBackdrop({ style }: { style?: CSSProperties | undefined }) {
  return (
    <ClassicTransition
      component="div"
      name="fade"
      style={{ position: 'fixed', inset: 0, zIndex: 41, background: 'rgba(0,0,0,0.666)', ...style }}
    />
  )
}

export interface ClassicBackdropProps {
  children?: ReactNode
  backdropStyle?: CSSProperties
  /** Drawn around children and layer, with the other props */
  component?: ElementType
  backdropComponent?: ComponentType<{ style?: CSSProperties | undefined }>
  [prop: string]: unknown
}

/** Darkens the window while anything inside has switched it on. */
export function ClassicBackdrop({
  children,
  backdropStyle,
  component: Component,
  backdropComponent: Layer = BaseBackdrop,
  ...rest
}: ClassicBackdropProps) {
  const [active, setActive] = useState<readonly BackdropOptions[]>([])
  const backdrop = useMemo(
    (): BackdropSwitch => ({
      activateBackdrop: (options) => setActive((current) => [...current, options]),
      deactivateBackdrop: (options) => setActive((current) => current.filter((other) => other !== options)),
    }),
    [],
  )
  const pointerEvents = active.every(({ withoutMouseEvents }) => withoutMouseEvents) ? 'none' : undefined
  const content = (
    <>
      {children}
      {active.length > 0 && <Layer style={{ pointerEvents, ...backdropStyle }} />}
    </>
  )
  return (
    <BackdropContext value={backdrop}>
      {Component ? <Component {...rest}>{content}</Component> : content}
    </BackdropContext>
  )
}
ClassicBackdrop.displayName = 'Backdrop'

/** Keeps the nearest backdrop on while the component that calls it is mounted. */
export function useClassicBackdrop({ withoutMouseEvents }: BackdropOptions = {}): void {
  const backdrop = useContext(BackdropContext)
  useLayoutEffect(() => {
    if (!backdrop) console.warn('Backdrop not activated because no backdrop was found in the context')
    const options = { withoutMouseEvents }
    backdrop?.activateBackdrop(options)
    return () => backdrop?.deactivateBackdrop(options)
  }, [backdrop, withoutMouseEvents])
}

ClassicBackdrop.Fragment = function BackdropFragment({
  children,
  ...options
}: BackdropOptions & { children?: ReactNode }) {
  useClassicBackdrop(options)
  return children
}
ClassicBackdrop.whileMounted = <Props extends object>(Component: ComponentType<Props>) =>
  function WithBackdrop(props: Props) {
    useClassicBackdrop()
    return <Component {...props} />
  }

/** The backdrop that any component may switch on, wherever it is. Empty but for `isActive` when it is off. */
interface UiBackdropState {
  isActive: boolean
  /** Lets the pointer through */
  withoutMouseEvents?: boolean | undefined
  customStyle?: CSSProperties | undefined
}

declare module '@/core/store/ui-state' {
  interface UiState {
    backdrop?: UiBackdropState
  }
}

registerUiValue('backdrop', undefined, { persist: false, reach: 'window' })

function UiBackdrop({
  backdropStyle,
  children,
  style: _fixed,
  ...rest
}: ComponentProps<'div'> & { backdropStyle?: CSSProperties }) {
  const backdrop = useStoreSelector((state) => state.ui.backdrop)
  return (
    <>
      <div {...rest} style={{ width: '100%', height: '100%', overflow: 'hidden' }}>
        {children}
      </div>
      {backdrop?.isActive && (
        <CssTransition
          wrap
          custom="ui-backdrop"
          className="ui-backdrop"
          style={{
            pointerEvents: backdrop.withoutMouseEvents ? 'none' : undefined,
            ...backdropStyle,
            ...backdrop.customStyle,
          }}
        />
      )}
    </>
  )
}

interface UiBackdropOptions extends BackdropOptions {
  backdropStyle?: CSSProperties | undefined
}

/** The first that switches the backdrop on owns it: when that one goes, the backdrop goes. */
function useUiBackdrop({ withoutMouseEvents, backdropStyle }: UiBackdropOptions): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the options hold from the moment it is switched on.
  useEffect(() => {
    if (getState().ui.backdrop?.isActive) return
    uiSet('backdrop', { isActive: true, withoutMouseEvents, customStyle: backdropStyle })
    return () => uiSet('backdrop', { isActive: false })
  }, [])
}

UiBackdrop.Fragment = function UiBackdropFragment({
  children,
  ...options
}: UiBackdropOptions & { children?: ReactNode }) {
  useUiBackdrop(options)
  return children
}
UiBackdrop.whileMounted = <Props extends UiBackdropOptions>(Component: ComponentType<Props>) =>
  function WithUiBackdrop(props: Props) {
    useUiBackdrop(props)
    return <Component {...props} />
  }
