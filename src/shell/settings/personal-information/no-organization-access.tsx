import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { TablePlaceholder } from '@/ui/kit/data-table/data-table'

export const NoOrganizationAccess = () => (
  <TablePlaceholder
    icon={ICON_DEFINITIONS.hiddenUsers}
    title="User Directory Unavailable"
    subtitle="Sign out and in again, or ask the account owner or an administrator to update your role."
    className="h-[90%]"
  />
)
