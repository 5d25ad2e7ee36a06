import { Tooltip as Primitive } from 'radix-ui'
import { type ComponentProps, createContext, type FocusEvent, type ReactNode, use } from 'react'
import { cx } from '../style/class-names'
import type { ThemeName } from '../style/style-values'
import { useAppRoot } from './app-root'
import { useThemeClass } from './theme-class'

const DELAY_MS = 300

const InGroup = createContext(false)

/** Once one tooltip has shown, its neighbours in the group show at once. */
export function TooltipGroup({ children }: { children?: ReactNode }) {
  return (
    <Primitive.Provider delayDuration={DELAY_MS}>
      <InGroup value={true}>{children}</InGroup>
    </Primitive.Provider>
  )
}

const SIZES = { xs: 'px-1.5 py-1 text-xs', sm: 'px-2 py-1 text-sm', md: 'px-3 py-1.5', lg: '' } as const

type RootProps = Pick<
  ComponentProps<typeof Primitive.Root>,
  'open' | 'defaultOpen' | 'onOpenChange' | 'delayDuration' | 'disableHoverableContent'
>
type PlacementProps = Pick<
  ComponentProps<typeof Primitive.Content>,
  'side' | 'align' | 'sideOffset' | 'collisionPadding'
>

interface PopupProps extends PlacementProps {
  content?: ReactNode
  size?: keyof typeof SIZES
  popupClassName?: string
  contentClassName?: string
  arrowClassName?: string
  mode?: ThemeName
}

export interface TooltipProps extends RootProps, PopupProps, Omit<ComponentProps<typeof Primitive.Trigger>, 'content'> {
  portal?: boolean
}

/** How many frames the layers below may need until they listen to keys again */
const FRAMES = 10

/** An open tooltip takes Escape for itself, though the key is meant for the window or menu in which it stands. */
function passOnEscape(event: KeyboardEvent, frames = FRAMES): void {
  const { target } = event
  if (frames === 0 || !(target instanceof Element) || target.closest('[data-takes-escape]')) return
  requestAnimationFrame(() => {
    // Only layers hear it: they listen at the document, before the key reaches anything else.
    const { key, code, keyCode } = event
    const isTaken = !target.dispatchEvent(new KeyboardEvent(event.type, { key, code, keyCode, cancelable: true }))
    if (!isTaken) passOnEscape(event, frames - 1)
  })
}

function TooltipPopup({
  content,
  size = 'md',
  popupClassName,
  contentClassName,
  arrowClassName,
  mode,
  ...placement
}: PopupProps) {
  const theme = useThemeClass(mode)
  return (
    <Primitive.Content
      {...placement}
      onEscapeKeyDown={(event) => passOnEscape(event)}
      className={cx('z-[1000]', theme, popupClassName)}
    >
      <div
        data-tooltip=""
        className={cx(
          'bg-back-100 text-fore-100 min-h-fit overflow-hidden rounded-xl shadow-md',
          'max-h-[calc(var(--radix-tooltip-content-available-height)-16px)]',
          'max-w-[min(24rem,var(--radix-tooltip-content-available-width)-16px)]',
          theme,
        )}
      >
        <div
          className={cx(
            'rounded-xl border border-shade-100 font-semibold dark:border-shade-200',
            SIZES[size],
            contentClassName,
          )}
        >
          {content}
        </div>
      </div>
      <Primitive.Arrow asChild width={14} height={8}>
        <div
          className={cx(
            'size-2 -m-[4px] rotate-[225deg] border-l border-t border-shade-100 dark:border-shade-200 bg-back',
            arrowClassName,
          )}
        />
      </Primitive.Arrow>
    </Primitive.Content>
  )
}

/** Whoever closes a menu with the pointer hasn't asked what its button is. */
function openForKeysOnly(event: FocusEvent<HTMLElement>): void {
  if (!event.currentTarget.matches(':focus-visible')) event.preventDefault()
}

export function Tooltip({
  content,
  open,
  defaultOpen,
  onOpenChange,
  delayDuration = DELAY_MS,
  disableHoverableContent,
  side,
  align,
  sideOffset = 8,
  collisionPadding,
  size,
  popupClassName,
  contentClassName,
  arrowClassName,
  mode,
  portal = true,
  asChild = true,
  children,
  ...trigger
}: TooltipProps) {
  const isGrouped = use(InGroup)
  const appRoot = useAppRoot()
  const popup = Boolean(content) && (
    <TooltipPopup
      {...{ content, side, align, sideOffset, collisionPadding, size }}
      {...{ popupClassName, contentClassName, arrowClassName, mode }}
    />
  )
  const root = (
    <Primitive.Root {...{ open, defaultOpen, onOpenChange, delayDuration, disableHoverableContent }}>
      <Primitive.Trigger asChild={asChild} onFocus={openForKeysOnly} {...trigger}>
        {children}
      </Primitive.Trigger>
      {popup && portal ? <Primitive.Portal container={appRoot}>{popup}</Primitive.Portal> : popup}
    </Primitive.Root>
  )
  return isGrouped ? root : <Primitive.Provider>{root}</Primitive.Provider>
}
