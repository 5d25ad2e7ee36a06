import type { ReactNode } from 'react'
import { ToolIcon } from '@/canvas/interaction/tool-icons'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { Popover } from '@/ui/kit/popover'
import { cx } from '@/ui/style/class-names'
import { ColorSwatch } from '../color-swatches'
import { widthOf } from '../column-headers'
import type { MarkupColumn } from '../columns'
import type { MarkupRow } from '../markup-rows'
import { type DateRange, type ListFilter, markupListView, setColumnFilter, toggleBarFilter } from '../view-state'
import { filterOptions } from './filter-options'

const DATE_RANGES: Readonly<Record<DateRange, string>> = {
  today: 'Today',
  last7: 'Last 7 days',
  last30: 'Last 30 days',
}

interface ChoiceProps {
  readonly isChosen: boolean
  readonly isFaint?: boolean
  readonly onClick: () => void
  readonly children: ReactNode
}

const Choice = ({ isChosen, isFaint = false, onClick, children }: ChoiceProps) => (
  <Button
    size={null}
    role="menuitemcheckbox"
    aria-checked={isChosen}
    className={cx(
      'min-h-7 w-full gap-2 rounded-sm px-2 text-left text-xs pointer-coarse:min-h-9',
      isFaint && 'opacity-60',
    )}
    onClick={onClick}
  >
    <span className="flex min-w-0 flex-1 items-center gap-2">{children}</span>
    {isChosen && <QlIcon icon={ICON_DEFINITIONS.check} width={10} />}
  </Button>
)

const Footer = ({ children }: { readonly children: ReactNode }) => (
  <div className="mt-1 flex justify-end border-t border-fore-500 pt-1">{children}</div>
)

function ListChoices({ name, rows }: { readonly name: ListFilter; readonly rows: readonly MarkupRow[] }) {
  const view = markupListView.useSelector((state) => state)
  const accepted = view.filters[name]
  const options = filterOptions(name, rows, view)
  const all = options.map(({ value }) => value)
  return (
    <>
      <div className="flex max-h-72 flex-col overflow-y-auto">
        {options.length === 0 && <p className="p-2 text-xs text-fore-200">No options available</p>}
        {options.map(({ value, label, isPresent }) => (
          <Choice
            key={value}
            isChosen={accepted?.includes(value) ?? true}
            isFaint={!isPresent}
            onClick={() => void toggleBarFilter(name, value, all)}
          >
            {name === 'type' && <ToolIcon toolId={value} disabled size={12} />}
            {name === 'color' && <ColorSwatch color={value} opacity={1} />}
            <span className="truncate">{label}</span>
          </Choice>
        ))}
      </div>
      <Footer>
        <Button
          size="xs"
          className="mr-auto"
          disabled={accepted === null}
          onClick={() => void setColumnFilter(name, null)}
        >
          Select all
        </Button>
        <Button size="xs" disabled={accepted?.length === 0} onClick={() => void setColumnFilter(name, [])}>
          Clear
        </Button>
      </Footer>
    </>
  )
}

function DateChoices() {
  const range = markupListView.useSelector(({ filters }) => filters.date)
  return (
    <>
      {Object.entries(DATE_RANGES).map(([key, label]) => (
        <Choice
          key={key}
          isChosen={range === key}
          onClick={() => void setColumnFilter('date', range === key ? null : (key as DateRange))}
        >
          {label}
        </Choice>
      ))}
      <Footer>
        <Button size="xs" disabled={range === null} onClick={() => void setColumnFilter('date', null)}>
          Clear
        </Button>
      </Footer>
    </>
  )
}

function Summary({ column }: { readonly column: MarkupColumn }) {
  const filters = markupListView.useSelector((view) => view.filters)
  const { filter } = column
  if (!filter) return null
  if (column.id === 'type') return <QlIcon icon={ICON_DEFINITIONS.filter} width={10} className="mx-auto" />
  if (!filters[filter]) return <span className="text-fore-300">All</span>
  if (filter === 'date') return <span className="truncate">{filters.date && DATE_RANGES[filters.date]}</span>
  const accepted = filters[filter] ?? []
  if (accepted.length === 0) return '-'
  if (filter === 'color') {
    return (
      <span className="flex gap-1 overflow-hidden">
        {accepted.map((color) => (
          <ColorSwatch key={color} color={color} opacity={1} />
        ))}
      </span>
    )
  }
  const [first] = accepted
  return (
    <span className="flex min-w-0 gap-1" title={accepted.join(', ')}>
      <span className="truncate">{first}</span>
      {accepted.length > 1 && <span className="shrink-0">+{accepted.length - 1}</span>}
    </span>
  )
}

/** A filter below the head of each column: what is unticked is hidden. */
export function FilterBar({
  columns,
  rows,
}: {
  readonly columns: readonly MarkupColumn[]
  readonly rows: readonly MarkupRow[]
}) {
  const filters = markupListView.useSelector((view) => view.filters)
  return (
    <div className="flex w-max min-w-full border-b border-fore-500 bg-back-100">
      {columns.map((column) => {
        const { filter } = column
        const style = { width: widthOf(column) }
        if (!filter) return <span key={column.id} className="h-6 shrink-0" style={style} />
        return (
          <Popover.Root key={column.id}>
            <Popover.Trigger asChild>
              <Button
                size={null}
                tight
                aria-label={`Filter ${column.label || 'tools'}`}
                className={cx(
                  'h-6 shrink-0 overflow-hidden border-l-2 px-1 text-2xs',
                  filters[filter] === null ? 'border-transparent' : 'border-ink-400 text-ink-400 dark:text-ink-200',
                )}
                style={style}
              >
                <Summary column={column} />
              </Button>
            </Popover.Trigger>
            <Popover.Content align="start" className="w-56 p-1">
              {filter === 'date' ? <DateChoices /> : <ListChoices name={filter} rows={rows} />}
            </Popover.Content>
          </Popover.Root>
        )
      })}
    </div>
  )
}
