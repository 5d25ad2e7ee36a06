import type { ComponentType } from 'react'
import type { SectionProps } from './section'

export const SECTION_GROUPS = { atoms: 'Atoms', molecules: 'Molecules', organisms: 'Organisms', demo: 'Demo' } as const
export type SectionGroup = keyof typeof SECTION_GROUPS

/** What a section's file exports beside its component. */
export interface SectionEntry {
  group: SectionGroup
  /** Anchor of the section in the page */
  id: string
  title: string
  /** Further words under which the search finds it, such as the names of the components shown */
  words?: string
  /** Belongs to one of the older kits */
  deprecated?: boolean
}

export interface ShowcaseSection extends SectionEntry {
  Component: ComponentType<SectionProps>
}

const modules = import.meta.glob<{ entry: SectionEntry; default: ComponentType<SectionProps> }>('./sections/*.tsx', {
  eager: true,
})

const allSections: readonly ShowcaseSection[] = Object.values(modules)
  .map(({ entry, default: Component }) => ({ ...entry, Component }))
  .sort((a, b) => a.title.localeCompare(b.title))

export const SHOWCASE_SECTIONS = allSections.filter((section) => !section.deprecated)
export const DEPRECATED_SHOWCASE_SECTIONS = allSections.filter((section) => section.deprecated)
