import { type ComponentProps, useRef } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { cx } from '@/ui/style/class-names'
import { useFloatingControls } from '../toolbars/floating-grid/use-floating-controls'

/** Where things can float over the pages */
const PLACES = {
  top: 'col-span-3 col-start-1 row-start-1 flex-col items-center',
  'top-right': 'col-start-3 row-start-1 justify-end self-start',
  left: 'col-start-1 row-start-2 mb-2.5 items-end',
  'bottom-left': 'col-start-1 row-start-3 items-end',
  bottom: 'col-start-2 row-start-3 flex-col items-center justify-end',
  'bottom-right': 'col-start-3 row-start-3 flex-col-reverse items-end',
} as const

interface FloatingSlotProps extends ComponentProps<'div'> {
  readonly name: keyof typeof PLACES
}

/** What stands here takes the pointer itself; beside it, the pages do. */
export function FloatingSlot({ name, className, ref, ...rest }: FloatingSlotProps) {
  const slot = useRef<HTMLDivElement>(null)
  useFloatingControls(slot)
  return (
    <div
      ref={useMergedRefs(slot, ref)}
      data-floating-slot={name}
      className={cx('flex min-w-0 gap-2', PLACES[name], className)}
      {...rest}
    />
  )
}

/** Keeps what floats over the pages apart from each other. */
export const FloatingGrid = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div
    data-floating-grid
    className={cx(
      'relative grid min-h-0 flex-1 grid-cols-[1fr_auto_1fr] grid-rows-[auto_minmax(0,1fr)_auto] p-2.5',
      // Clear of the toolbar with the favourites
      'transition-[padding] duration-200 has-data-[toolbar-place=rightDock]:pr-12 has-data-[toolbar-place=top]:pt-14.5',
      // Below the strip that says whom the user follows
      'peer-data-follow-frame:mt-7',
      className,
    )}
    {...rest}
  />
)
