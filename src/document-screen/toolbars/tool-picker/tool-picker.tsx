import { type ComponentProps, useMemo, useState } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Input } from '@/ui/kit/input/input'
import { interpolateMessage, translate } from '@/ui/messages/lookup'
import { findPickerTools } from './picker-tools'
import { ToolTile } from './tool-tile'

type ToolPickerProps = Omit<ComponentProps<typeof ToolTile>, 'tool'>

const ALL_TOOLS = findPickerTools('')

/** Every tool that a toolbar can hold */
export function ToolPicker(tile: ToolPickerProps) {
  const [search, setSearch] = useState('')
  const found = useMemo(() => new Set(findPickerTools(search).flatMap(({ tools }) => tools)), [search])
  return (
    <div data-tool-picker className="flex size-full min-h-0 flex-col">
      <header className="flex items-center gap-3 px-4 pt-3 pb-2">
        <h2 className="flex-1 text-sm font-semibold">
          {translate(tile.isReplacement ? 'tools.replace.title' : 'tools.addFavorite')}
        </h2>
        <div className="relative w-40">
          <QlIcon
            icon={ICON_DEFINITIONS.search}
            width={12}
            className="pointer-events-none absolute top-1/2 left-2.5 z-10 -translate-y-1/2 text-fore-300"
          />
          <Input
            size="sm"
            variant="outline"
            className="w-full pl-7 text-xs"
            aria-label={translate('tools.search.placeholder')}
            placeholder={translate('tools.search.placeholder')}
            value={search}
            onValueChange={setSearch}
          />
        </div>
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto px-3 pb-3">
        {ALL_TOOLS.map(({ id, name, tools }) => (
          // Hidden and not taken away: bringing them back would take longer than the next letter.
          <section key={id} aria-label={name} hidden={!tools.some((tool) => found.has(tool))}>
            <h3 className="sticky top-0 z-10 bg-back-100 px-1 py-1.5 text-2xs font-semibold text-fore-300">{name}</h3>
            <div className="grid grid-cols-4 gap-1">
              {tools.map((tool) => (
                <div key={tool.id} hidden={!found.has(tool)}>
                  <ToolTile tool={tool} {...tile} />
                </div>
              ))}
            </div>
          </section>
        ))}
        {found.size === 0 && (
          <p className="px-1 py-6 text-center text-sm text-fore-200">
            {interpolateMessage(translate('tools.noneMatch'), { search })}
          </p>
        )}
      </div>
    </div>
  )
}
