import { useEffect, useState } from 'react'
import { includesIgnoringSpaces } from '@/core/values/text'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { LogoWatermark } from '@/ui/icons/logo'
import { QlIcon } from '@/ui/icons/ql-icon'
import { ThemeStyleProvider } from '@/ui/style/themes'
import type { ShowcaseMode } from './section'
import {
  DEPRECATED_SHOWCASE_SECTIONS,
  SECTION_GROUPS,
  type SectionGroup,
  SHOWCASE_SECTIONS,
  type ShowcaseSection,
} from './section-table'

function matches(section: ShowcaseSection, query: string): boolean {
  const text = `${section.title} ${section.id} ${section.words ?? ''}`
  return query
    .split(' ')
    .filter(Boolean)
    .every((word) => includesIgnoringSpaces({ string: text, substring: word }))
}

interface HeaderProps {
  mode: ShowcaseMode
  setMode: (mode: ShowcaseMode) => void
  deprecated: boolean
  setDeprecated: (deprecated: boolean) => void
  query: string
  setQuery: (query: string) => void
}

function Header({ mode, setMode, deprecated, setDeprecated, query, setQuery }: HeaderProps) {
  return (
    <header className="elevation-sm z-10 flex flex-wrap items-center gap-x-6 gap-y-2 bg-back-100 px-4 py-2 text-sm sm:px-6">
      <LogoWatermark width={110} className="mr-auto" />
      <label className="border-fore-400 flex h-8 w-full items-center gap-2 rounded-full border px-3 focus-within:border-primary-500 sm:w-64">
        <QlIcon icon={ICON_DEFINITIONS.search} className="text-fore-200" />
        <input
          type="search"
          aria-label="Search components"
          placeholder="Search components"
          value={query}
          onChange={(event) => setQuery(event.target.value)}
          className="placeholder:text-fore-300 min-w-0 flex-1 bg-transparent outline-none"
        />
      </label>
      <label className="flex items-center gap-2">
        Deprecated components:
        <input type="checkbox" checked={deprecated} onChange={() => setDeprecated(!deprecated)} />
      </label>
      <div className="flex items-center gap-2">
        Switch theme mode:
        <button
          type="button"
          aria-label={`Switch to ${mode === 'dark' ? 'light' : 'dark'} mode`}
          className="grid size-7 cursor-pointer place-items-center rounded-full hover:bg-back-300"
          onClick={() => setMode(mode === 'dark' ? 'light' : 'dark')}
        >
          <span className={`size-3 rounded-full ${mode === 'dark' ? 'bg-white' : 'bg-black'}`} />
        </button>
      </div>
    </header>
  )
}

function TableOfContents({ sections }: { sections: readonly ShowcaseSection[] }) {
  return (
    <nav aria-labelledby="tableOfContents" className="px-4 pt-5 sm:px-6">
      <h1 id="tableOfContents" className="mb-3 text-2xl font-semibold">
        Contents
      </h1>
      <div className="grid grid-cols-2 gap-6 lg:grid-cols-4">
        {(Object.keys(SECTION_GROUPS) as SectionGroup[]).map((group) => (
          <div key={group}>
            <b className="text-sm">{SECTION_GROUPS[group]}</b>
            <ul className="mt-1.5 flex flex-col gap-1 text-sm">
              {sections
                .filter((section) => section.group === group)
                .map((section) => (
                  <li key={section.id}>
                    <a href={`#${section.id}`} className="text-fore-200 hover:text-fore-100 hover:underline">
                      {section.title}
                    </a>
                  </li>
                ))}
            </ul>
          </div>
        ))}
      </div>
    </nav>
  )
}

/** Every component of the kit in its variants and states. */
export default function Showcase() {
  const [mode, setMode] = useState<ShowcaseMode>('light')
  const [deprecated, setDeprecated] = useState(false)
  const [query, setQuery] = useState('')

  useEffect(() => {
    const id = decodeURIComponent(window.location.hash.slice(1))
    if (id) document.getElementById(id)?.scrollIntoView()
  }, [])

  const sections = (deprecated ? DEPRECATED_SHOWCASE_SECTIONS : SHOWCASE_SECTIONS).filter((s) => matches(s, query))
  return (
    <ThemeStyleProvider.Root mode={mode}>
      <div className={`text-fore-100 flex h-full flex-col bg-back-100 ${mode}`}>
        <Header {...{ mode, setMode, deprecated, setDeprecated, query, setQuery }} />
        <main className="min-h-0 flex-1 overflow-y-auto">
          <TableOfContents sections={sections} />
          {sections.length === 0 && <p className="text-fore-200 px-6 py-10 text-sm">No component matches “{query}”.</p>}
          {sections.map(({ id, Component }) => (
            <Component key={id} id={id} mode={mode} />
          ))}
        </main>
      </div>
    </ThemeStyleProvider.Root>
  )
}
