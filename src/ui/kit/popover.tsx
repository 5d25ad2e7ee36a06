import { Popover as Primitive } from 'radix-ui'
import {
  type ComponentProps,
  createContext,
  type MouseEvent,
  type ReactElement,
  type ReactNode,
  use,
  useEffect,
  useId,
  useState,
} from 'react'
import { UnexpectedError } from '@/core/errors'
import { useMergedRefs } from '@/core/hooks/refs'
import { useControllableState } from '@/core/hooks/state'
import { cx } from '../style/class-names'
import type { ThemeName } from '../style/style-values'
import { openPopovers, useClosingPress } from './annotation-blocks'
import { useAppRoot } from './app-root'
import { Button } from './button/button'
import { leaveEscapeToEditors } from './dialog/escape'
import { useThemeClass } from './theme-class'

interface PopoverRootProps extends ComponentProps<typeof Primitive.Root> {
  /** It is open, but out of the way: the pages can be worked on. */
  isHidden?: boolean
}

function PopoverRoot({ isHidden, ...rest }: PopoverRootProps) {
  return <Primitive.Root {...rest} onOpenChange={useClosingPress(rest, isHidden, openPopovers)} />
}

export interface PopoverContentProps extends ComponentProps<typeof Primitive.Content> {
  mode?: ThemeName
  container?: HTMLElement | null
}

const triggerOf = ({ id }: HTMLElement) => document.querySelector(`[aria-controls="${CSS.escape(id)}"]`)

/** A popover is named like the button that opens it, unless it says more. */
function nameByTrigger(popover: HTMLElement | null): void {
  if (!popover || popover.ariaLabel || popover.hasAttribute('aria-labelledby')) return
  const trigger = triggerOf(popover)
  popover.ariaLabel = trigger?.ariaLabel || trigger?.textContent || null
}

/** A keyboard on the screen makes the window lower. What is written into then follows its trigger back into view. */
function useRoomForKeyboard(popover: HTMLElement | null): void {
  useEffect(() => {
    if (!popover) return
    const follow = () => {
      if (popover.contains(document.activeElement)) triggerOf(popover)?.scrollIntoView({ block: 'nearest' })
    }
    window.addEventListener('resize', follow)
    return () => window.removeEventListener('resize', follow)
  }, [popover])
}

function PopoverContent({
  align = 'center',
  sideOffset = 4,
  mode,
  container,
  className,
  onEscapeKeyDown,
  onCloseAutoFocus,
  ref,
  ...rest
}: PopoverContentProps) {
  const theme = useThemeClass(mode)
  const appRoot = useAppRoot()
  const [popover, setPopover] = useState<HTMLElement | null>(null)
  useRoomForKeyboard(popover)
  return (
    <Primitive.Portal container={container ?? appRoot}>
      <div className={cx('contents', theme)}>
        <Primitive.Content
          ref={useMergedRefs(nameByTrigger, setPopover, ref)}
          align={align}
          sideOffset={sideOffset}
          collisionPadding={8}
          onEscapeKeyDown={leaveEscapeToEditors(onEscapeKeyDown)}
          onCloseAutoFocus={(event) => {
            onCloseAutoFocus?.(event)
            // A dialog that was opened from it has the keys by now.
            if (document.activeElement !== document.body) event.preventDefault()
          }}
          className={cx(
            'z-[1000] overflow-auto max-h-(--radix-popover-content-available-height)',
            'max-w-(--radix-popover-content-available-width)',
            'text-fore-100 bg-back-100 border-fore-500 rounded-md border shadow-md focus:outline-none',
            'duration-100 ease-linear data-[state=open]:animate-in data-[state=closed]:animate-out',
            'data-[state=open]:fade-in-0 data-[state=closed]:fade-out-0',
            'data-[side=bottom]:slide-in-from-bottom-2 data-[side=left]:slide-in-from-left-2',
            'data-[side=right]:slide-in-from-right-2 data-[side=top]:slide-in-from-top-2',
            // The arrow must not count as content, or every popover could be scrolled by its width.
            'has-[.popover-arrow]:overflow-visible [&>span:has(.popover-arrow)]:[contain:layout]',
            className,
          )}
          {...rest}
        />
      </div>
    </Primitive.Portal>
  )
}
PopoverContent.displayName = 'PopoverContent'

interface PopoverArrowProps extends Omit<ComponentProps<typeof Primitive.Arrow>, 'width' | 'height'> {
  width?: number
  height?: number
}

/** Half a diamond that continues the content's border. */
function PopoverArrow({ width = 8, height = 8, children, ...rest }: PopoverArrowProps) {
  return (
    <Primitive.Arrow asChild width={width} height={height} {...rest}>
      {children ?? (
        <div
          className="popover-arrow bg-back border-fore-500 -m-[4px] rotate-[225deg] border-l border-t"
          style={{ width, height }}
        />
      )}
    </Primitive.Arrow>
  )
}
PopoverArrow.displayName = 'PopoverArrow'

