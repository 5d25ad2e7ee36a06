import {
  type ComponentProps,
  type ComponentType,
  createElement,
  type ElementType,
  type FunctionComponent,
  useRef,
} from 'react'
import { shallowEqualObjects } from '@/core/values/records'
import { type ClassList, cx as joinClasses } from '../../style/class-names'
import { BUTTON_VARIANTS, type ButtonVariantProps, type ButtonVariants, buttonClassName } from './looks'

interface OwnProps extends ButtonVariantProps {
  /** The element to draw; each of the ready-made components has its own. */
  as?: ElementType
  /** Further classes, or a function that makes them from the variants. */
  cx?: ClassList | ((variants: ButtonVariants) => ClassList)
  /** The native size attribute: `size` is the variant. */
  elementSize?: number
}

/** Props of an element that is drawn like a button. */
export type InteractiveProps<T extends ElementType> = Omit<ComponentProps<T>, keyof OwnProps> & OwnProps

function useButtonClassName(variants: ButtonVariants): string {
  const last = useRef<{ variants: ButtonVariants; className: string }>(undefined)
  if (!last.current || !shallowEqualObjects(last.current.variants, variants)) {
    last.current = { variants, className: buttonClassName(variants) }
  }
  return last.current.className
}

/** Whatever can be pressed, typed into or focused: draws it by its variants. */
export function Interactive({ as = 'div', cx, elementSize, className, ...others }: OwnProps & { className?: string }) {
  const [rest, variants] = BUTTON_VARIANTS(others)
  const own = useButtonClassName(variants)
  return createElement(variants.inert ? 'div' : as, {
    ...rest,
    ...(elementSize !== undefined && { size: elementSize }),
    disabled: variants.disabled,
    className: joinClasses(own, typeof cx === 'function' ? cx(variants) : cx, className),
  })
}

function makeInteractive<T extends ElementType>(type: T) {
  const name = typeof type === 'string' ? type : ((type as ComponentType).displayName ?? 'Unknown')
  const draw: FunctionComponent<InteractiveProps<T>> = (props) => <Interactive as={type} {...props} />
  return Object.assign(draw, { displayName: `Interactive(${name})` })
}

export const InteractiveInput = makeInteractive('input')
export const InteractiveDiv = makeInteractive('div')
export const InteractiveLink = makeInteractive('a')
/** @public */
export const InteractiveButton = makeInteractive('button')
export const InteractiveTextarea = makeInteractive('textarea')
/** @public */
export const InteractiveLabel = makeInteractive('label')
