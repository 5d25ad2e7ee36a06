/*
 * Demonstrates list and scroll components side by side, each small component below feeding one of
 * them fixed sample data. The default export places them under headings and holds one piece of
 * state itself, which empties or fills the last list. Scrolling in the long list goes the other
 * way round: the button calls into the list through a ref handle instead of passing props down.
 * The folder rows and tool strips come in pairs that differ in a single prop, so that both
 * directions can be compared at once.
 */
import { useMemo, useRef, useState } from 'react'
import { Button } from '@/ui/kit/button/button'
import { ResponsiveList } from '@/ui/kit/list/responsive-list'
import { VirtualizedList, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { ScrollArea } from '@/ui/kit/scroll-area'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'lists',
  title: 'Lists and scroll areas',
  words: 'VirtualizedList VirtualizedContainer ResponsiveList ScrollArea GradientViewport Navigable ScrollControl',
}

const FOLDERS = ['Home', 'Projects', 'Harbour House', 'Tender documents', 'Lot 3', 'Drawings', 'Revision C']

/**
 * The frame starts at 380 pixels and is resized by the user through CSS alone, so no state follows
 * the width. The browser offers the resize handle just where overflow is not visible, so
 * overflow-hidden must stay beside resize-x. Items that do not fit come back through
 * renderRemainder as an array, of which the count is shown: with two hidden folders it reads +2.
 */
function Folders({ collapseAt }: { collapseAt: 'start' | 'end' }) {
  return (
    <div className="border-fore-500 max-w-full resize-x overflow-hidden rounded-md border p-2" style={{ width: 380 }}>
      <ResponsiveList
        items={FOLDERS}
        collapseAt={collapseAt}
        intersectPadding={47}
        renderItem={(folder) => <span className="block px-2 py-1 text-sm">{folder}</span>}
        renderRemainder={(hidden) => (
          <span className="block rounded-full bg-back-300 px-2 py-1 text-xs font-semibold">+{hidden.length}</span>
        )}
      />
    </div>
  )
}

function LongList() {
  // The empty dependency list keeps the same array across renders, so the 10,000 strings are built
  // once per mount. Numbering starts at 1, so index 6999 holds "Markup 7000", the text that the
  // button looks for.
  const items = useMemo(() => Array.from({ length: 10_000 }, (_, index) => `Markup ${index + 1}`), [])
  // Filled by the list through its _ref prop. It is null until the list has mounted, and the
  // optional call in onClick then does nothing.
  const list = useRef<VirtualListHandle<string>>(null)
  return (
    <div className="flex flex-col items-start gap-3">
      <div className="border-fore-500 h-56 w-72 max-w-full overflow-hidden rounded-md border">
        <VirtualizedList
          items={items}
          _ref={list}
          estimateSize={() => 30}
          stickyHeader={
            <div className="border-fore-500 border-b bg-back-200 px-3 py-1 text-2xs font-semibold">Name</div>
          }
        >
          {({ item }) => (
            <div className="border-fore-500 flex h-full items-center border-b px-3 text-sm tabular-nums">{item}</div>
          )}
        </VirtualizedList>
      </div>
      <Button
        size="sm"
        variant="outline"
        ghost
        onClick={() => list.current?.findAndScrollToItem((item) => item === 'Markup 7000', { align: 'center' })}
      >
        Go to number 7,000
      </Button>
    </div>
  )
}

/**
 * The size of 36 matches the buttons: size-9 is 2.25rem, which is 36 pixels at a root font size of
 * 16. Change both together. In the horizontal strip w-max lets the row grow to the width of its 20
 * buttons; without it the row would be held to the width of its parent.
 */
function Tools({ horizontal }: { horizontal: boolean }) {
  return (
    <div className={horizontal ? 'w-64 max-w-full px-5' : 'h-56'}>
      <ScrollArea.Navigable horizontal={horizontal} size={36} className={horizontal ? 'h-9' : 'h-full w-9'}>
        <div className={horizontal ? 'flex w-max' : 'flex flex-col'}>
          {Array.from({ length: 20 }, (_, index) => index + 1).map((number) => (
            <Button key={number} size={null} className="size-9 justify-center text-sm">
              {number}
            </Button>
          ))}
        </div>
      </ScrollArea.Navigable>
    </div>
  )
}

/**
 * The number makes each text different, which matters because the text is also the React key.
 */
const PARAGRAPHS = Array.from({ length: 16 }, (_, index) => `Line ${index + 1} of a text that is longer than its box.`)

/**
 * Without colors the spread adds no props, so the viewport keeps its own gradient colours rather
 * than receiving undefined ones.
 */
function FadingText({ colors }: { colors?: boolean }) {
  return (
    <ScrollArea.Root className="relative h-56 w-64 max-w-full overflow-hidden rounded-md bg-back-200">
      <ScrollArea.GradientViewport
        tabIndex={0}
        {...(colors && { gradientColorFrom: 'rgb(var(--ink-300) / 0.5)', gradientColorTo: 'transparent' })}
      >
        <div className="flex flex-col gap-2 p-3 text-sm">
          {PARAGRAPHS.map((text) => (
            <p key={text}>{text}</p>
          ))}
        </div>
      </ScrollArea.GradientViewport>
      <ScrollArea.Scrollbar />
    </ScrollArea.Root>
  )
}

export default function Lists({ id }: SectionProps) {
  // The button label names what the next press does: while the two items are shown it offers to
  // empty the list. An empty array then makes the list use renderEmpty.
  const [isShown, setIsShown] = useState(true)
  return (
    <Section title="Lists and scroll areas" id={id}>
      <Heading title="Long list" note="10,000 rows, of which only the visible ones are drawn" />
      <LongList />
      <Heading title="As many as fit" note="Drag the lower right corner to change the width" />
      <div className="flex flex-wrap gap-4">
        <Folders collapseAt="end" />
        <Folders collapseAt="start" />
      </div>
      <Heading title="Scroll areas" note="With a bar, and with arrows" />
      <div className="flex flex-wrap items-start gap-6">
        <FadingText />
        <FadingText colors />
        <Tools horizontal={false} />
        <Tools horizontal />
      </div>
      <Button size="sm" variant="link" onClick={() => setIsShown(!isShown)} className="mt-4">
        {isShown ? 'Empty list below' : 'Filled list below'}
      </Button>
      <ResponsiveList
        items={isShown ? ['One', 'Two'] : []}
        renderItem={(item) => <span className="px-2 text-sm">{item}</span>}
        renderEmpty={() => <span className="text-fore-200 text-sm">Nothing here yet</span>}
      />
    </Section>
  )
}
