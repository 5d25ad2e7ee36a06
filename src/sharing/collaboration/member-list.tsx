import { useState } from 'react'
import { useStoreSelector } from '@/core/store/access'
import { canInviteToDocument } from '@/document-actions/share-access'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getHiddenUsers, hideUsers, showUsers } from '@/documents/store/viewer-state'
import { getAppDialogs } from '@/ui/app-dialogs'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { SearchInput } from '@/ui/kit/input/extendable-input'
import { getEditorTranslation } from '@/ui/messages/lookup'
import { CollaborationSettings, UniqueColorsToggle } from './collaboration-settings'
import { MemberAvatar } from './member-avatar'
import { type Member, memberKey, memberName } from './members'
import { type Members, useMembers } from './use-members'

const compact = (text: string) => text.replace(/\s/g, '').toLowerCase()

interface MemberRowProps {
  readonly member: Member
  readonly members: Members
  readonly document: DocumentRecord
  readonly onDone: () => void
}

function MemberRow({ member, members, document, onDone }: MemberRowProps) {
  const { id, email, isExternal } = member.user
  const isHidden = useStoreSelector((state) => getHiddenUsers(state).includes(id))
  const action = members.actionOf(member, 'Member list')
  const name = memberName(member)
  return (
    <li className="flex min-h-11 items-center gap-2.5 py-1">
      <MemberAvatar member={member} members={members} documentId={document.id} size={28} />
      <div className="min-w-0 grow">
        <div className="flex items-center gap-1.5 text-sm">
          <span className="truncate">{name}</span>
          {members.isMine(member) && (
            <span className="text-fore-200">{`(${getEditorTranslation('personas.you')})`}</span>
          )}
          {!members.isMine(member) && id === document.ownerId && (
            <span className="rounded-sm border border-fore-400 px-1 text-2xs">
              {getEditorTranslation('personas.owner')}
            </span>
          )}
          {Boolean(isExternal) && (
            <span className="rounded-sm bg-orange-500 px-1 text-2xs text-white">
              {getEditorTranslation('personas.external')}
            </span>
          )}
        </div>
        {email && <div className="truncate text-xs text-fore-200">{email}</div>}
      </div>
      {action && (
        <Button
          outline
          size="xs"
          shape="pill"
          className="shrink-0"
          onClick={() => {
            action.run()
            onDone()
          }}
        >
          {getEditorTranslation(`collaboration.memberList.${action.key}`)}
        </Button>
      )}
      {members.hasMarkups(id) ? (
        <Switch
          size="sm"
          aria-label={`Show ${name}'s annotations`}
          checked={!isHidden}
          onCheckedChange={(isShown) => (isShown ? showUsers : hideUsers)([id])}
        />
      ) : (
        <span className="w-7 shrink-0" />
      )}
    </li>
  )
}

interface MemberListProps {
  readonly document: DocumentRecord
  readonly firstTab: 'active' | 'all'
  readonly onDone: () => void
}

/** Everybody who has the document: who is here, whom to follow, and whose markups to see */
export function MemberList({ document, firstTab, onDone }: MemberListProps) {
  const members = useMembers(document)
  const [tab, setTab] = useState(firstTab)
  const [search, setSearch] = useState('')
  const hidden = useStoreSelector(getHiddenUsers)
  const shown = (tab === 'all' ? members.all : members.active).filter((member) =>
    compact(`${memberName(member)} ${member.user.email ?? ''}`).includes(compact(search)),
  )
  const ids = shown.map(({ user }) => user.id)
  const isAnyShown = ids.some((id) => !hidden.includes(id))
  const share = (view: 'users' | 'invite') => {
    onDone()
    getAppDialogs().openShareModal?.(document.id, view)
  }
  const tabs = [
    ['active', members.active.length],
    ['all', members.all.length],
  ] as const
  return (
    <div className="flex max-h-[50vh] w-96 max-w-full flex-col gap-2 p-3 max-lg:max-h-full max-lg:w-full">
      <div className="flex items-center gap-2">
        <h2 className="grow font-semibold">{getEditorTranslation('collaboration.memberList.title')}</h2>
        <UniqueColorsToggle />
        <CollaborationSettings />
      </div>
      <SearchInput
        outline
        placeholder={getEditorTranslation('actions.search')}
        value={search}
        onValueChange={(text) => setSearch(String(text))}
      />
      <div className="flex items-center gap-1">
        {tabs.map(([name, count]) => (
          <Button
            key={name}
            size="sm"
            aria-pressed={tab === name}
            className={tab === name ? 'bg-back-300 font-semibold' : 'text-fore-200'}
            onClick={() => setTab(name)}
          >
            {`${getEditorTranslation(`collaboration.memberList.${name}`)} (${count})`}
          </Button>
        ))}
        <Switch
          size="sm"
          className="ml-auto"
          aria-label={getEditorTranslation(isAnyShown ? 'canvas.hideAnnotations.all' : 'canvas.showAnnotations.all')}
          checked={isAnyShown}
          onCheckedChange={(isShown) => (isShown ? showUsers : hideUsers)(ids)}
        />
      </div>
      <ul className="min-h-0 overflow-y-auto [scrollbar-gutter:stable]">
        {shown.map((member) => (
          <MemberRow key={memberKey(member)} member={member} members={members} document={document} onDone={onDone} />
        ))}
        {shown.length === 0 && <li className="py-4 text-center text-sm text-fore-200">Nobody found</li>}
      </ul>
      <div className="flex items-center justify-between border-t border-fore-500 pt-2">
        <Button size="sm" className="underline" onClick={() => share('users')}>
          {getEditorTranslation('collaboration.manage.title')}
        </Button>
        {canInviteToDocument(document) && (
          <Button primary plain size="sm" shape="pill" onClick={() => share('invite')}>
            Send more invites
          </Button>
        )}
      </div>
    </div>
  )
}
