import type { ReactNode } from 'react'
import { GIVEN_ROLES, getRoleDescription, getRoleText } from '@/document-actions/share-access'
import type { DocumentRole } from '@/documents/store/role-permissions'
import { Select } from '@/ui/kit/select/select'

interface RoleSelectProps {
  readonly value: DocumentRole
  readonly onValueChange: (role: DocumentRole) => void
  readonly label: string
  readonly className?: string
  /** Stands for the role's name */
  readonly children?: ReactNode
  readonly outline?: boolean
}

/** The roles that can be given, with what each may do */
export function RoleSelect({ value, onValueChange, label, className, children, outline = false }: RoleSelectProps) {
  return (
    <Select.Root value={value} onValueChange={(role) => onValueChange(role as DocumentRole)}>
      <Select.TriggerButton aria-label={label} outline={outline} ghost={outline} size="md" className={className}>
        {children ?? getRoleText(value)}
      </Select.TriggerButton>
      <Select.Content className="w-56">
        {GIVEN_ROLES.map((role) => (
          <Select.Item
            key={role}
            value={role}
            textValue={getRoleText(role)}
            withSelectedBg={false}
            buttonClassName="py-1.5"
          >
            <span className="block font-semibold">{getRoleText(role)}</span>
            <span className="block text-xs text-fore-200">{getRoleDescription(role)}</span>
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  )
}
