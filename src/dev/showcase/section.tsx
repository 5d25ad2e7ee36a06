/*
 * Gives the showcase its common layout: a framed section with a title and a link back to the top,
 * and within it headings, labelled rows and small named samples. It also defines the props that a
 * section's component receives. The pieces hold no state and just arrange their children.
 */
import type { ComponentProps, ReactNode } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'

export type ShowcaseMode = 'light' | 'dark'

export interface SectionProps {
  /**
   * Matches the id of the section's entry, which is the anchor in the page.
   */
  id: string
  /** For content that is rendered outside the page's themed root: dialogs and lists. */
  mode: ShowcaseMode
}

/**
 * The native title is left out because title is a required string here, shown as the heading and
 * used as the accessible name.
 */
interface SectionFrameProps extends Omit<ComponentProps<'section'>, 'title'> {
  title: string
  /**
   * Class names for the box around the children, not a style object.
   */
  contentStyle?: string
}

/** The frame of every section of the showcase. */
export function Section({ title, contentStyle = '', className = '', children, ...rest }: SectionFrameProps) {
  // The rest is spread last, so an id passed in lands on the section and a caller's aria-label
  // replaces the title.
  return (
    <section
      aria-label={title}
      className={`border-fore-500 m-3 scroll-mt-4 rounded-lg border bg-back-100 sm:m-6 ${className}`}
      {...rest}
    >
      <header className="border-fore-500 flex items-center justify-between gap-4 border-b px-4 py-2.5 sm:px-5">
        <h2 className="text-xl font-semibold">{title}</h2>
        <a
          href="#tableOfContents"
          className="text-fore-200 flex shrink-0 items-center gap-1.5 rounded-sm text-xs hover:underline"
        >
          {'Back to top '}
          <QlIcon icon={ICON_DEFINITIONS.arrowUp} />
        </a>
      </header>
      <div className={`p-4 sm:p-5 ${contentStyle}`}>{children}</div>
    </section>
  )
}

export function Heading({ title, note }: { title: string; note?: ReactNode }) {
  // The first heading in its parent drops the top margin, so that it doesn't add to the section's
  // padding.
  return (
    <div className="mt-6 mb-2 first:mt-0">
      <h3 className="text-md font-semibold">{title}</h3>
      {note && <p className="text-fore-200 text-xs">{note}</p>}
    </div>
  )
}

export function Row({ label, children }: { label: string; children: ReactNode }) {
  // The label stands above the content on narrow screens and beside it, at a fixed width, from the
  // sm width up.
  return (
    <div className="flex flex-col gap-x-4 gap-y-1.5 py-2 sm:flex-row sm:items-center">
      <div className="text-fore-200 w-32 shrink-0 text-xs font-semibold">{label}</div>
      <div className="flex min-w-0 flex-1 flex-wrap items-center gap-3">{children}</div>
    </div>
  )
}

/** A small thing with its name beside it. */
export function Named({ name, children }: { name: string; children: ReactNode }) {
  return (
    <span className="flex items-center gap-2 text-xs">
      {children}
      {name}
    </span>
  )
}
