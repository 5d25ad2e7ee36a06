import { Slot } from 'radix-ui'
import { type ElementType, Fragment, type MouseEvent } from 'react'
import { isVoidElement } from '@/core/hooks/refs'
import { cx } from '../../style/class-names'
import { Loading } from '../loading'
import { Interactive, type InteractiveProps } from './interactive'
import { usePress } from './press'

type ClickHandler = (event: MouseEvent<HTMLButtonElement>) => unknown

export interface ButtonProps extends Omit<InteractiveProps<'button'>, 'onClick'> {
  /** The child element becomes the button. */
  asChild?: boolean
  /** While a promise that it returns is pending, the button shows a spinner and takes no further click. */
  onClick?: ClickHandler
}

function resolveSlotComponent({
  asChild,
  fallbackComp,
}: {
  asChild?: boolean
  fallbackComp: ElementType
}): ElementType {
  return asChild ? Slot.Root : fallbackComp
}

function LoadingOverlay({ isPlain }: { isPlain: boolean }) {
  return (
    <div
      className={cx(
        'absolute inset-0 flex items-center justify-center rounded-[inherit] border-inherit',
        isPlain ? 'bg-inherit' : 'bg-back',
      )}
    >
      <Loading />
    </div>
  )
}

export function Button({ as = 'button', asChild, disabled, inert, loading, onClick, children, ...rest }: ButtonProps) {
  const { press, isPending } = usePress({ onPress: onClick, disabled, inert })
  const isLoading = isPending || loading
  const overlay = isLoading && <LoadingOverlay isPlain={Boolean(rest.plain) || rest.variant === 'plain'} />
  // A slot looks for its child among its direct children.
  const content = asChild ? (
    [<Slot.Slottable key="child">{children}</Slot.Slottable>, overlay && <Fragment key="overlay">{overlay}</Fragment>]
  ) : (
    <>
      {children}
      {overlay}
    </>
  )
  const props = {
    type: 'button',
    ...rest,
    disabled,
    inert,
    loading: isLoading,
    onClick: press,
    'aria-busy': isLoading || undefined,
    ...(!isVoidElement(as) && { children: content }),
  } as InteractiveProps<'button'>
  return <Interactive as={resolveSlotComponent({ asChild, fallbackComp: as })} {...props} />
}
