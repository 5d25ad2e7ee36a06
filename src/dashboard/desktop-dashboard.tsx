import { Suspense } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { isGuestUserId } from '@/core/user/current-user'
import { CreateButton } from './create-button'
import type { DashboardProps } from './dashboard-page'
import { DocumentsList } from './document-list/documents-list'
import { NO_SELECTION } from './document-list/selection'
import { DocumentSearch } from './document-search'
import { DashboardFilters } from './filters/dashboard-filters'
import { LatePanel } from './late-parts'
import { Sidebar } from './sidebar'
import { TagFoldersBar } from './tag-folders/tag-folders-bar'

export function DesktopDashboard({
  filters,
  currentUserId,
  documentIds,
  documentsStatus,
  text,
  setText,
  selection,
  setSelection,
}: DashboardProps) {
  const unselect = useStableCallback(() => setSelection(() => NO_SELECTION))
  return (
    <div className="flex size-full select-none flex-col bg-back-100 text-fore-100">
      <div className="flex min-h-0 flex-1">
        {(documentsStatus !== 'empty' || !isGuestUserId(currentUserId)) && (
          <Sidebar>
            <DashboardFilters filters={filters} onFilterChange={unselect} />
          </Sidebar>
        )}
        <main className="flex min-w-0 flex-1 flex-col pt-4">
          {documentsStatus !== 'empty' && (
            <div className="flex items-center gap-3 px-4 pb-3">
              <DocumentSearch value={text} onChange={setText} results={documentIds.length} />
              <CreateButton />
            </div>
          )}
          <TagFoldersBar />
          <DocumentsList
            documentIds={documentIds}
            status={documentsStatus}
            selection={selection}
            setSelection={setSelection}
            isMobile={false}
          />
        </main>
        {documentsStatus !== 'empty' && (
          // Its room stays when nothing is chosen.
          <aside className="flex w-[215px] shrink-0 flex-col border-fore-500 border-l">
            <Suspense>
              <LatePanel isMobile={false} selection={selection} setSelection={setSelection} />
            </Suspense>
          </aside>
        )}
      </div>
    </div>
  )
}
