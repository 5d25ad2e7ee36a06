import { useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useStoreSelector } from '@/core/store/access'
import { DateFromNow } from '@/document-actions/details/dates'
import { getPageById } from '@/documents/store/pages-slice'
import { runCommand } from '@/ui/commands/command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { removeOne } from '@/ui/kit/button/press'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { LongName } from '@/ui/kit/long-name'
import { cx } from '@/ui/style/class-names'
import { BUILDER_COMMANDS } from '../builder-commands'
import { useBuilder } from '../builder-state'
import { PagePicture } from '../page-card/page-picture'
import { SOURCE_LOOKS } from '../page-card/source-looks'
import { CardGrid } from '../page-grid/card-grid'
import { changePagesWithHistory } from '../page-history'
import { describeRange, type PageCard } from '../page-ranges'

const ROW_HEIGHT = 60
const GAP = 2
const PADDING = 8

/** In pixels, of all rows */
export const listHeight = (rows: number): number => rows * (ROW_HEIGHT + GAP) + 2 * PADDING

interface SourceRowProps {
  readonly card: PageCard
  readonly hasColor: boolean
}

function SourceRow({ card, hasColor }: SourceRowProps) {
  const builder = useBuilder()
  const page = useStoreSelector(getPageById(card.id))
  const source = page?.documentBuilderData
  if (!page || !source) return null
  const { pageIds, range } = card
  return (
    <div className="flex size-full select-none items-center gap-2.5 rounded-lg pr-2 in-data-dragged:bg-back-200 in-data-dragged:shadow-md">
      <DragReorder.Grip
        title="Drag to move all pages"
        className="grid h-full w-6 shrink-0 place-items-center text-fore-300"
      >
        <QlIcon icon={ICON_DEFINITIONS.grip} width={10} />
      </DragReorder.Grip>
      <span className="grid w-10 shrink-0 place-items-center">
        <PagePicture page={page} documentId={builder.documentId} side={44} />
      </span>
      <div className="min-w-0 flex-1">
        <LongName name={source.title} className="font-semibold text-xs" />
        <p className="truncate text-2xs text-fore-200 tabular-nums">
          {pageIds.length > 1 ? 'Pages' : 'Page'} {describeRange(range)} - <DateFromNow date={source.createdAt} />
        </p>
      </div>
      {hasColor && range.color && (
        <span aria-hidden className={cx('size-3 shrink-0 rounded-full', SOURCE_LOOKS[range.color].dot)} />
      )}
      <IconButton
        label={`Delete the pages of "${source.title}"`}
        icon={ICON_DEFINITIONS.delete}
        onClick={removeOne(() => void runCommand(BUILDER_COMMANDS.delete, { builder, ids: pageIds }))}
      />
    </div>
  )
}

/** The files whose pages are in the document; each can be moved as a whole. */
export function SourceList({ hasColor }: { readonly hasColor: boolean }) {
  const { documentId, ranges } = useBuilder()
  const [width, setWidth] = useState(0)
  const measure = useResizeObserverRef<HTMLElement>(([entry]) => setWidth(entry?.contentRect.width ?? 0))
  const cards = ranges.map((range): PageCard => {
    const { pageIds } = range
    return { id: pageIds[0] ?? '', index: 0, range, isExpanded: false, pageIds }
  })
  return (
    <div ref={measure} className="min-h-0 flex-1">
      {width > 0 && (
        <CardGrid
          cards={cards}
          onMove={(ids, before) => changePagesWithHistory(documentId, { type: 'movePages', ids, before })}
          columns={1}
          cellWidth={width - 2 * PADDING}
          cellHeight={ROW_HEIGHT}
          gap={GAP}
          padding={PADDING}
          scrollerProps={{ 'aria-label': 'Files' }}
        >
          {(card) => <SourceRow card={card} hasColor={hasColor} />}
        </CardGrid>
      )}
    </div>
  )
}
