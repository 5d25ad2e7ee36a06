import type { ComponentProps } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { Tooltip } from '@/ui/kit/tooltip'

interface LayerCheckboxProps extends Omit<ComponentProps<typeof Checkbox.Root>, 'children'> {
  /** What a press does */
  readonly explanation: string
}

export const LayerCheckbox = ({ explanation, checked, indeterminate, ...rest }: LayerCheckboxProps) => (
  <Tooltip content={explanation} size="xs">
    <Checkbox.Root size="sm" {...{ checked, indeterminate, ...rest }}>
      {/* The box can't tell by itself: the tooltip puts its own state in the place of the box's. */}
      {(checked || indeterminate) && (
        <QlIcon icon={indeterminate ? ICON_DEFINITIONS.minus : ICON_DEFINITIONS.check} width="75%" />
      )}
    </Checkbox.Root>
  </Tooltip>
)
