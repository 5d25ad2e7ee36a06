import { Dialog as Primitive } from 'radix-ui'
import {
  type ComponentProps,
  type MouseEventHandler,
  type PointerEventHandler,
  type ReactNode,
  useRef,
  useState,
} from 'react'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import type { ThemeName } from '../../style/style-values'
import { defineVariants, type VariantProps } from '../../style/variants'
import { useAppRoot } from '../app-root'
import { Button, type ButtonProps } from '../button/button'
import { useThemeClass } from '../theme-class'
import { leaveEscapeToEditors } from './escape'
import { useFocusReturn } from './focus-return'

const sizeConfiguration = {
  config: { size: ['unset', 'sm', 'md', 'lg', 'xl'] },
  defaults: { size: 'unset' },
} as const
const parseSize = defineVariants(sizeConfiguration)

// The room that the window leaves, and beside it what the content needs.
const SIZES = {
  unset: 'max-h-[calc(100dvh-2rem)] max-w-[calc(100%-2rem)]',
  sm: 'max-h-[80dvh] max-w-[min(80dvw,650px)] lg:w-[650px]',
  md: 'max-h-[80dvh] min-h-[min(80dvh,620px)] max-w-[min(850px,100%-2rem)] lg:w-[800px]',
  lg: 'max-h-[80dvh] min-h-[min(80dvh,620px)] max-w-[min(850px,100%-2rem)] lg:max-w-[calc(100%-2rem)] lg:w-[1000px]',
  xl: 'max-h-[95dvh] max-w-[min(95dvw,100%-2rem)]',
} as const

export const OVERLAY_MOTION =
  'duration-200 data-[state=open]:animate-in data-[state=open]:fade-in-0 data-[state=closed]:animate-out data-[state=closed]:fade-out-0'
export const BODY_MOTION = [
  OVERLAY_MOTION,
  'data-[state=open]:zoom-in-98 data-[state=open]:slide-in-from-bottom-[1%]',
  'data-[state=closed]:zoom-out-98 data-[state=closed]:slide-out-to-bottom-[1%]',
  // The second half of a double click would do all of it again.
  'data-[state=closed]:!pointer-events-none',
]
export const CENTRED = 'fixed inset-0 m-auto h-fit w-fit z-[1000] flex flex-col min-w-32'

export interface DialogContentProps
  extends ComponentProps<typeof Primitive.Content>,
    VariantProps<typeof sizeConfiguration> {
  /** False keeps the dialog open whatever is pressed outside it. */
  focusTrap?: boolean
  onOverlayClick?: MouseEventHandler<HTMLDivElement>
  onOverlayPointerDown?: PointerEventHandler<HTMLDivElement>
  contrastBackground?: boolean
  withBorder?: boolean
  withShadow?: boolean
  fullscreen?: boolean
  mode?: ThemeName
  overlayClassName?: string
}

const stay = (event: Pick<Event, 'preventDefault'>) => event.preventDefault()

/** Many people press every button twice, and the second press hits what lies around the dialog that the first one opened. */
const SECOND_PRESS_MS = 500

/** Keeps a dialog from closing, and from losing the focus, by a press outside while it is new. */
function useStayAtFirst() {
  const openedAt = useRef(0)
  const [ref] = useState(() => (overlay: Element | null) => {
    if (overlay) openedAt.current = performance.now()
  })
  return {
    ref,
    stayAtFirst: (event: Pick<Event, 'preventDefault'>) =>
      void (performance.now() - openedAt.current < SECOND_PRESS_MS && stay(event)),
  }
}

export function DialogContent(props: DialogContentProps) {
  const [
    {
      focusTrap = true,
      onOverlayClick,
      onOverlayPointerDown,
      contrastBackground = true,
      withBorder = true,
      withShadow = true,
      fullscreen = false,
      mode,
      overlayClassName,
      className,
      children,
      onCloseAutoFocus,
      onEscapeKeyDown,
      ...rest
    },
    { size },
  ] = parseSize(props)
  const theme = useThemeClass(mode)
  const container = useAppRoot()
  const focus = useFocusReturn(onCloseAutoFocus)
  const { ref: overlayRef, stayAtFirst } = useStayAtFirst()
  return (
    <Primitive.Portal container={container}>
      <Primitive.Overlay
        ref={overlayRef}
        data-overlay=""
        onClick={onOverlayClick}
        onPointerDown={onOverlayPointerDown}
        onMouseDown={stayAtFirst}
        className={cx(
          'fixed inset-0 z-[1000] bg-shade-900/70 dark:bg-black/75',
          OVERLAY_MOTION,
          theme,
          overlayClassName,
        )}
      />
      <Primitive.Content
        onPointerDownOutside={stayAtFirst}
        {...(!focusTrap && { onInteractOutside: stay })}
        {...rest}
        onCloseAutoFocus={focus.onCloseAutoFocus}
        onEscapeKeyDown={leaveEscapeToEditors(onEscapeKeyDown)}
        className={cx(
          theme,
          CENTRED,
          BODY_MOTION,
          'text-fore-100 overflow-x-hidden overflow-y-auto rounded-2xl focus:outline-none',
          fullscreen ? 'h-full w-full max-w-none rounded-none' : SIZES[size ?? 'unset'],
          contrastBackground && 'bg-back-100',
          withBorder && 'border border-shade-100',
          withShadow && 'elevation-xl',
          className,
        )}
      >
        {focus.note}
        {children}
      </Primitive.Content>
    </Primitive.Portal>
  )
}
DialogContent.displayName = 'DialogContent'

