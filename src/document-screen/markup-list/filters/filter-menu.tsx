import { ToolIcon } from '@/canvas/interaction/tool-icons'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Popover } from '@/ui/kit/popover'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import type { MarkupRow } from '../markup-rows'
import {
  clearAllFilters,
  filtersIn,
  hasActiveFilters,
  type ListFilter,
  markupListView,
  toggleMenuFilter,
} from '../view-state'
import { type FilterOption, filterOptions } from './filter-options'

const SECTIONS = [
  ['author', 'canvas.annotationsHistory.filter.author'],
  ['type', 'canvas.annotationsHistory.filter.type'],
  ['color', 'canvas.annotationsHistory.filter.color'],
  ['layer', 'canvas.annotationsHistory.filter.layer'],
] as const

function Tag({
  name,
  option,
  isActive,
}: {
  readonly name: ListFilter
  readonly option: FilterOption
  readonly isActive: boolean
}) {
  const { value, label, isPresent } = option
  const common = {
    size: null,
    'aria-pressed': isActive,
    title: label,
    onClick: () => void toggleMenuFilter(name, value),
  }
  if (name === 'color') {
    return (
      <Button
        {...common}
        aria-label={value}
        className={cx(
          'size-5 rounded-full forced-color-adjust-none shadow-[inset_0_0_0_1px_rgb(128_128_128/0.4)] pointer-coarse:size-8',
          isActive && 'outline-2 outline-offset-2 outline-ink-400',
          !isPresent && 'opacity-60',
        )}
        style={{ backgroundColor: value }}
      />
    )
  }
  return (
    <Button
      {...common}
      className={cx(
        'max-w-60 gap-1.5 rounded-md border px-2 py-1 text-xs pointer-coarse:min-h-9',
        isActive ? 'border-ink-400 text-fore-100' : 'border-fore-500 text-fore-200',
        !isPresent && !isActive && 'opacity-30',
      )}
    >
      {name === 'type' && <ToolIcon toolId={value} disabled size={12} />}
      <span className="truncate">{label}</span>
    </Button>
  )
}

function FilterSections({ rows }: { readonly rows: readonly MarkupRow[] }) {
  const state = markupListView.useSelector((view) => view)
  const view = { ...state, filters: filtersIn('basic', state.filters) }
  return (
    <div className="flex flex-col gap-4 p-4">
      <div className="flex min-h-7 items-center justify-between">
        <h3 className="text-sm font-semibold">{translate('canvas.annotationsHistory.filter.title')}</h3>
        {hasActiveFilters(view.filters) && (
          <Button size="xs" onClick={() => void clearAllFilters()}>
            {translate('canvas.annotationsHistory.filter.button.clear')}
          </Button>
        )}
      </div>
      {SECTIONS.map(([name, title]) => {
        const options = filterOptions(name, rows, view)
        if (options.length === 0) return null
        return (
          <section key={name} className="flex flex-col gap-2">
            <h4 className="text-xs font-semibold text-fore-200">{translate(title)}</h4>
            <div className="flex flex-wrap gap-2">
              {options.map((option) => (
                <Tag
                  key={option.value}
                  name={name}
                  option={option}
                  isActive={view.filters[name]?.includes(option.value) ?? false}
                />
              ))}
            </div>
          </section>
        )
      })}
    </div>
  )
}

/** What is chosen here is shown alone. */
export function FilterMenu({
  rows,
  whyNot,
}: {
  readonly rows: readonly MarkupRow[]
  readonly whyNot: string | undefined
}) {
  const hasFilters = markupListView.useSelector(({ filters }) => hasActiveFilters(filtersIn('basic', filters)))
  return (
    <Popover.Root>
      <Popover.Trigger asChild>
        <IconButton
          label={translate('canvas.annotationsHistory.filter.title')}
          icon={ICON_DEFINITIONS.filter}
          isOn={hasFilters}
          whyNot={whyNot}
        />
      </Popover.Trigger>
      <Popover.Content align="end" className="w-100 max-w-[calc(100vw-16px)]">
        <FilterSections rows={rows} />
      </Popover.Content>
    </Popover.Root>
  )
}
