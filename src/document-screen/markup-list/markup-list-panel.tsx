import { useContext, useDeferredValue, useMemo, useRef, useState } from 'react'
import { useViewport } from '@/canvas/viewport/viewport-context'
import { useStoreSelector } from '@/core/store/access'
import { getCurrentUserId } from '@/core/user/current-user'
import { type DocumentKey, isMultiBookDocumentKey } from '@/core/values/document-keys'
import { EMPTY_ARRAY } from '@/core/values/lists'
import { getBookSelection } from '@/documents/annotations/selection'
import { type DocumentHandle, DocumentHandleContext } from '@/documents/opening/document-handle'
import { can, canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Loading } from '@/ui/kit/loading'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { translate } from '@/ui/messages/lookup'
import { EmptyState } from '../panels/empty-state'
import { canvasPanelLayoutStore } from '../panels/panel-layout'
import { PanelHeaderPortal } from '../panels/side-panel/panel-header'
import type { SidePanelProps } from '../panels/side-panel-table'
import { MARKUP_LIST_COLUMNS, visibleColumns } from './columns'
import { FilterBar } from './filters/filter-bar'
import { ColorEditor, type ColorRequest, TextEditor, type TextRequest } from './inline-editors'
import { LayerMenu } from './layer-menu'
import { ListHeader } from './list-header'
import { passing, rowsInOrder, rowTests, sortRows } from './list-lines'
import { ListOptions } from './list-options'
import { useShownProgress, useWholeDocument } from './list-progress'
import type { CellContext } from './markup-cells'
import type { MarkupRow } from './markup-rows'
import { MarkupTable, type MarkupTableHandle } from './markup-table'
import { createRowActions } from './row-actions'
import { saveMarkupCsv } from './save-csv'
import { useMarkupRows } from './use-markup-rows'
import { EMPTY_MARKUP_FILTERS, filtersIn, markupListView, type ViewMode } from './view-state'

const PANEL = 'annotationsHistory'
const ICON_SIZES = { large: 14, default: 13, compact: 12 }

const INCOMPLETE = 'The server can’t be reached: markups of others may be missing.'

interface NoMarkupsProps {
  readonly isLoading: boolean
  readonly isIncomplete: boolean
}

const NoMarkups = ({ isLoading, isIncomplete }: NoMarkupsProps) => (
  <EmptyState.Root className="size-full">
    {isLoading ? <Loading /> : <EmptyState.Icon icon={ICON_DEFINITIONS.annotationsHistory} />}
    <EmptyState.Title>{translate(`canvas.annotationsHistory.title${isLoading ? '.loading' : ''}`)}</EmptyState.Title>
    {!isLoading && (
      <EmptyState.Description>
        {isIncomplete ? INCOMPLETE : translate('canvas.annotationsHistory.description')}
      </EmptyState.Description>
    )}
  </EmptyState.Root>
)

/** What the list lacks */
const Remark = ({ children }: { readonly children: string }) => (
  <p role="status" className="shrink-0 bg-back-200 px-3 py-1.5 text-xs">
    {children}
  </p>
)

function UnreadablePages({ pages }: { readonly pages: readonly number[] }) {
  const numbers = `${pages.slice(0, 5).join(', ')}${pages.length > 5 ? ' …' : ''}`
  const where = `${pages.length === 1 ? 'page' : 'pages'} ${numbers}`
  return <Remark>{`The file's markups on ${where} can't be read. All others are listed.`}</Remark>
}

/** The rows that the search and the filters let through, and all that these can bring back */
function useFilteredRows(rows: readonly MarkupRow[], viewMode: ViewMode) {
  const view = markupListView.useSelector((state) => state)
  // A letter shows at once in its field, and the list follows when it can.
  const wanted = useDeferredValue(view)
  const shown = useMemo(() => {
    const filters = filtersIn(viewMode, wanted.filters)
    return passing(rows, rowTests({ ...wanted, filters }))
  }, [rows, wanted, viewMode])
  const { showHyperlinks } = view
  const listable = useMemo(
    () => passing(rows, rowTests({ showHyperlinks, search: '', filters: EMPTY_MARKUP_FILTERS })),
    [rows, showHyperlinks],
  )
  return { shown, listable }
}

interface CellContextOptions extends Pick<CellContext, 'actions' | 'isAdvanced' | 'editColor' | 'editText'> {
  readonly documentKey: DocumentKey
  readonly rowSize: keyof typeof ICON_SIZES
}

/** What the cells of all rows have in common. It stays the same until something changes, so the rows aren't drawn again. */
function useCellContext({ documentKey, rowSize, ...rest }: CellContextOptions): CellContext {
  const { actions, isAdvanced, editColor, editText } = rest
  const userId = useStoreSelector(getCurrentUserId)
  const role = useStoreSelector(getDocumentRole(documentKey))
  return useMemo(() => {
    const canMarkup = can('document/markup', role)
    return {
      actions,
      canEdit: ({ annotation }, ignoresLock = false) =>
        canEditAnnotation(annotation, userId, role, canMarkup, ignoresLock),
      isAdvanced,
      iconSize: isAdvanced ? ICON_SIZES[rowSize] : 14,
      renderLayerMenu: (row) => (
        <LayerMenu row={row} documentKey={documentKey} onSelect={(layerId) => void actions.setLayer(row, layerId)} />
      ),
      editColor,
      editText,
    }
  }, [actions, documentKey, role, userId, isAdvanced, rowSize, editColor, editText])
}