function Title({ className, ...rest }: ComponentProps<typeof Primitive.Title>) {
  return <Primitive.Title className={cx('text-fore-100 text-xl font-semibold', className)} {...rest} />
}

interface CloseProps extends Omit<ButtonProps, 'size'> {
  size?: 'md' | 'lg'
  padding?: 'padded' | 'unpadded'
}

function Close({ size = 'md', padding: _padding, className, ...rest }: CloseProps) {
  return (
    <Primitive.Close asChild>
      <Button
        aria-label="Close"
        size={size}
        className={cx('size-8 min-h-0 justify-center p-0', size === 'lg' ? 'text-2xl' : 'text-xl', className)}
        {...rest}
      >
        <QlIcon icon={ICON_DEFINITIONS.close} className="text-fore-300" />
      </Button>
    </Primitive.Close>
  )
}

function Header({ title, className, ...rest }: Omit<ComponentProps<'div'>, 'title'> & { title?: ReactNode }) {
  return (
    <div
      className={cx('bg-back-200 flex w-full shrink-0 items-center justify-between gap-3 px-4 py-1.5', className)}
      {...rest}
    >
      <div className="min-w-0">{title}</div>
      <Close className="-mr-2.5" />
    </div>
  )
}

const columnConfiguration = {
  config: {
    collapse: ['uncollapsible', 'collapseLeft', 'collapseRight'],
    color: ['contrast', 'primary', 'secondary'],
  },
  defaults: { collapse: 'uncollapsible' },
} as const
const parseColumn = defineVariants(columnConfiguration)

const COLUMN_COLORS = {
  primary: 'bg-white dark:bg-back-100',
  secondary: 'bg-back-100 dark:bg-back-200',
}

type ColumnProps = Omit<ComponentProps<'div'>, 'color'> & VariantProps<typeof columnConfiguration>

/** On a phone one column shows, nearly as wide as the screen: the other one's `collapse` names it. */
function Column({ side, ...props }: ColumnProps & { side: 'left' | 'right' }) {
  const [{ className, ...rest }, { collapse, color = side === 'left' ? 'contrast' : 'secondary' }] = parseColumn(props)
  const contrast = side === 'left' ? 'bg-back-200' : 'bg-back-100 dark:bg-back-300'
  const isHidden = collapse === (side === 'left' ? 'collapseLeft' : 'collapseRight')
  return (
    <div
      className={cx(
        'flex flex-col',
        side === 'left' ? 'shrink-0' : 'min-w-0 flex-1',
        collapse !== 'uncollapsible' && 'max-sm:w-[90vw]',
        isHidden && 'max-sm:hidden',
        !color || color === 'contrast' ? contrast : COLUMN_COLORS[color],
        className,
      )}
      {...rest}
    />
  )
}

export const Dialog = {
  Root: Primitive.Root,
  Trigger: Primitive.Trigger,
  Content: DialogContent,
  Title,
  Description: Primitive.Description,
  Close,
  CloseButton: (props: ButtonProps) => (
    <Primitive.Close asChild>
      <Button cta {...props} />
    </Primitive.Close>
  ),
  Button: (props: ButtonProps) => (
    <Primitive.Trigger asChild>
      <Button cta {...props} />
    </Primitive.Trigger>
  ),
  Header,
  SplitContent: ({ className, ...rest }: DialogContentProps) => (
    <DialogContent className={cx('flex-row', className)} {...rest} />
  ),
  ContentLeft: (props: ColumnProps) => <Column side="left" {...props} />,
  ContentRight: (props: ColumnProps) => <Column side="right" {...props} />,
}
