import type { OrganizationRole } from '@/services/organizations'
import type { ButtonProps } from '@/ui/kit/button/button'
import { Select } from '@/ui/kit/select/select'
import { getAssignableRoles, roleName } from './roles'

interface RoleSelectProps {
  readonly label: string
  readonly value: OrganizationRole
  /** Of the user, who gives no more than that */
  readonly ownRole: OrganizationRole | undefined
  readonly disabled?: boolean
  readonly size?: ButtonProps['size']
  readonly className?: string
  readonly onChange: (role: OrganizationRole) => void
}

export const RoleSelect = ({ label, value, ownRole, disabled, size = 'sm', className, onChange }: RoleSelectProps) => (
  <Select.Root value={value} disabled={disabled ?? false} onValueChange={(role) => onChange(role as OrganizationRole)}>
    <Select.TriggerButton ghost outline size={size} aria-label={label} className={className} />
    <Select.Content>
      {getAssignableRoles(ownRole).map((role) => (
        <Select.Item key={role} value={role}>
          {roleName(role)}
        </Select.Item>
      ))}
    </Select.Content>
  </Select.Root>
)
