import type { ReactNode } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { DropdownMenu } from '@/ui/kit/menu'
import { cx } from '@/ui/style/class-names'

export interface SplitAction {
  readonly label: string
  readonly icon?: ReactNode
  readonly run: () => unknown
}

interface SplitButtonProps {
  readonly main: SplitAction
  /** In the menu beside it */
  readonly others: readonly SplitAction[]
  readonly disabled?: boolean
}

const FACE = 'min-h-9 gap-2 py-1.5 text-sm pointer-coarse:min-h-11'

/** What most people want next, and the rest in a menu beside it */
export function SplitButton({ main, others, disabled = false }: SplitButtonProps) {
  return (
    <div className="flex items-stretch">
      <Button
        {...{
          cta: true,
          color: 'primary',
          variant: 'plain',
          size: null,
          className: cx(FACE, others.length > 0 ? 'rounded-l-full pr-3 pl-4' : 'rounded-full px-4'),
        }}
        disabled={disabled}
        onClick={main.run}
      >
        {main.icon}
        {main.label}
      </Button>
      {others.length > 0 && (
        <DropdownMenu.Root>
          <DropdownMenu.Button
            {...{ cta: true, color: 'primary', variant: 'plain', size: null }}
            disabled={disabled}
            aria-label="More ways to go on"
            className={`${FACE} rounded-r-full border-l-white/30 pr-3.5 pl-3`}
          >
            <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={9} />
          </DropdownMenu.Button>
          <DropdownMenu.Content>
            {others.map(({ label, icon, run }) => (
              <DropdownMenu.Item key={label} onSelect={run} className="min-h-8 pointer-coarse:min-h-11">
                {icon}
                {label}
              </DropdownMenu.Item>
            ))}
          </DropdownMenu.Content>
        </DropdownMenu.Root>
      )}
    </div>
  )
}
