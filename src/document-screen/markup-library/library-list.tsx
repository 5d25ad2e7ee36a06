import { defaultRangeExtractor, type Range } from '@tanstack/react-virtual'
import { type MouseEvent, memo, type RefObject, useEffect, useMemo, useRef, useState } from 'react'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useDebouncedCallback } from '@/core/hooks/timers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { ACTIVE_ENTRY, useListWalk, type WalkedEntry } from '@/ui/kit/list/use-list-walk'
import { VirtualizedContainer, type VirtualListHandle } from '@/ui/kit/list/virtualized-list'
import { cx } from '@/ui/style/class-names'
import { useLibrary } from './library-context'
import { entryBeside, type LibraryLine, placeOf, toLines } from './library-groups'
import { changeLibraryView } from './library-view'
import { MarkupTile, NAME_HEIGHT } from './markup-tile'

const TITLE_HEIGHT = 32
const SUBTITLE_HEIGHT = 18
/** Left and right of the markups together. Their pictures stand below the titles. */
const MARGINS = 20
const DEFAULT_WIDTH = 260
/** With more beside each other, names would be cut to nothing. */
const MOST_WITH_NAMES = 4

const saveScroll = (scroll: number) => changeLibraryView({ scroll })

/** A newly chosen markup comes into view, also when the panel was closed meanwhile. */
const revealed: { id?: string | undefined } = {}

interface GroupTitleProps extends WalkedEntry {
  readonly line: LibraryLine
  readonly isPinned: boolean
}

function GroupTitle({ line: { group, isOpen }, isPinned, ...entry }: GroupTitleProps) {
  const { isSelecting, selection, setSelection } = useLibrary()
  const { title, subtitle, isFixed, markups } = group
  const ids = markups.map((markup) => markup.id)
  const selected = ids.filter((markup) => selection.has(markup)).length
  return (
    <div
      {...entry}
      role="option"
      tabIndex={-1}
      aria-selected={false}
      data-open={isOpen}
      className={cx(
        'flex items-center gap-2 bg-back-100 px-4 font-semibold text-xs',
        !isFixed && 'cursor-pointer hover:bg-back-200',
        isPinned && 'border-shade-100 border-b',
        ACTIVE_ENTRY,
      )}
      style={{ height: heightOfTitle(group) }}
    >
      {isSelecting && ids.length > 0 && (
        <Checkbox.Root
          size="xs"
          tabIndex={-1}
          aria-label={`Select all of ${title}`}
          isChecked={selected > 0 && (selected === ids.length || 'indeterminate')}
          onClick={(event) => event.stopPropagation()}
          onCheckedChange={() => (selected === ids.length ? setSelection.removeAll(ids) : setSelection.addAll(ids))}
        />
      )}
      <span className="min-w-0 flex-1">
        <span className="block truncate">
          {title}
          {selected > 0 && ` (${selected})`}
        </span>
        {subtitle && <span className="block truncate font-normal text-fore-200">{subtitle}</span>}
      </span>
      {!isFixed && (
        <QlIcon
          icon={ICON_DEFINITIONS.chevronDown}
          width={9}
          className={cx('shrink-0 text-fore-300 transition-transform', !isOpen && '-rotate-90')}
        />
      )}
    </div>
  )
}

const heightOfTitle = ({ subtitle }: LibraryLine['group']) => TITLE_HEIGHT + (subtitle ? SUBTITLE_HEIGHT : 0)

/** What the list shows, and what a click or a key on an entry does */
function useEntries(columns: number) {
  const library = useLibrary()
  const { groups, view, isSelecting, setIsSelecting, setSelection, pick } = library
  const lines = useMemo(() => toLines(groups, columns, view.collapsed), [groups, columns, view.collapsed])
  const markupAt = (entry: number) => {
    const [line, column] = placeOf(lines, entry)
    return lines[line]?.markups?.[column]
  }
  function toggleGroup(entry: number) {
    const { title = '', isFixed } = lines[placeOf(lines, entry)[0]]?.group ?? {}
    if (isFixed) return
    const { collapsed } = view
    changeLibraryView({
      collapsed: collapsed.includes(title) ? collapsed.filter((other) => other !== title) : [...collapsed, title],
    })
  }
  function press(entry: number, isWithKey = false) {
    const markup = markupAt(entry)
    if (!markup) return toggleGroup(entry)
    if (!isSelecting && !isWithKey) return pick(markup.id)
    if (!isSelecting) setIsSelecting(true)
    setSelection.toggle(markup.id)
  }
  return { lines, markupAt, press }
}

type LineList = RefObject<VirtualListHandle<LibraryLine> | null>

/** A new search begins at the top, and a newly chosen markup comes into view. */
function useLinesInView(list: LineList, lines: readonly LibraryLine[]): void {
  const { view, activeId } = useLibrary()
  const { search } = view
  const lastSearch = useRef(search)
  useEffect(() => {
    if (lastSearch.current !== search) list.current?.virtualizer.scrollToOffset(0)
    lastSearch.current = search
  }, [list, search])

  useEffect(() => {
    if (!activeId || revealed.id === activeId) return
    const line = lines.findIndex(({ markups }) => markups?.some(({ id }) => id === activeId))
    if (line < 0) return
    revealed.id = activeId
    list.current?.virtualizer.scrollToIndex(line, { align: 'auto' })
  }, [list, activeId, lines])
}

