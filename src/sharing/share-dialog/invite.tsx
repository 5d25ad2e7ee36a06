import { type KeyboardEvent, useId, useState } from 'react'
import { trackEvent } from '@/account/usage-events'
import { uniqueValues } from '@/core/values/lists'
import { pluralize } from '@/core/values/text'
import { getRoleText } from '@/document-actions/share-access'
import { inviteUsersAction } from '@/documents/operations/document-edits'
import type { DocumentRecord } from '@/documents/store/document-records'
import type { DocumentRole } from '@/documents/store/role-permissions'
import { refusalOf } from '@/services/refusals'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { removeOne } from '@/ui/kit/button/press'
import { translate } from '@/ui/messages/lookup'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import { useLinkCopy } from './links'
import { RoleSelect } from './role-select'

const isEmail = (text: string) => /^[^\s@]+@[^\s@]+$/.test(text)

/** Also of a list that was copied from a mail, with the names of the people; none where one of them is wrong. */
function addressesIn(text: string): readonly string[] {
  const addresses = text.split(/'?[\s,;<>"]+'?|^'|'$/).filter((word) => word.includes('@'))
  return addresses.every(isEmail) ? uniqueValues(addresses) : []
}

/** "ada.lovelace@example.com" shows as "Ada Lovelace". */
function addressLabel(address: string): string {
  const words = address.split('@')[0]?.split('.') ?? []
  return words.map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(' ')
}

interface Pending {
  readonly address: string
  /** Why the last try was refused */
  readonly refusal?: string
}

interface AddressesProps {
  readonly pending: readonly Pending[]
  readonly typed: string
  readonly setPending: (pending: readonly Pending[]) => void
  readonly setTyped: (typed: string) => void
}

function Addresses({ pending, typed, setPending, setTyped }: AddressesProps) {
  const reasonsId = useId()
  const written = addressesIn(typed)
  const isWrong = typed !== '' && written.length === 0
  const without = (...addresses: readonly string[]) => pending.filter(({ address }) => !addresses.includes(address))

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    const { selectionStart, selectionEnd } = event.currentTarget
    const last = pending.at(-1)
    if (event.key === 'Backspace' && selectionStart === 0 && selectionEnd === 0 && last) {
      event.preventDefault()
      setPending(pending.slice(0, -1))
      setTyped(last.address)
    }
    // After a name, its address may follow.
    const isEnd = ['Enter', ',', ';'].includes(event.key) || (event.key === ' ' && isEmail(typed))
    if (!isEnd) return
    event.preventDefault()
    if (written.length === 0) return
    setPending([...without(...written), ...written.map((address) => ({ address }))])
    setTyped('')
  }
  return (
    <div className="min-w-0 grow">
      <div className="flex max-h-48 min-h-10 flex-wrap items-center gap-1 overflow-y-auto rounded-md border border-fore-400 bg-back-100 p-1.5 focus-within:outline-2 focus-within:outline-primary-500">
        {pending.map(({ address, refusal }) => (
          <span
            key={address}
            title={address}
            className={`flex h-7 max-w-full items-center gap-1 rounded-full pl-2.5 text-sm text-white ${refusal ? 'bg-carmine-500' : 'bg-shade-500'}`}
          >
            <span className="truncate">{addressLabel(address)}</span>
            <button
              type="button"
              aria-label={`Leave out ${address}`}
              className="grid size-7 place-items-center rounded-full"
              onClick={removeOne(() => setPending(without(address)))}
            >
              <QlIcon icon={ICON_DEFINITIONS.cross} width={10} />
            </button>
          </span>
        ))}
        <input
          // Browsers don't say where the caret stands in a field of the kind "email".
          inputMode="email"
          // biome-ignore lint/a11y/noAutofocus: whoever opens this wants to type an address
          autoFocus
          autoComplete="off"
          aria-label="Enter email address"
          aria-invalid={isWrong}
          aria-describedby={reasonsId}
          placeholder={pending.length === 0 ? 'Enter email address' : ''}
          value={typed}
          onChange={(event) => setTyped(event.currentTarget.value)}
          onKeyDown={onKeyDown}
          className="h-7 min-w-40 grow bg-transparent px-1 outline-none"
        />
      </div>
      <div id={reasonsId} className="text-xs text-carmine-500">
        {isWrong && <p>is not a valid email</p>}
        <ul aria-live="polite">
          {pending.map(({ address, refusal }) => refusal && <li key={address}>{`${address}: ${refusal}`}</li>)}
        </ul>
      </div>
    </div>
  )
}

