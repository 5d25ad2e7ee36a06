import type { ComponentProps } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { cx } from '../style/class-names'
import { defineVariants, type VariantProps } from '../style/variants'

const configuration = {
  config: { level: ['info', 'neutral', 'warning', 'danger', 'success'], background: ['clear'] },
} as const
const parseVariants = defineVariants(configuration)

type Level = (typeof configuration.config.level)[number]

const LOOKS: Record<Level, { icon: IconDefinition; text: string; box: string }> = {
  info: {
    icon: ICON_DEFINITIONS.infoAlt,
    text: 'text-primary-400',
    box: 'border-primary-500/40 bg-primary-500/10',
  },
  neutral: { icon: ICON_DEFINITIONS.infoAlt, text: 'text-fore-200', box: 'bg-back-next' },
  warning: {
    icon: ICON_DEFINITIONS.warning,
    text: 'text-fore-100',
    box: 'border-carmine-400/50 bg-carmine-400/10',
  },
  danger: {
    icon: ICON_DEFINITIONS.errorSymbol,
    text: 'text-carmine-700 dark:text-carmine-300',
    box: 'border-carmine-500 bg-carmine-50 dark:bg-carmine-500/10',
  },
  success: { icon: ICON_DEFINITIONS.tickSymbol, text: '', box: '' },
}

export type AlertProps = ComponentProps<'div'> & VariantProps<typeof configuration>

/** A message that belongs to a place in a form or dialog. */
export function Alert(props: AlertProps) {
  const [{ className, children, ...rest }, { level, clear }] = parseVariants(props)
  const look = level ? LOOKS[level] : undefined
  return (
    <div
      className={cx(
        'flex gap-2 rounded-md border border-fore-500 p-3 text-sm',
        look?.text,
        !clear && look?.box,
        className,
      )}
      {...rest}
    >
      <span className="flex h-[1lh] shrink-0 items-center">
        <QlIcon icon={look?.icon ?? ICON_DEFINITIONS.errorSymbol} width={16} />
      </span>
      <div className="min-w-0 flex-1">{children}</div>
    </div>
  )
}
