import { type KeyboardEvent, useRef, useState } from 'react'
import { type OrganizationMember, type OrganizationRole, sendOrganizationInvites } from '@/services/organizations'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { validateEmail } from '@/ui/kit/form/validators'
import { Divider, ModalHeader, SubTitle } from '@/ui/kit/form-blocks'
import { Input } from '@/ui/kit/input/input'
import { messageRefusal } from '@/ui/toasts/toasts-slice'
import { RoleSelect } from '../organization-users/role-select'
import type { InviteFormProps } from './invite-dialog'

export function validateInviteeEmail(text: string, members: readonly Pick<OrganizationMember, 'email'>[]) {
  if (!text) return 'Email is required'
  if (validateEmail(text)) return `${text} is not a valid email address`
  return members.some(({ email }) => email === text) ? `${text} is already a member` : ''
}

type Invitees = ReadonlyMap<string, OrganizationRole>

interface InviteeListProps extends Pick<InviteFormProps, 'ownRole'> {
  readonly invitees: Invitees
  readonly onChange: (invitees: Invitees) => void
}

const InviteeList = ({ invitees, ownRole, onChange }: InviteeListProps) => (
  <ul className="mt-3 flex max-h-[270px] flex-col gap-1.5 overflow-y-auto">
    {[...invitees].map(([address, role]) => (
      <li key={address} className="flex items-center gap-2">
        <Button
          size={null}
          color="danger"
          aria-label={`Remove ${address}`}
          onClick={() => onChange(new Map([...invitees].filter(([other]) => other !== address)))}
        >
          <QlIcon icon={ICON_DEFINITIONS.circleMinus} width={16} />
        </Button>
        <span className="min-w-0 flex-1 truncate">{address}</span>
        <RoleSelect
          label={`Role of ${address}`}
          className="min-w-30"
          value={role}
          ownRole={ownRole}
          onChange={(next) => onChange(new Map([...invitees, [address, next]]))}
        />
      </li>
    ))}
  </ul>
)

export function InviteByEmail({ organizationId, ownRole, members, onInvited, onClose }: InviteFormProps) {
  const [invitees, setInvitees] = useState<Invitees>(new Map())
  const [email, setEmail] = useState('')
  const [role, setRole] = useState<OrganizationRole>('Member')
  const [isTyped, setIsTyped] = useState(false)
  const field = useRef<HTMLInputElement>(null)
  const mistake = validateInviteeEmail(email, members)
  const withTyped: Invitees = mistake ? invitees : new Map([...invitees, [email, role]])

  function add(): void {
    field.current?.focus()
    setIsTyped(Boolean(mistake))
    if (mistake) return
    setInvitees(withTyped)
    setEmail('')
    setRole('Member')
  }
  function addByKey(event: KeyboardEvent): void {
    if (event.key !== 'Enter') return
    event.preventDefault()
    add()
  }
  async function send(): Promise<void> {
    const invites = [...withTyped].map(([address, given]) => ({ email: address, role: given, assignLicense: true }))
    try {
      await sendOrganizationInvites({ organizationId }, { invites })
      onInvited()
      onClose()
    } catch (failure) {
      setInvitees(withTyped)
      if (!mistake) setEmail('')
      messageRefusal('sending invites', failure)
    }
  }
  return (
    <>
      <ModalHeader title="Invite member" />
      <SubTitle className="mt-3 mb-1.5">Email</SubTitle>
      <div className="min-h-[220px]">
        <div className="flex flex-wrap items-center gap-2">
          <Input
            ref={field}
            autoFocus
            ghost
            type="email"
            size="sm"
            variant="outline"
            aria-label="Email"
            className="min-w-32 flex-1"
            placeholder="e.g. tove@company.example"
            value={email}
            onValueChange={(text) => {
              setEmail(text)
              setIsTyped(true)
            }}
            onKeyDown={addByKey}
          />
          <RoleSelect label="Role" className="w-28" value={role} ownRole={ownRole} onChange={setRole} />
          <IconButton
            label="Add member"
            icon={ICON_DEFINITIONS.plus}
            className="rounded-full bg-ink-400 text-white hover:bg-ink-400"
            onClick={add}
          />
        </div>
        {isTyped && mistake && (
          <p role="alert" className="mt-1.5 text-negative text-xs">
            {mistake}
          </p>
        )}
        <InviteeList invitees={invitees} ownRole={ownRole} onChange={setInvitees} />
      </div>
      <Divider />
      <DialogButtons onCancel={onClose} className="mt-4">
        <Button {...MAIN_BUTTON} disabled={withTyped.size === 0} onClick={send}>
          Send invite
        </Button>
      </DialogButtons>
    </>
  )
}
