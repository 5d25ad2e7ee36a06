import { useMemo, useState } from 'react'
import { useSetState } from '@/core/hooks/state'
import { useStoreSelector } from '@/core/store/access'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { Button } from '@/ui/kit/button/button'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { T } from '@/ui/messages/lookup'
import { useBuilder } from '../builder-state'
import { findCardSize, PageCardView } from '../page-card/page-card'
import { CardGrid } from '../page-grid/card-grid'
import { useGridLayout } from '../page-grid/grid-layout'
import { movedPageIds } from '../page-history'
import { cardsOf, groupPagesIntoRanges } from '../page-ranges'

const COLUMN_WIDTH = 150

interface ExtractDialogProps {
  readonly onExtract: (pageIds: readonly string[]) => Promise<void>
  readonly onClose: () => void
}

/** The selected pages alone, in an order of their own: the document around them stays as it is. */
export function ExtractDialog({ onExtract, onClose }: ExtractDialogProps) {
  const { documentId, pageIds, selection, expanded: shown } = useBuilder()
  const pages = useStoreSelector(getDocumentPages(documentId))
  const [order, setOrder] = useState(() => pageIds.filter((id) => selection.ids.has(id)))
  const [expanded, setExpanded] = useSetState(shown)
  const cards = useMemo(() => {
    const byId = new Map(pages.map((page) => [page.id, page]))
    return cardsOf(groupPagesIntoRanges(order.flatMap((id) => byId.get(id) ?? [])), expanded)
  }, [pages, order, expanded])
  const { measure, columns, width, gap, padding, isMeasured } = useGridLayout(COLUMN_WIDTH)
  const size = useMemo(() => findCardSize(width, pages), [width, pages])
  return (
    <Dialog.Root open onOpenChange={(isOpen) => isOpen || onClose()}>
      <Dialog.Content className="h-[60dvh] max-h-full w-[50rem]">
        <header className="p-5 pb-3">
          <Dialog.Title className="text-lg">
            <T t="builder.extract.title" isPlural={order.length !== 1} count={order.length} />
          </Dialog.Title>
          <Dialog.Description className="text-fore-200 text-sm">
            <T t="builder.extract.description" />
          </Dialog.Description>
          <Dialog.Close className="absolute top-3 right-3" />
        </header>
        <div ref={measure} className="min-h-0 flex-1">
          {isMeasured && (
            <CardGrid
              cards={cards}
              onMove={(ids, before) => setOrder((current) => movedPageIds(current, new Set(ids), before))}
              columns={columns}
              cellWidth={width}
              cellHeight={size.height}
              gap={gap}
              padding={padding}
              scrollerProps={{ 'aria-label': 'Pages to extract' }}
            >
              {(card) => (
                <PageCardView
                  card={card}
                  documentId={documentId}
                  size={size}
                  selection="none"
                  hasMark={false}
                  hasColor
                  onExpand={({ range, isExpanded }) =>
                    isExpanded ? setExpanded.removeAll(range.pageIds) : setExpanded.addAll(range.pageIds)
                  }
                />
              )}
            </CardGrid>
          )}
        </div>
        <footer className="flex justify-end p-4">
          <Button
            {...MAIN_BUTTON}
            onClick={() => {
              onClose()
              void onExtract(order)
            }}
          >
            <T t="builder.extract.button" />
          </Button>
        </footer>
      </Dialog.Content>
    </Dialog.Root>
  )
}
