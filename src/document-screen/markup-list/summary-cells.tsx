import type { ReactNode } from 'react'
import { uniqueValues } from '@/core/values/lists'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { cx } from '@/ui/style/class-names'
import { colorsOfRows, Swatches } from './color-swatches'
import { cellStyle } from './column-headers'
import type { MarkupColumn } from './columns'
import type { ListLine } from './list-lines'
import type { CellContext } from './markup-cells'
import { sumText } from './markup-measurements'
import type { MarkupRow } from './markup-rows'

export const Chevron = ({ isOpen }: { readonly isOpen: boolean }) => (
  <QlIcon
    icon={ICON_DEFINITIONS.chevronDown}
    width={8}
    className={cx('mx-auto shrink-0 text-fore-200 transition-transform duration-200', !isOpen && '-rotate-90')}
  />
)

const groupName = (rows: readonly MarkupRow[]): string => uniqueValues(rows.map(({ toolName }) => toolName)).join(', ')

interface SummaryCellsProps {
  readonly line: Exclude<ListLine, { kind: 'markup' }>
  readonly columns: readonly MarkupColumn[]
  readonly context: CellContext
}

/** What a heading, or a group of markups, says of all below it */
export function SummaryCells({ line, columns, context }: SummaryCellsProps) {
  const { rows, isOpen } = line
  const named = columns.find(({ id, measurement }) => id !== 'type' && !measurement)
  const lockable = rows.filter((row) => context.canEdit(row, true))
  const areLocked = lockable.length > 0 && lockable.every(({ annotation }) => annotation.isLocked)
  function contentOf(column: MarkupColumn): ReactNode {
    if (column.id === 'type') return <Chevron isOpen={isOpen} />
    // The heading may reach beyond its column: the ones beside it are empty.
    if (column === named) {
      return (
        <span className="z-1 flex w-max shrink-0 items-center gap-1 font-semibold whitespace-nowrap">
          {line.kind === 'group' && <QlIcon icon={ICON_DEFINITIONS.groupAnnotations} width={10} />}
          {line.kind === 'heading' ? line.title : groupName(rows)}
          <span className="font-normal text-fore-200">({rows.length})</span>
        </span>
      )
    }
    if (column.measurement && column.measurement !== 'depth') {
      const { measurement } = column
      const sum = sumText(rows.map((row) => row.measurements[measurement]))
      return (
        <b className="ml-auto truncate" title={sum}>
          {sum}
        </b>
      )
    }
    if (column.id === 'color') return <Swatches colors={colorsOfRows(rows)} width={column.width} />
    if (column.id === 'lock' && line.kind === 'heading') {
      return (
        <Button
          size={null}
          tight
          tabIndex={-1}
          aria-label={areLocked ? 'Unlock all' : 'Lock all'}
          disabled={lockable.length === 0}
          className="mx-auto size-6 justify-center text-fore-200"
          onClick={(event) => {
            event.stopPropagation()
            void context.actions.toggleLock(lockable)
          }}
        >
          <QlIcon icon={areLocked ? ICON_DEFINITIONS.lock : ICON_DEFINITIONS.unlock} width={12} />
        </Button>
      )
    }
    return null
  }
  return columns.map((column) => (
    <span
      key={column.id}
      data-expand={column.id === 'type' || undefined}
      className={cx(
        'flex h-full shrink-0 items-center',
        column !== named && 'overflow-hidden',
        !column.isFixed && 'px-1.5',
      )}
      style={cellStyle(column, context.isAdvanced)}
    >
      {contentOf(column)}
    </span>
  ))
}
