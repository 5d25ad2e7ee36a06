import { useRef } from 'react'
import type { OrganizationMember, OrganizationRole } from '@/services/organizations'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { InviteByCsv } from './invite-by-csv'
import { InviteByEmail } from './invite-by-email'

export type InviteMethod = 'email' | 'csv'

export interface InviteFormProps {
  readonly organizationId: string
  readonly ownRole: OrganizationRole | undefined
  readonly members: readonly OrganizationMember[]
  readonly onInvited: () => void
  readonly onClose: () => void
}

interface InviteDialogProps extends InviteFormProps {
  /** Closed without one */
  readonly method: InviteMethod | undefined
}

export function InviteDialog({ method, ...form }: InviteDialogProps) {
  // It stays while it fades away.
  const last = useRef<InviteMethod>('email')
  if (method) last.current = method
  return (
    <Dialog.Root open={method !== undefined} onOpenChange={form.onClose}>
      <Dialog.Content withBorder={false} aria-describedby={undefined} className="w-[500px] p-5 text-sm">
        <Dialog.Title className="sr-only">Invite members</Dialog.Title>
        {last.current === 'email' ? <InviteByEmail {...form} /> : <InviteByCsv {...form} />}
      </Dialog.Content>
    </Dialog.Root>
  )
}
