import type { ComponentProps, ReactNode } from 'react'
import { Loading } from '@/ui/kit/loading'
import { cx } from '@/ui/style/class-names'

export interface FilterLook {
  readonly label: string
  readonly icon: ReactNode
  /** What lives with us wears its colour. */
  readonly type?: 'default' | 'cloud'
}

interface FilterViewProps extends FilterLook, Omit<ComponentProps<'button'>, 'type'> {
  readonly isActive: boolean
  readonly count?: number | undefined
  readonly isLoading?: boolean
}

const BUBBLE =
  'ml-auto flex h-3.5 min-w-3.5 shrink-0 items-center justify-center rounded-full px-1.5 text-3xs font-semibold'

function countColors(isActive: boolean, isCloud: boolean): string {
  if (isActive) return isCloud ? 'bg-cloud-100 text-white' : 'bg-ink-400 text-white'
  return cx('bg-back-300', isCloud ? 'text-cloud-100' : 'text-fore-300')
}

export function FilterView({
  label,
  icon,
  type = 'default',
  isActive,
  count,
  isLoading = false,
  className,
  ...rest
}: FilterViewProps) {
  const isCloud = type === 'cloud'
  return (
    <button
      type="button"
      aria-pressed={isActive}
      className={cx(
        'mb-px flex h-[30px] w-full cursor-pointer items-center gap-2 rounded-full pr-2 pl-2.5 text-left text-sm',
        'transition-colors pointer-coarse:h-control',
        isActive
          ? 'bg-ink-100/65 font-semibold text-tertiary-500 dark:bg-ink-55 dark:text-white'
          : 'text-fore-200 hover:bg-back-300',
        className,
      )}
      {...rest}
    >
      <span className={cx('flex w-[18px] shrink-0 justify-center', isCloud && 'text-cloud-100')}>{icon}</span>
      <span className="truncate">{label}</span>
      {count !== undefined && (
        <span className={cx(BUBBLE, 'tabular-nums', countColors(isActive, isCloud))}>
          {isLoading ? <Loading className="size-2" /> : count}
        </span>
      )}
    </button>
  )
}
