import { DismissableLayer } from 'radix-ui/internal'
import type { ComponentProps, ReactNode } from 'react'
import { createPortal } from 'react-dom'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { ICON_DEFINITIONS, type IconDefinition } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { Button } from '../kit/button/button'
import { ClassicTransition } from '../kit/transition/transition'
import { cx } from '../style/class-names'
import { placeBelowBars } from './bars'
import { getMessage, getMessagesList, type ToastContent, type ToastType } from './toasts-slice'

type BannerType = Exclude<ToastType, 'custom'>

/** One tint for each kind; the icon says the same to those who can't tell the colours apart. */
const BANNERS: Record<BannerType, { background: string; icon: IconDefinition }> = {
  info: { background: 'bg-ink-400', icon: ICON_DEFINITIONS.infoAlt },
  success: { background: 'bg-lime-700', icon: ICON_DEFINITIONS.tickSymbol },
  warning: { background: 'bg-orange-700', icon: ICON_DEFINITIONS.warningAlt },
  error: { background: 'bg-carmine-700', icon: ICON_DEFINITIONS.warningAlt },
}

function CloseButton({ className, ...rest }: ComponentProps<typeof Button>) {
  return (
    <Button
      size={null}
      aria-label="Close message"
      className={cx('size-6 justify-center text-white/75 hover:bg-white/15', className)}
      {...rest}
    >
      <QlIcon icon={ICON_DEFINITIONS.close} width={14} />
    </Button>
  )
}

export interface MessageContentProps extends Omit<ComponentProps<'div'>, 'children'> {
  type?: BannerType | undefined
  onClose?: (() => void) | undefined
  children?: ReactNode
}

/** A banner by itself; screens show one where a message belongs to a place. */
export function MessageContent({ type = 'info', onClose, children, className, ...rest }: MessageContentProps) {
  const banner = BANNERS[type]
  return (
    <div role="status" className={cx('flex min-h-[35px] w-full', className)} {...rest}>
      <div
        className={cx(
          'flex w-full items-center gap-2.5 rounded-md py-1.5 pr-1.5 pl-3 text-left text-sm font-medium text-white elevation-sm',
          banner.background,
        )}
      >
        <QlIcon icon={banner.icon} width={16} className="shrink-0" />
        <div className={cx('min-w-0 flex-1', !onClose && 'pr-1.5')}>{children}</div>
        {onClose && <CloseButton onClick={onClose} />}
      </div>
    </div>
  )
}

function drawContent(content: ToastContent, onClose: (() => void) | undefined): ReactNode {
  return typeof content === 'function' ? content({ onClose }) : content
}

interface MessageProps extends Omit<MessageContentProps, 'id' | 'type' | 'children' | 'onClose'> {
  id: string
  /** For a screen that has a place for this message, in which it doesn't lie over anything */
  isPlaced?: boolean
}

export function Message({ id, isPlaced = false, ...rest }: MessageProps) {
  const toast = useStoreSelector((state) => getMessage(state, id))
  if (!toast || isPlaced !== Boolean(toast.isPlaced)) return null
  const onClose = toast.onClose ?? (() => dispatch('messagesRemove', id))
  const content = drawContent(toast.children, onClose)
  if (toast.type === 'custom') return content
  return (
    <MessageContent type={toast.type} onClose={onClose} {...rest}>
      {content}
    </MessageContent>
  )
}

/**
 * The stack of toasts over every screen, newest on top. An open dialog hides the screen from assistive technology, but
 * neither live regions nor what comes to the body later.
 */
export function Messages({ className, ...rest }: ComponentProps<'div'>) {
  const ids = useStoreSelector(getMessagesList)
  if (!ids?.length) return null
  return createPortal(
    // What is open below a toast doesn't take a press on it for one beside itself, which would close it.
    <DismissableLayer.Branch
      // Anew with each message: bars that only move tell nobody.
      ref={(element) => placeBelowBars(element)}
      aria-live="polite"
      className={cx('pointer-events-none fixed inset-x-0 z-[9999] flex justify-center text-center', className)}
      {...rest}
    >
      <div className="relative z-10 max-w-[min(100%,40rem)] px-4">
        {ids.map((id) => (
          <ClassicTransition key={id} component="div" className="flex justify-center">
            <Message id={id} className="pointer-events-auto mt-2 max-w-fit" />
          </ClassicTransition>
        ))}
      </div>
    </DismissableLayer.Branch>,
    document.body,
  )
}
