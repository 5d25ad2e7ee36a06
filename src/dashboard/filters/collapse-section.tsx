import type { ReactNode } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Collapsible } from '@/ui/kit/collapsible'

interface CollapseSectionProps {
  readonly label: string
  /** Beside the name */
  readonly actions?: ReactNode
  readonly children: ReactNode
}

export const CollapseSection = ({ label, actions, children }: CollapseSectionProps) => (
  <Collapsible.Root defaultOpen className="group/section">
    <div className="flex items-center gap-2 pt-4 pr-2 pb-1.5">
      <Collapsible.Trigger className="flex min-w-0 flex-1 cursor-pointer items-center gap-2 pl-2.5 text-2xs font-semibold text-fore-300 hover:text-fore-200">
        <QlIcon
          icon={ICON_DEFINITIONS.navDown}
          width={8}
          className="transition-transform group-data-[state=closed]/section:rotate-180"
        />
        {label}
        <span className="h-px flex-1 bg-shade-100 dark:bg-shade-200" />
      </Collapsible.Trigger>
      {actions}
    </div>
    <Collapsible.Content duration="300ms" aria-label={`${label} content`}>
      {children}
    </Collapsible.Content>
  </Collapsible.Root>
)
