import { Submenu } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { DropdownMenu } from '@/ui/kit/menu'
import { columnLabel, MARKUP_LIST_COLUMNS, type MarkupColumn } from './columns'
import {
  isColumnShown,
  markupListView,
  type RowSize,
  setListView,
  toggleColumnVisibility,
  type ViewMode,
} from './view-state'

const ROW_SIZES: Readonly<Record<RowSize, string>> = { large: 'Large', default: 'Default', compact: 'Compact' }

interface ListOptionsProps {
  readonly viewMode: ViewMode
  /** At the bottom of the screen there is room for all columns, always. */
  readonly canSwitchView: boolean
  readonly groupBy: MarkupColumn | undefined
  readonly isCombined: boolean
  /** Brings back how the columns were at first. */
  readonly onReset: () => void
}

interface ChoiceProps {
  readonly label: string
  readonly value: string
  readonly choices: readonly (readonly [value: string, label: string])[]
  readonly onChange: (value: string) => void
}

/** A line that tells what is chosen, and opens the other choices */
const Choice = ({ label, value, choices, onChange }: ChoiceProps) => (
  <Submenu hasPictures={false} label={`${label}: ${choices.find(([choice]) => choice === value)?.[1] ?? ''}`}>
    <DropdownMenu.RadioGroup value={value} onValueChange={onChange}>
      {choices.map(([choice, name]) => (
        <DropdownMenu.MenuItem key={choice} type="radio" select showIndicator value={choice}>
          {name}
        </DropdownMenu.MenuItem>
      ))}
    </DropdownMenu.RadioGroup>
  </Submenu>
)

function AdvancedOptions({ groupBy, isCombined, onReset }: Omit<ListOptionsProps, 'viewMode' | 'canSwitchView'>) {
  const view = markupListView.useSelector((state) => state)
  const columns = Object.values(MARKUP_LIST_COLUMNS)
  return (
    <>
      <DropdownMenu.Label className="px-2 pt-1 pb-0.5 text-2xs font-semibold text-fore-200">Columns</DropdownMenu.Label>
      {columns
        .filter(({ label }) => label)
        .map((column) => {
          const isGrouped = column === groupBy
          return (
            <DropdownMenu.MenuItem
              key={column.id}
              type="checkbox"
              select
              showIndicator
              checked={isGrouped || isColumnShown(view, column.id)}
              disabled={isGrouped}
              title={isGrouped ? 'Grouped columns cannot be hidden' : undefined}
              onCheckedChange={() => void toggleColumnVisibility(column.id)}
            >
              {columnLabel(column, isCombined)}
              {isGrouped && (
                <>
                  <QlIcon icon={ICON_DEFINITIONS.lock} width={10} />
                  <QlIcon icon={ICON_DEFINITIONS.check} className="ml-auto" />
                </>
              )}
            </DropdownMenu.MenuItem>
          )
        })}
      <DropdownMenu.Separator />
      <Choice
        label="Group by"
        value={groupBy?.id ?? ''}
        choices={[
          ['', 'None'],
          ...columns
            .filter(({ canGroup }) => canGroup)
            .map((column) => [column.id, columnLabel(column, isCombined)] as const),
        ]}
        onChange={(next) => void setListView({ grouping: next })}
      />
      <Choice
        label="Size"
        value={view.rowSize}
        choices={Object.entries(ROW_SIZES)}
        onChange={(next) => void setListView({ rowSize: next as RowSize })}
      />
      <DropdownMenu.Separator />
      <DropdownMenu.Item select onSelect={() => void setListView({ columnSizing: {} })}>
        Distribute
      </DropdownMenu.Item>
      <DropdownMenu.Item select onSelect={onReset}>
        Reset
      </DropdownMenu.Item>
      <DropdownMenu.Separator />
    </>
  )
}

/** How the list looks: its columns, groups and sizes */
export function ListOptions({ viewMode, canSwitchView, ...advanced }: ListOptionsProps) {
  const showHyperlinks = markupListView.useSelector((view) => view.showHyperlinks)
  const isAdvanced = viewMode === 'advanced'
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <IconButton label="List options" icon={ICON_DEFINITIONS.settings} />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content align="start" side="right" sideOffset={8} className="w-56 overflow-y-auto">
        {canSwitchView && (
          <DropdownMenu.MenuItem
            type="checkbox"
            select
            showIndicator
            checked={isAdvanced}
            onCheckedChange={(isOn) => void setListView({ viewMode: isOn ? 'advanced' : 'basic' })}
          >
            Advanced View
          </DropdownMenu.MenuItem>
        )}
        {canSwitchView && <DropdownMenu.Separator />}
        {isAdvanced && <AdvancedOptions {...advanced} />}
        <DropdownMenu.MenuItem
          type="checkbox"
          select
          showIndicator
          checked={showHyperlinks}
          onCheckedChange={(isOn) => void setListView({ showHyperlinks: isOn })}
        >
          Show navigation links
        </DropdownMenu.MenuItem>
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}