function MarkupList({ documentKey, document }: SidePanelProps & { readonly document: DocumentHandle }) {
  const { rows, isLoading: isReading, unreadable } = useMarkupRows(documentKey)
  const fetched = useWholeDocument(documentKey.documentId)
  const isLoading = fetched === 'loading' || isReading
  useShownProgress(isLoading)
  const view = markupListView.useSelector((state) => state)
  const viewport = useViewport()
  const isAtBottom = canvasPanelLayoutStore.useSelector((layout) => layout.panelSlots[PANEL] === 'bottom')
  const viewMode = isAtBottom ? 'advanced' : view.viewMode
  const isAdvanced = viewMode === 'advanced'
  const isCombined = isMultiBookDocumentKey(documentKey)
  const columns = useMemo(() => visibleColumns(view, viewMode), [view, viewMode])
  const grouping = view.grouping ?? 'page'
  // The basic view groups by columns that it has no room for.
  const groupBy = Object.values(MARKUP_LIST_COLUMNS).find(({ id, canGroup }) => canGroup && id === grouping)

  const { shown, listable } = useFilteredRows(rows, viewMode)
  const selection = useStoreSelector((state) => Object.values(getBookSelection(state, documentKey) ?? {})[0])
  const selectedIds = useMemo(() => new Set(selection ?? EMPTY_ARRAY), [selection])
  const [colorRequest, setColorRequest] = useState<ColorRequest | null>(null)
  const [textRequest, setTextRequest] = useState<TextRequest | null>(null)
  const table = useRef<MarkupTableHandle>(null)
  const actions = useMemo(
    () => createRowActions({ documentKey, document, viewport }),
    [documentKey, document, viewport],
  )
  const { rowSize } = view
  const context = useCellContext({
    documentKey,
    actions,
    isAdvanced,
    rowSize,
    editColor: setColorRequest,
    editText: setTextRequest,
  })

  const exportRows = () => {
    const exported = rowsInOrder(sortRows(shown, view.sorting), groupBy)
    return saveMarkupCsv(documentKey, { rows: exported, columns, isCombined })
  }
  const whyNotExport = isCombined ? 'Select a drawing to export markup' : isLoading && 'Markups are still loading'

  if (rows.length === 0) return <NoMarkups isLoading={isLoading} isIncomplete={fetched === 'incomplete'} />
  return (
    <div data-annotations-content className="flex size-full min-h-0 flex-col">
      <TooltipGroup>
        <PanelHeaderPortal minWidth={480} bodyClassName="shrink-0 border-b border-fore-500 px-3 py-1.5">
          <ListHeader
            rows={listable}
            shownCount={shown.length}
            viewMode={viewMode}
            options={
              <>
                <IconButton
                  label="Export markups as CSV"
                  icon={ICON_DEFINITIONS.exportCSV}
                  whyNot={whyNotExport || undefined}
                  onClick={exportRows}
                />
                <ListOptions
                  viewMode={viewMode}
                  canSwitchView={!isAtBottom}
                  groupBy={groupBy}
                  isCombined={isCombined}
                  onReset={() => table.current?.resetColumns()}
                />
              </>
            }
          />
        </PanelHeaderPortal>
      </TooltipGroup>
      {fetched === 'incomplete' && <Remark>{INCOMPLETE}</Remark>}
      {unreadable.length > 0 && <UnreadablePages pages={unreadable} />}
      <div className="relative min-h-0 flex-1">
        <MarkupTable
          ref={table}
          rows={shown}
          columns={columns}
          viewMode={viewMode}
          groupBy={groupBy}
          isCombined={isCombined}
          selectedIds={selectedIds}
          context={context}
          filterBar={isAdvanced && view.filterBarVisible && <FilterBar columns={columns} rows={rows} />}
        />
        {colorRequest && (
          <ColorEditor
            key={colorRequest.row.id}
            request={colorRequest}
            actions={actions}
            // A tap on another row's colour has opened that one by now.
            onClose={() => setColorRequest((latest) => (latest === colorRequest ? null : latest))}
          />
        )}
        {textRequest && (
          <TextEditor
            key={`${textRequest.field} ${textRequest.row.id}`}
            request={textRequest}
            row={rows.find(({ id }) => id === textRequest.row.id)}
            actions={actions}
            onClose={() => setTextRequest((latest) => (latest === textRequest ? null : latest))}
          />
        )}
      </div>
    </div>
  )
}

/** All markups of a document, to search, sort, change and hand on */
export function MarkupListPanel({ documentKey }: SidePanelProps) {
  const document = useContext(DocumentHandleContext)
  return document && <MarkupList documentKey={documentKey} document={document} />
}
