import { useState } from 'react'
import { includesIgnoringSpaces } from '@/core/text/search-text'
import { ICON_DEFINITIONS, type IconDefinition, STATE_ICONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { SearchInput } from '@/ui/kit/input/extendable-input'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = { group: 'atoms', id: 'icon', title: 'Icon', words: 'QlIcon pictogram' }

type IconMap = Readonly<Record<string, IconDefinition>>

/** With a query, keys that match come first, then names that do; the rest follows by key. */
export function iconGalleryEntries(icons: IconMap, query: string): (readonly [key: string, icon: IconDefinition])[] {
  const found = (string: string) => includesIgnoringSpaces({ string, substring: query })
  const rank = ([key, icon]: readonly [string, IconDefinition]) => (found(key) ? 0 : found(icon.name) ? 1 : 2)
  return Object.entries(icons)
    .filter((entry) => rank(entry) < 2)
    .sort((a, b) => rank(a) - rank(b) || a[0].localeCompare(b[0]))
}

/** Lets a long name break between its words. */
const breakable = (name: string) => name.replaceAll(/(?<=[a-z])(?=[A-Z])/g, '\u200b')

function IconTile({ icon, subtitle }: { icon: IconDefinition; subtitle: string }) {
  return (
    <li className="flex flex-col items-center gap-2 overflow-hidden px-1 pt-3 text-center">
      <QlIcon icon={icon} width={20} className="text-fore-200" />
      <span className="w-full text-2xs" title={subtitle}>
        {breakable(icon.name)}
      </span>
    </li>
  )
}

export default function Icons({ id }: SectionProps) {
  const [query, setQuery] = useState('')
  const icons = iconGalleryEntries(ICON_DEFINITIONS, query)
  return (
    <Section title="Icons" id={id}>
      <div className="flex flex-wrap items-center gap-3 text-sm">
        Search icons:
        <SearchInput
          variant="outline"
          ghost
          size="sm"
          inputProps={{ 'aria-label': 'Search icons' }}
          value={query}
          onValueChange={setQuery}
          showClearButton={query !== ''}
          onClear={() => setQuery('')}
        />
        <span className="text-fore-200 text-xs tabular-nums">{icons.length}</span>
      </div>
      <ul className="mt-4 grid auto-rows-[72px] grid-cols-[repeat(auto-fill,minmax(96px,1fr))]">
        {icons.map(([key, icon]) => (
          <IconTile key={key} icon={icon} subtitle={key} />
        ))}
      </ul>
      <Heading title="States" note="The spinner, and the filled forms of sidebar buttons whose panel is open" />
      <ul className="grid auto-rows-[72px] grid-cols-[repeat(auto-fill,minmax(96px,1fr))]">
        {Object.entries(STATE_ICONS).map(([key, icon]) => (
          <IconTile key={key} icon={icon} subtitle={key} />
        ))}
      </ul>
    </Section>
  )
}
