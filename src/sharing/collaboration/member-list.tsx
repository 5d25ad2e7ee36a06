import { type CSSProperties, useState } from 'react'
import { getIsCurrentUserAnonymous } from '@/account/profile'
import { trackEvent } from '@/account/usage-events'
import { useStoreSelector } from '@/core/store/access'
import { canInviteToDocument } from '@/document-actions/share-access'
import type { DocumentRecord } from '@/documents/store/document-records'
import { getHiddenUsers, getUsersColor, hideUsers, setHiddenUsers, showUsers } from '@/documents/store/viewer-state'
import { getAppDialogs } from '@/ui/app-dialogs'
import { Button } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { SearchInput } from '@/ui/kit/input/extendable-input'
import { VirtualizedList } from '@/ui/kit/list/virtualized-list'
import { usePersonColor } from '@/ui/kit/person-color'
import { Tooltip } from '@/ui/kit/tooltip'
import { translate } from '@/ui/messages/lookup'
import { CollaborationSettings, UniqueColorsToggle } from './collaboration-settings'
import { MemberAvatar } from './member-avatar'
import { compactText, type Member, memberKey, memberName, searchTextOf } from './members'
import { type Members, useMembers } from './use-members'

/** Pixels */
const ROW = 48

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
  const isMine = members.isMine(member)
  const isOwner = id === document.ownerId
  const color = usePersonColor(id)
  const hasUniqueColors = useStoreSelector(getUsersColor)
  const status = translate(isHidden ? 'actions.show' : 'actions.hide')
  const toggleLabel = translate('canvas.annotations.memberToggle')
    .replace('{status}', status)
    .replace('{userName}', name)
  return (
    <div className="flex h-full items-center gap-2.5 pr-3">
      <MemberAvatar member={member} members={members} size={28} />
      <div className="min-w-0 grow">
        <div className="flex items-center gap-1.5 text-sm">
          <span className="truncate">{name}</span>
          {isMine && <span className="text-fore-200">{`(${translate('personas.you')})`}</span>}
          {!isMine && isOwner && (
            <span className="rounded-sm border border-fore-400 px-1 text-2xs">{translate('personas.owner')}</span>
          )}
          {Boolean(isExternal) && !isMine && !isOwner && (
            <span className="rounded-sm bg-orange-500 px-1 text-2xs text-white">{translate('personas.external')}</span>
          )}
        </div>
        {email && <div className="truncate text-xs text-fore-200">{email}</div>}
      </div>
      {action && (
        <Button
          outline
          ghost
          size="xs"
          shape="pill"
          className="shrink-0"
          onClick={() => {
            action.run()
            onDone()
          }}
        >
          {translate(`collaboration.memberList.${action.key}`)}
        </Button>
      )}
      {members.hasMarkups(id) ? (
        <Tooltip content={toggleLabel} size="xs" side="left">
          <span className="flex">
            <Switch
              size="sm"
              aria-label={toggleLabel}
              checked={!isHidden}
              color={hasUniqueColors ? 'customColor' : 'primary'}
              style={{ '--thumb-color': color } as CSSProperties}
              thumbStyle={{ backgroundColor: isHidden || hasUniqueColors ? undefined : color }}
              onCheckedChange={(isShown) => {
                trackEvent('Contributors.UserToggled')
                ;(isShown ? showUsers : hideUsers)([id])
              }}
            />
          </span>
        </Tooltip>
      ) : (
        <span className="w-7 shrink-0" />
      )}
    </div>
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
  const isGuest = useStoreSelector(getIsCurrentUserAnonymous)
  const hidden = useStoreSelector(getHiddenUsers)
  const wanted = compactText(search)
  const shown = (tab === 'all' ? members.all : members.active).filter((member) => searchTextOf(member).includes(wanted))
  const ids = shown.map(({ user }) => user.id)
  const isAnyShown = ids.some((id) => !hidden.includes(id))
  const toggleAllLabel = translate(isAnyShown ? 'canvas.hideAnnotations.all' : 'canvas.showAnnotations.all')
  const toggleAll = (isShown: boolean) => {
    trackEvent('Contributors.ShowHideAllClicked', { action: isShown ? 'show all' : 'hide all' })
    // Those whom the search leaves out come back, too.
    if (isShown) setHiddenUsers([])
    else hideUsers(ids)
  }
  const share = (view: 'users' | 'invite') => {
    onDone()
    getAppDialogs().openShareModal?.(document.id, view)
  }
  const tabs = [
    ['active', members.active.length],
    ['all', members.all.length],
  ] as const
  return (
    <div className="flex max-h-[50vh] w-[450px] max-w-full flex-col gap-2 p-3 max-lg:h-full max-lg:max-h-full max-lg:w-full">
      <div className="flex items-center gap-2 max-lg:pr-12">
        <h2 className="grow font-semibold">{translate('collaboration.memberList.title')}</h2>
        <UniqueColorsToggle />
        <CollaborationSettings />
      </div>
      <SearchInput
        outline
        placeholder={translate('actions.search')}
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
            {`${translate(`collaboration.memberList.${name}`)} (${count})`}
          </Button>
        ))}
        <span className="ml-auto text-xs text-fore-200">Annotations</span>
        <Tooltip content={toggleAllLabel} size="xs" side="left">
          <span className="flex">
            <Switch size="sm" aria-label={toggleAllLabel} checked={isAnyShown} onCheckedChange={toggleAll} />
          </span>
        </Tooltip>
      </div>
      {shown.length > 0 ? (
        <VirtualizedList
          items={shown}
          estimateSize={() => ROW}
          getItemKey={(index) => memberKey(shown[index] as Member)}
          // The scroll bar has the window's edge, so that the switches stand below each other.
          className="-mr-3 min-h-0 w-auto"
          style={{ height: shown.length * ROW }}
        >
          {({ item }) => <MemberRow member={item} members={members} document={document} onDone={onDone} />}
        </VirtualizedList>
      ) : (
        <p className="grow py-4 text-center text-sm text-fore-200">Nobody found</p>
      )}
      {!isGuest && (
        <div className="mt-auto flex flex-wrap items-center justify-between border-t border-fore-500 pt-2">
          <Button size="sm" className="underline" onClick={() => share('users')}>
            {translate('collaboration.manage.title')}
          </Button>
          {canInviteToDocument(document) && (
            <Button primary plain size="sm" shape="pill" onClick={() => share('invite')}>
              Send more invites
            </Button>
          )}
        </div>
      )}
    </div>
  )
}
