import { useEffect, useState } from 'react'
import { includesIgnoringSpaces } from '@/core/text/search-text'
import { LogoWatermark } from '@/ui/icons/logo'
import { Switch } from '@/ui/kit/checkbox-switch'
import { ComponentsRoot } from '@/ui/kit/event-bus'
import { SearchInput } from '@/ui/kit/input/extendable-input'
import { ThemeStyleProvider } from '@/ui/style/themes'
import { useMessagesBelow } from '@/ui/toasts/bars'
import { installIconGenerator } from './icon-generator'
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
    <header
      ref={useMessagesBelow()}
      className="elevation-sm z-10 flex flex-wrap items-center gap-x-2 gap-y-2 bg-back-100 px-4 py-2 text-xs sm:gap-x-6 sm:px-6 sm:text-sm"
    >
      <LogoWatermark width={100} className="mr-auto" />
      <SearchInput
        shape="pill"
        variant="outline"
        ghost
        size="sm"
        type="search"
        placeholder="Search components"
        value={query}
        onValueChange={setQuery}
        showClearButton={query !== ''}
        onClear={() => setQuery('')}
        className="w-full max-sm:order-last sm:w-64"
      />
      <label className="flex items-center gap-2">
        Deprecated components:
        <Switch color="primary" checked={deprecated} onValueChange={() => setDeprecated(!deprecated)} />
      </label>
      <div className="flex items-center gap-2">
        <span className="max-lg:hidden">Switch theme mode:</span>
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

  useEffect(installIconGenerator, [])
  useEffect(() => {
    const id = decodeURIComponent(window.location.hash.slice(1))
    if (id) document.getElementById(id)?.scrollIntoView()
  }, [])

  const sections = (deprecated ? DEPRECATED_SHOWCASE_SECTIONS : SHOWCASE_SECTIONS).filter((s) => matches(s, query))
  return (
    <ThemeStyleProvider.Root mode={mode}>
      <ComponentsRoot style="full">
        <div className={`text-fore-100 flex h-full flex-col bg-back-100 ${mode}`}>
          <Header {...{ mode, setMode, deprecated, setDeprecated, query, setQuery }} />
          <main className="min-h-0 flex-1 overflow-y-auto">
            <TableOfContents sections={sections} />
            {sections.length === 0 && (
              <p className="text-fore-200 px-6 py-10 text-sm">No component matches “{query}”.</p>
            )}
            {sections.map(({ id, Component }) => (
              <Component key={id} id={id} mode={mode} />
            ))}
          </main>
        </div>
      </ComponentsRoot>
    </ThemeStyleProvider.Root>
  )
}
