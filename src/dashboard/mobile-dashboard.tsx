import { DashboardHeader } from './dashboard-header'
import type { DashboardProps } from './dashboard-page'
import { DocumentsList } from './document-list/documents-list'
import { DocumentSearch } from './document-search'

export function MobileDashboard({
  documentIds,
  documentsStatus,
  text,
  setText,
  selection,
  setSelection,
}: DashboardProps) {
  return (
    <div className="flex size-full flex-col bg-back-100 text-fore-100">
      <DashboardHeader hasOpenButton={documentsStatus !== 'empty'} />
      {documentsStatus !== 'empty' && (
        <div className="flex px-3 py-2">
          <DocumentSearch value={text} onChange={setText} results={documentIds.length} />
        </div>
      )}
      <DocumentsList
        documentIds={documentIds}
        status={documentsStatus}
        selection={selection}
        setSelection={setSelection}
        isMobile
      />
    </div>
  )
}
