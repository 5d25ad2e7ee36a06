import type { ComponentProps, MouseEvent } from 'react'
import type { DocumentKey } from '@/core/values/document-keys'
import type { KeyCommand } from '@/ui/commands/command'
import { CommandButton } from '@/ui/commands/command-button'
import { useCommand } from '@/ui/commands/use-command'
import { SharedActive } from '@/ui/kit/radio-group/shared-active'
import { cx } from '@/ui/style/class-names'

/** Whoever has clicked goes on drawing, and Space belongs to the page. Whoever came by keys goes on from here. */
export function leaveFocusToPage({ detail, currentTarget }: MouseEvent<HTMLElement>): void {
  if (detail > 0) currentTarget.blur()
}

/** The corner of a button that has more to choose */
export const MoreMark = () => (
  <span
    aria-hidden
    className="absolute right-0.5 bottom-0.5 size-0 border-3 border-transparent border-r-fore-300 border-b-fore-300"
  />
)

interface BarButtonProps extends Omit<ComponentProps<typeof CommandButton>, 'command' | 'context'> {
  readonly command: KeyCommand<{ readonly documentKey: DocumentKey }>
  readonly documentKey: DocumentKey
  /** Something else is in hand, although this is chosen. */
  readonly isMuted?: boolean | undefined
  readonly hasMenu?: boolean | undefined
}

/** One of a row in which one is chosen, inside a `SharedActive`: the plate moves there. */
export function BarButton({ command, documentKey, isMuted, hasMenu, className, children, ...rest }: BarButtonProps) {
  const { isOn = false } = useCommand(command, { documentKey })
  const hasPlate = isOn && !isMuted
  return (
    <CommandButton
      command={command}
      context={{ documentKey }}
      data-toolbar-item={isOn ? 'active' : ''}
      className={cx('relative isolate', isOn && 'bg-transparent', isMuted && 'text-fore-300', className)}
      onClickCapture={leaveFocusToPage}
      {...rest}
    >
      <SharedActive.Item
        isActive={hasPlate}
        aria-hidden
        className="pointer-events-none absolute inset-0 -z-1 rounded-md bg-back-300"
      />
      {hasMenu && <MoreMark />}
      {children}
    </CommandButton>
  )
}

/** A tool on a bar */
export function ToolButton(props: BarButtonProps) {
  const { label } = useCommand(props.command, props)
  return <BarButton aria-label={`Enable ${label} Tool`} {...props} />
}
