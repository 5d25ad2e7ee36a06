import { memo } from 'react'
import { ACTIVE_ENTRY, type WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { cx } from '@/ui/style/class-names'
import { cellStyle } from './column-headers'
import type { MarkupColumn } from './columns'
import type { ListLine } from './list-lines'
import { type CellContext, MarkupCell } from './markup-cells'
import { SummaryCells } from './summary-cells'

interface MarkupLineProps extends WalkedEntry {
  readonly line: ListLine
  readonly columns: readonly MarkupColumn[]
  readonly widths: ReadonlyMap<MarkupColumn, number>
  readonly context: CellContext
  readonly height: number
  readonly isChosen: boolean
  readonly onHover: (line: ListLine) => void
}

/** One line of the list, which hears the clicks. While thousands scroll by, only new ones are drawn. */
export const MarkupLine = memo(function MarkupLine(props: MarkupLineProps) {
  const { line, columns, widths, context, height, isChosen, onHover, ...entry } = props
  return (
    <div
      {...entry}
      role="option"
      tabIndex={-1}
      data-chosen={isChosen || undefined}
      aria-selected={isChosen}
      className={cx(
        'group/row flex min-w-full cursor-pointer items-center border-b border-fore-500/50 bg-back-100 hover:bg-back-200',
        'data-chosen:bg-ink-55 dark:data-chosen:bg-ink-400/30',
        context.isAdvanced && 'w-max',
        line.kind === 'heading' && 'bg-back-200',
        line.kind === 'markup' && line.isMember && 'bg-back-200/60',
        ACTIVE_ENTRY,
      )}
      style={{ height }}
      onPointerEnter={() => onHover(line)}
    >
      {line.kind === 'markup' ? (
        columns.map((column) => (
          <span
            key={column.id}
            className={cx(
              'flex h-full shrink-0 items-center overflow-hidden',
              !column.isFixed && 'px-1.5',
              context.isAdvanced && 'border-l border-fore-500/50 first:border-l-0',
            )}
            style={cellStyle(column, context.isAdvanced)}
          >
            <MarkupCell column={column} row={line.row} width={widths.get(column) ?? 0} context={context} />
          </span>
        ))
      ) : (
        <SummaryCells line={line} columns={columns} context={context} />
      )}
    </div>
  )
})