/** The title of the group at the upper edge stays there. */
function usePinnedTitle(lines: readonly LibraryLine[]) {
  const titles = useMemo(() => lines.flatMap(({ markups }, index) => (markups ? [] : [index])), [lines])
  const pinned = useRef(-1)
  const rangeExtractor = (range: Range) => {
    pinned.current = titles.findLast((index) => index <= range.startIndex) ?? -1
    const drawn = defaultRangeExtractor(range)
    return pinned.current < 0 || drawn.includes(pinned.current) ? drawn : [pinned.current, ...drawn]
  }
  return { pinned, rangeExtractor }
}

/** The markups in their groups. Only those in view are drawn. */
export const LibraryList = memo(function LibraryList() {
  const { view, activeId, isSelecting, selection, openWindow } = useLibrary()
  const { isListMode, itemSize, scroll } = view
  const [width, setWidth] = useState(DEFAULT_WIDTH)
  const measure = useResizeObserverRef<HTMLDivElement>(([entry]) => setWidth(entry?.contentRect.width || DEFAULT_WIDTH))
  const size = Math.round((width - MARGINS) / itemSize)
  const hasName = !isListMode && itemSize <= MOST_WITH_NAMES
  const { lines, markupAt, press } = useEntries(isListMode ? 1 : itemSize)
  const list = useRef<VirtualListHandle<LibraryLine>>(null)

  const reveal = (entry: number) => list.current?.virtualizer.scrollToIndex(placeOf(lines, entry)[0], { align: 'auto' })
  const count = lines.reduce((sum, { markups }) => sum + (markups?.length ?? 1), 0)
  const walk = useListWalk({
    count,
    reveal,
    press,
    click(entry, event) {
      if (event.target.closest('[data-more]')) openMenu(event, 'menu')
      else if (event.target.closest('[data-tags]') && !isSelecting) openMenu(event, 'tags')
      else press(entry, event.shiftKey || event.ctrlKey || event.metaKey)
    },
    onKey({ key }, entry) {
      const next = entryBeside(lines, entry, key)
      if (next !== undefined) walk.go(next)
      return next !== undefined
    },
  })
  const keepScroll = useDebouncedCallback(saveScroll, 300)

  useLinesInView(list, lines)

  function openMenu(event: MouseEvent, kind: 'menu' | 'tags') {
    // The menu key asks for the menu of the entry where the keys are.
    const entry = walk.entryAt(event) ?? walk.active
    const [markup, box] = [markupAt(entry), walk.boxOf(entry)]
    if (!markup || !box) return
    const { left, bottom } = box
    const isByKey = event.clientX === 0 && event.clientY === 0
    const at = isByKey ? { left, top: bottom } : { left: event.clientX, top: event.clientY }
    openWindow({ kind, ids: [markup.id], at })
  }

  const { pinned, rangeExtractor } = usePinnedTitle(lines)
  return (
    // While the panel floats, it has no height by itself: in WebKit, a list that takes all of that is empty.
    <div className="relative min-h-0 flex-1">
      <div ref={measure} className="absolute inset-0">
        <VirtualizedContainer
          items={lines}
          layoutKey={`${size} ${isListMode} ${lines.length}`}
          _ref={list}
          getItemKey={(index) => lines[index]?.key ?? index}
          estimateSize={(index) => {
            const line = lines[index]
            return line?.markups ? size + (hasName ? NAME_HEIGHT : 0) : line ? heightOfTitle(line.group) : 0
          }}
          initialOffset={scroll}
          overscan={2}
          paddingEnd={8}
          scrollPaddingStart={TITLE_HEIGHT}
          rangeExtractor={rangeExtractor}
          scrollerProps={{
            ...walk.listProps,
            role: 'listbox',
            'aria-label': 'Markup library',
            'aria-multiselectable': isSelecting,
            onContextMenu(event) {
              event.preventDefault()
              if (!isSelecting) openMenu(event, 'menu')
            },
            onScroll: ({ currentTarget }) => keepScroll(currentTarget.scrollTop),
          }}
        >
          {(virtualizer) =>
            virtualizer.getVirtualItems().map(({ key, index, start }) => {
              const line = lines[index]
              if (!line) return null
              const isPinned = index === pinned.current
              return (
                <div
                  key={key}
                  className={cx('left-0 w-full', isPinned ? 'sticky top-0 z-1' : 'absolute top-0')}
                  style={isPinned ? undefined : { transform: `translateY(${start}px)` }}
                >
                  {line.markups ? (
                    <div className={cx('px-2.5', !isListMode && 'flex')}>
                      {line.markups.map((markup, column) => (
                        <MarkupTile
                          key={markup.id}
                          {...walk.entryProps(line.before + column)}
                          {...{ markup, size, isListMode, hasName }}
                          isActive={markup.id === activeId}
                          isSelected={isSelecting ? selection.has(markup.id) : undefined}
                        />
                      ))}
                    </div>
                  ) : (
                    <GroupTitle
                      {...walk.entryProps(line.before)}
                      line={line}
                      isPinned={isPinned && (virtualizer.scrollOffset ?? 0) > start}
                    />
                  )}
                </div>
              )
            })
          }
        </VirtualizedContainer>
      </div>
    </div>
  )
})