export const Popover = {
  Root: PopoverRoot,
  Trigger: Primitive.Trigger,
  Anchor: Primitive.Anchor,
  Close: Primitive.Close,
  Content: PopoverContent,
  Arrow: PopoverArrow,
}

type ClickHandler = (event: MouseEvent<HTMLButtonElement>) => unknown

const ConfirmContext = createContext<{ onConfirm?: ClickHandler } | null>(null)

interface PopConfirmRootProps extends Omit<PopoverContentProps, 'title'> {
  title?: ReactNode
  description?: ReactNode
  onConfirm?: ClickHandler
  onCancel?: ClickHandler
  confirmText?: ReactNode
  cancelText?: ReactNode
  modal?: boolean
  open?: boolean
  defaultOpen?: boolean
  onOpenChange?: (open: boolean) => void
  /** Normally the trigger. */
  children?: ReactNode
}

function PopConfirmRoot({
  title,
  description,
  onConfirm,
  onCancel,
  confirmText = 'Confirm',
  cancelText = 'Cancel',
  modal = true,
  open,
  defaultOpen = false,
  onOpenChange,
  className,
  children,
  ...rest
}: PopConfirmRootProps) {
  const [isOpen, setOpen] = useControllableState(onOpenChange, open ?? defaultOpen, open !== undefined, 'PopConfirm')
  const id = useId()
  const answer = (handler: ClickHandler | undefined): ClickHandler => {
    return (event) => {
      const result = handler?.(event)
      setOpen(false)
      return result
    }
  }
  return (
    <ConfirmContext value={{ onConfirm }}>
      <PopoverRoot open={isOpen} onOpenChange={setOpen} modal={modal}>
        {children}
        <PopoverContent
          aria-labelledby={`${id}title`}
          aria-describedby={description ? `${id}text` : undefined}
          className={cx('bg-back-200 max-w-80 p-4 pb-3', className)}
          {...rest}
        >
          <h3 id={`${id}title`} className="text-base font-semibold">
            {title}
          </h3>
          {description && (
            <p id={`${id}text`} className="text-fore-200 mt-1 text-sm">
              {description}
            </p>
          )}
          <div className="mt-3 flex justify-end gap-2">
            <Button
              cta
              type="button"
              shape="pill"
              size="sm"
              className="min-h-7 px-3 py-0.5 text-sm hover:bg-shade-200"
              onClick={answer(onCancel)}
            >
              {cancelText}
            </Button>
            <Button
              cta
              type="button"
              color="danger"
              variant="plain"
              shape="pill"
              size="sm"
              className="min-h-7 px-3 py-0.5 text-sm"
              onClick={answer(onConfirm)}
            >
              {confirmText}
            </Button>
          </div>
          <PopoverArrow />
        </PopoverContent>
      </PopoverRoot>
    </ConfirmContext>
  )
}

interface PopConfirmTriggerProps extends Omit<ComponentProps<typeof Primitive.Trigger>, 'onClick'> {
  /** There is nothing to warn about: the click itself confirms. */
  skipConfirm?: boolean
  onClick?: ClickHandler
}

function PopConfirmTrigger({ skipConfirm, onClick, ...rest }: PopConfirmTriggerProps) {
  const root = use(ConfirmContext)
  if (!root) throw new UnexpectedError('Popover sub-components must be used within a Popover.Root')
  const click: ClickHandler = (event) => {
    onClick?.(event)
    if (!skipConfirm) return
    event.preventDefault()
    return root.onConfirm?.(event)
  }
  return <Primitive.Trigger asChild onClick={click} {...rest} />
}

interface PopConfirmProps extends Omit<PopConfirmRootProps, 'onClick'> {
  skipConfirm?: boolean
  onClick?: ClickHandler
  /** The control that asks. */
  children: ReactElement
}

function PopConfirmAssembly({ skipConfirm, onClick, children, ...rest }: PopConfirmProps) {
  return (
    <PopConfirmRoot {...rest}>
      <PopConfirmTrigger skipConfirm={skipConfirm} onClick={onClick}>
        {children}
      </PopConfirmTrigger>
    </PopConfirmRoot>
  )
}

/** Asks a short question beside the control that was pressed. */
export const PopConfirm = Object.assign(PopConfirmAssembly, {
  displayName: 'PopConfirm',
  Root: Object.assign(PopConfirmRoot, { displayName: 'PopConfirm.Root' }),
  Trigger: Object.assign(PopConfirmTrigger, { displayName: 'PopConfirm.Trigger' }),
})
