import { isAnonymousUser } from '@/account/profile'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { LogoWatermark } from '@/ui/icons/logo'
import { IconButton } from '@/ui/kit/button/icon-button'
import { LayoutPicker, SortBy } from './document-list/list-controls'
import { DocumentSearch } from './document-search'
import { EmptyDeleted } from './empty-states/empty-deleted'

function getDayPeriod(hour: number): 'morning' | 'afternoon' | 'evening' {
  if (hour < 12) return 'morning'
  return hour < 17 ? 'afternoon' : 'evening'
}

function Greetings() {
  const user = useStoreSelector(getCurrentUser)
  if (isAnonymousUser(user)) return <LogoWatermark width={140} className="mr-auto" />
  return (
    <h1 className="mr-auto min-w-0 truncate font-semibold text-lg">
      Good {getDayPeriod(new Date().getHours())}, {user.firstName}
    </h1>
  )
}

interface MobileHeaderProps {
  readonly isSearching: boolean
  readonly text: string
  readonly setText: (text: string) => void
  readonly resultCount: number
  readonly onCancel: () => void
}

/** Greets, and has what the list's head has on wide screens; a search takes its place. */
export function MobileHeader({ isSearching, text, setText, resultCount, onCancel }: MobileHeaderProps) {
  const cancel = () => {
    setText('')
    onCancel()
  }
  return (
    <header className="flex h-[58px] shrink-0 items-center gap-1 px-3">
      {isSearching ? (
        <div className="flex min-w-0 flex-1 animate-in items-center gap-1 fade-in-0 slide-in-from-bottom-2">
          <IconButton label="End search" icon={ICON_DEFINITIONS.arrowLeft} onClick={cancel} />
          <DocumentSearch autoFocus value={text} onChange={setText} results={resultCount} />
        </div>
      ) : (
        <>
          <Greetings />
          <EmptyDeleted />
          <LayoutPicker isLarge />
          <SortBy isIconOnly />
        </>
      )}
    </header>
  )
}
