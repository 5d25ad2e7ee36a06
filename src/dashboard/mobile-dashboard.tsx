import { Suspense } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useToggle } from '@/core/hooks/state'
import { useStoreSelector } from '@/core/store/access'
import { selectMatchingCount } from '@/documents/store/document-filters'
import { FOOTER_BAR } from '@/ui/kit/footer-button'
import { DashboardFooter } from './dashboard-footer'
import type { DashboardProps } from './dashboard-page'
import { DocumentsList } from './document-list/documents-list'
import { NO_SELECTION } from './document-list/selection'
import { DocumentsFilters } from './filters/filter-chips'
import { TRASH_FILTER } from './filters/filter-presets'
import { LatePanel } from './late-parts'
import { MobileHeader } from './mobile-header'
import { TagFoldersBar } from './tag-folders/tag-folders-bar'

export function MobileDashboard({ filters, text, setText, ...list }: DashboardProps) {
  const { documentIds, documentsStatus, selection, setSelection } = list
  // Whoever has deleted their last document finds it there.
  const hasTrash = useStoreSelector(selectMatchingCount(TRASH_FILTER.filter)) > 0
  const [isSearching, setIsSearching] = useToggle(text !== '')
  const unselect = useStableCallback(() => setSelection(() => NO_SELECTION))
  return (
    <div className="flex size-full select-none flex-col bg-back-100 text-fore-100">
      {(documentsStatus !== 'empty' || hasTrash) && (
        <>
          <MobileHeader
            isSearching={isSearching}
            text={text}
            setText={setText}
            resultCount={documentIds.length}
            onCancel={() => setIsSearching(false)}
          />
          <DocumentsFilters filters={filters} onFilterChange={unselect} />
        </>
      )}
      <TagFoldersBar />
      <DocumentsList {...list} status={documentsStatus} isMobile />
      {selection.ids.size > 0 ? (
        <Suspense fallback={<div className={FOOTER_BAR} />}>
          <LatePanel isMobile selection={selection} setSelection={setSelection} />
        </Suspense>
      ) : (
        <DashboardFooter
          isSearching={isSearching}
          onSearch={documentsStatus === 'empty' ? undefined : () => setIsSearching(!isSearching)}
        />
      )}
    </div>
  )
}
