import { type KeyboardEvent, type MouseEvent, useMemo, useRef, useState } from 'react'
import { type MenuPlace, PointMenu } from '@/canvas/interaction/context-menu/point-menu'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useStoreSelector } from '@/core/store/access'
import { getDocumentPages } from '@/documents/store/pages-slice'
import { CommandItems } from '@/ui/commands/command-menu'
import { useListWalk } from '@/ui/kit/list/use-list-walk'
import { BUILDER_COMMANDS, type ChosenPages } from '../builder-commands'
import { type PressKeys, useBuilder } from '../builder-state'
import { ModeAction } from '../page-card/mode-action'
import { findCardSize, PageCardView } from '../page-card/page-card'
import { SideControl } from '../page-card/side-control'
import { changePagesWithHistory } from '../page-history'
import type { PageCard } from '../page-ranges'
import { CardGrid, type CardGridHandle } from './card-grid'
import { useGridLayout } from './grid-layout'

/** Pixels; less is only the room above the first row. */
const SCROLLED = 16

const selectionOf = ({ pageIds }: PageCard, selected: ReadonlySet<string>) => {
  const count = pageIds.filter((id) => selected.has(id)).length
  return count === 0 ? 'none' : count === pageIds.length ? 'all' : 'some'
}

const { rotateAnticlockwise, rotateClockwise, duplicate } = BUILDER_COMMANDS
const MENU = [
  [duplicate, BUILDER_COMMANDS.delete],
  [rotateAnticlockwise, rotateClockwise],
]

interface DocumentPagesProps {
  readonly columnWidth: number
  readonly hasColor: boolean
  readonly hasAddControl: boolean
  /** Whether there are pages above those in view */
  readonly onScrolled: (isScrolled: boolean) => void
}

/** What keys and clicks do with the cards */
function useCardWalk(columns: number, move: (ids: readonly string[], before: string | null) => unknown) {
  const { cards, selection } = useBuilder()
  const grid = useRef<CardGridHandle>(null)
  const press = (index: number, keys: PressKeys = {}) => selection.press(cards[index]?.pageIds ?? [], keys)

  function moveByKey(index: number, step: number): void {
    const card = cards[index]
    const target = cards[step < 0 ? index + step : index + step + 1]
    if (!card || index + step < 0 || index + step >= cards.length) return
    void move(card.pageIds, target?.pageIds[0] ?? null)
    walk.go(index + step)
  }
  function handleKey(event: KeyboardEvent, index: number): boolean {
    const steps: Readonly<Record<string, number>> = {
      ArrowLeft: -1,
      ArrowRight: 1,
      ArrowUp: -columns,
      ArrowDown: columns,
    }
    const step = steps[event.key]
    if (event.altKey && step) moveByKey(index, step)
    else if (event.key === ' ' && event.shiftKey) press(index, event)
    else return false
    return true
  }
  const walk = useListWalk({
    count: cards.length,
    columns,
    reveal: (index) => grid.current?.reveal(index),
    press,
    click: press,
    onKey: handleKey,
  })
  return { grid, walk }
}

/** The pages of the document that is being built */
export function DocumentPages({ columnWidth, hasColor, hasAddControl, onScrolled }: DocumentPagesProps) {
  const builder = useBuilder()
  const { documentId, mode, cards, selection, setExpanded } = builder
  const { measure, columns, width, gap, padding, isMeasured } = useGridLayout(columnWidth)
  const pages = useStoreSelector(getDocumentPages(documentId))
  const size = useMemo(() => findCardSize(width, pages), [width, pages])
  const [menu, setMenu] = useState<(MenuPlace & { readonly card: PageCard }) | null>(null)
  const move = (ids: readonly string[], before: string | null) => {
    selection.serve(ids)
    return changePagesWithHistory(documentId, { type: 'movePages', ids, before })
  }
  const { grid, walk } = useCardWalk(columns, move)

  const expand = useStableCallback(({ range, isExpanded }: PageCard) => {
    if (isExpanded) setExpanded.removeAll(range.pageIds)
    else setExpanded.addAll(range.pageIds)
  })

  const withSelection = ({ pageIds }: PageCard): ChosenPages => ({ builder, ids: selection.withSelected(pageIds) })

  function onContextMenu(event: MouseEvent<HTMLDivElement>) {
    event.preventDefault()
    // A finger that rests takes the card along.
    if ((event.nativeEvent as PointerEvent).pointerType === 'touch') return
    const index = walk.entryAt(event) ?? walk.active
    const card = cards[index]
    if (!card) return
    const box = walk.boxOf(index)
    const isByKey = event.button !== 2 && box !== undefined
    setMenu({ card, left: isByKey ? box.left : event.clientX, top: isByKey ? box.top : event.clientY })
  }

  const hasMark = mode === 'extract'
  return (
    <div ref={measure} className="min-h-0 flex-1">
      {isMeasured && (
        <CardGrid
          _ref={grid}
          cards={cards}
          withSelected={selection.withSelected}
          onMove={move}
          columns={columns}
          cellWidth={width}
          cellHeight={size.height}
          gap={gap}
          padding={padding}
          scrollerProps={{
            ...walk.listProps,
            role: 'listbox',
            'aria-label': 'Pages',
            'aria-multiselectable': true,
            'aria-description': 'Alt and an arrow key move a page.',
            onContextMenu,
            onScroll: ({ currentTarget }) => onScrolled(currentTarget.scrollTop > SCROLLED),
          }}
        >
          {(card, index) => {
            const state = selectionOf(card, selection.ids)
            return (
              <div className="relative size-full">
                <PageCardView
                  card={card}
                  documentId={documentId}
                  size={size}
                  {...(index >= 0 && walk.entryProps(index))}
                  selection={state}
                  hasMark={hasMark || state !== 'none'}
                  hasColor={hasColor}
                  onExpand={expand}
                />
                <ModeAction mode={mode} chosen={() => withSelection(card)} middle={size.middle} />
                {index >= 0 && <SideControl card={card} cardSize={size} gap={gap} hasAddControl={hasAddControl} />}
              </div>
            )
          }}
        </CardGrid>
      )}
      {menu && (
        <PointMenu at={menu} label="Pages" onClose={() => setMenu(null)}>
          <CommandItems groups={MENU} context={withSelection(menu.card)} />
        </PointMenu>
      )}
    </div>
  )
}