/** Whom the user is about to invite, and what the link will allow. Whoever looks at something else meanwhile keeps it. */
export function useInvitation() {
  const [pending, setPending] = useState<readonly Pending[]>([])
  const [typed, setTyped] = useState('')
  const [role, setRole] = useState<DocumentRole>('collaborator')
  const [linkRole, setLinkRole] = useState<DocumentRole>('collaborator')
  return { pending, setPending, typed, setTyped, role, setRole, linkRole, setLinkRole }
}

interface InviteProps {
  readonly document: DocumentRecord
  readonly invitation: ReturnType<typeof useInvitation>
  readonly openShareSettings: () => void
}

/** People by their addresses, or a link for anybody */
export function Invite({ document, invitation, openShareSettings }: InviteProps) {
  const { pending, setPending, typed, setTyped, role, setRole, linkRole, setLinkRole } = invitation
  const { copy, field } = useLinkCopy(document.id)
  const emails = uniqueValues([...pending.map(({ address }) => address), ...addressesIn(typed)])

  async function send() {
    setPending(emails.map((address) => ({ address })))
    setTyped('')
    const outcomes = await inviteUsersAction({ documentId: document.id }, { role, emails })
    const refused = emails.flatMap((address, place): Pending[] => {
      const outcome = outcomes[place]
      return outcome?.status === 'rejected'
        ? [{ address, refusal: refusalOf(outcome.reason) ?? 'Invitation failed.' }]
        : []
    })
    const count = emails.length - refused.length
    if (count > 0) messageSuccess(`${count} email ${pluralize('invitation', count)} sent.`)
    // What was typed meanwhile waits for the next time.
    setPending((now) => [...refused, ...now.filter(({ address }) => !emails.includes(address))])
    trackEvent('activation.docshared.invitation')
  }
  return (
    // Around the edges, there is room for the line of a field that has the focus.
    <div className="-m-1 flex min-h-0 grow flex-col gap-4 overflow-y-auto p-1">
      <div className="lg:mt-auto">
        <h2 className="text-2xl font-semibold">{translate('share.modal.invite.title')}</h2>
        <p className="text-sm text-fore-200">{translate('share.modal.invite.description')}</p>
      </div>
      <div className="flex gap-2 max-md:flex-col">
        <Addresses pending={pending} typed={typed} setPending={setPending} setTyped={setTyped} />
        <RoleSelect
          outline
          value={role}
          onValueChange={setRole}
          label="Role of those invited"
          className="h-10 md:w-36"
        />
      </div>
      <Button
        primary
        plain
        cta
        shape="pill"
        className="justify-center self-start"
        disabled={emails.length === 0}
        onClick={send}
      >
        Send Invite
      </Button>
      <div className="mt-auto border-t border-fore-500 pt-3">
        <div className="flex flex-wrap items-center gap-x-1 gap-y-2 text-sm">
          <span>{translate('share.modal.invite.footer.access')}</span>
          <RoleSelect
            value={linkRole}
            onValueChange={setLinkRole}
            label="Role of whoever opens the link"
            className="px-1 text-sm"
          >
            <span className="font-medium text-primary-500">{getRoleText(linkRole)}</span>
          </RoleSelect>
          <Button
            plain
            color="tertiary"
            size="sm"
            className="ml-auto gap-1.5 font-semibold"
            onClick={() => copy(linkRole)}
          >
            <QlIcon icon={ICON_DEFINITIONS.androidShare} width={14} />
            {translate('share.modal.button.copyLink')}
          </Button>
          <IconButton
            label="Link share settings"
            icon={ICON_DEFINITIONS.selectionOptions}
            onClick={openShareSettings}
          />
        </div>
        {field}
      </div>
    </div>
  )
}
