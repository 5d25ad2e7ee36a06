import { useState } from 'react'
import { FOR_GOOD, readCookie, setCookie } from '@/core/storage/cookies'
import { useStoreSelector } from '@/core/store/access'
import { canInviteToDocument } from '@/document-actions/share-access'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getAppDialogs } from '@/ui/app-dialogs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Popover } from '@/ui/kit/popover'
import { Tooltip } from '@/ui/kit/tooltip'
import { translate } from '@/ui/messages/lookup'
import { MemberAvatar } from './member-avatar'
import { MemberList } from './member-list'
import { type Member, memberKey, memberName } from './members'
import { type Members, useMembers } from './use-members'

/** So many people stand in the header; the last place tells how many more there are. */
const MOST_SHOWN = 5

interface MemberButtonProps {
  readonly member: Member
  readonly members: Members
}

function MemberButton({ member, members }: MemberButtonProps) {
  const action = members.actionOf(member, 'User icons in toolbar')
  if (!action) return null
  const text =
    action.key === 'startFollowing'
      ? `${translate('collaboration.memberList.clickToFollow')} ${memberName(member)}`
      : translate(`collaboration.memberList.${action.key}`)
  return (
    <Tooltip content={text} size="xs" side="bottom">
      <Button size={null} shape="pill" aria-label={text} className="p-1" onClick={action.run}>
        <MemberAvatar member={member} members={members} size={22} />
      </Button>
    </Tooltip>
  )
}

const MOST_ABSENT = 4

/** Without a connection nobody knows who is here: then some of those who may come. */
const Absent = ({ members }: Omit<MemberButtonProps, 'member'>) => (
  <span className="flex -space-x-3.5 brightness-75 contrast-130 grayscale">
    {members.all.slice(0, MOST_ABSENT).map((member) => (
      <MemberAvatar key={memberKey(member)} member={member} members={members} size={22} />
    ))}
  </span>
)

function MemberArea({ document }: { readonly document: DocumentRecord }) {
  const members = useMembers(document)
  const [tab, setTab] = useState<'active' | 'all'>()
  const { active, count } = members
  const shown = active.length > MOST_SHOWN ? active.slice(0, MOST_SHOWN - 1) : active
  const others = active.length - shown.length
  return (
    <div className="flex items-center rounded-full bg-back-100 px-1">
      {shown.map((member) => (
        <MemberButton key={memberKey(member)} member={member} members={members} />
      ))}
      {others > 0 && (
        <Button
          size={null}
          shape="pill"
          className="px-1.5 text-xs"
          aria-label={`${others} more`}
          onClick={() => setTab('active')}
        >
          {`+${others}`}
        </Button>
      )}
      <Popover.Root open={tab !== undefined} onOpenChange={(isOpen) => setTab(isOpen ? (tab ?? 'all') : undefined)}>
        <Popover.Trigger asChild>
          <Button
            size={null}
            shape="pill"
            aria-label={translate('collaboration.memberList.title')}
            className="h-7 gap-1 px-2 text-xs text-fore-200"
          >
            {active.length === 0 && <Absent members={members} />}
            <QlIcon icon={ICON_DEFINITIONS.usersAlt} width={14} />
            {count}
          </Button>
        </Popover.Trigger>
        <Popover.Content align="end" sideOffset={8} mode="dark">
          {tab && <MemberList document={document} firstTab={tab} onDone={() => setTab(undefined)} />}
        </Popover.Content>
      </Popover.Root>
    </div>
  )
}

const HINT_COOKIE = 'hide_share_info'

/** Says once what sharing is good for. */
function ShareHint() {
  const [isShown, setIsShown] = useState(() => !readCookie(HINT_COOKIE))
  if (!isShown) return null
  return (
    <Button
      size={null}
      className="hidden h-8 rounded-md px-2 text-left text-2xs leading-tight xl:block"
      onClick={() => {
        setCookie(HINT_COOKIE, 'true', FOR_GOOD)
        setIsShown(false)
      }}
    >
      <span className="block text-white">{translate('header.cloudDocument.share.title')}</span>
      <span className="block text-fore-200">{translate('header.cloudDocument.share.subtitle')}</span>
    </Button>
  )
}

/** Who is here; who is alone is invited to share instead. */
export function MemberIcons({ document }: { readonly document: DocumentRecord }) {
  const isAlone = (document.userCount ?? 1) <= 1
  const canInvite = useStoreSelector(() => canInviteToDocument(document))
  if (!isAlone || !canInvite) return <MemberArea document={document} />
  return (
    <>
      <ShareHint />
      <Button
        primary
        plain
        shape="pill"
        size={null}
        aria-label="Share document"
        className="h-[26px] px-4 text-xs font-semibold"
        onClick={() => getAppDialogs().openShareModal?.(document.id, 'invite')}
      >
        {translate('header.cloudDocument.share.button')}
      </Button>
    </>
  )
}
