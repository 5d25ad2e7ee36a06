import type { Organization } from '@/services/organizations'
import { Select } from '@/ui/kit/select/select'

interface OrganizationSelectProps {
  readonly organizations: readonly Organization[]
  readonly selected: Organization
  readonly onSelect: (id: string) => void
}

export const OrganizationSelect = ({ organizations, selected, onSelect }: OrganizationSelectProps) => (
  <div className="flex min-w-0 flex-1 items-center gap-3 text-sm">
    <span>Organization:</span>
    <Select.Root value={selected.id} disabled={organizations.length <= 1} onValueChange={onSelect}>
      <Select.TriggerButton ghost outline size="sm" aria-label="Organization" className="min-w-0 flex-1" />
      <Select.Content>
        {organizations.map(({ id, name }) => (
          <Select.Item key={id} value={id}>
            {name}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  </div>
)
