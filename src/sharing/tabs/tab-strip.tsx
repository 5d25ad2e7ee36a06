import { type KeyboardEvent, type MouseEvent, type PointerEvent, useEffect, useRef, useState } from 'react'
import { type MenuPlace, PointMenu } from '@/canvas/interaction/context-menu/point-menu'
import { useScrollOverflow } from '@/core/hooks/elements'
import { useLongPress } from '@/core/hooks/long-press'
import { getTabRoute } from '@/document-actions/open-in-tab'
import { isCloudDocument } from '@/documents/store/document-records'
import { useCommandKeys } from '@/ui/commands/command-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { RouterLink } from '@/ui/kit/link'
import { LongName } from '@/ui/kit/long-name'
import { cx } from '@/ui/style/class-names'
import { DocumentStatus } from './document-status'
import { HoverCard, useHoverCard } from './hover-card'
import { type OpenTab, useOpenTabs } from './open-tabs'
import { closeTab, TAB_KEYS, TabMenuItems } from './tab-commands'

/** Pixels between the tab that is shown and the ends of the strip */
const MARGIN = 25
const SCROLL_STEP = 200

function revealIn(strip: Element, tab: Element): void {
  const [view, own] = [strip.getBoundingClientRect(), tab.getBoundingClientRect()]
  const before = own.left - view.left - MARGIN
  const after = own.right - view.right + MARGIN
  const way = before < 0 ? before : Math.max(0, after)
  // A long glide would still be on its way when the next tab is asked for.
  if (way !== 0) strip.scrollBy({ left: way, behavior: Math.abs(way) > view.width ? 'instant' : 'smooth' })
}

/** A foot of the tab flows out into the bar on either side. */
const FEET = cx(
  'before:absolute before:bottom-0 before:-left-[9px] before:size-[9px]',
  'before:bg-[radial-gradient(circle_at_0_0,transparent_8.6px,var(--tab)_9px)]',
  'after:absolute after:-right-[9px] after:bottom-0 after:size-[9px] after:-scale-x-100',
  'after:bg-[radial-gradient(circle_at_0_0,transparent_8.6px,var(--tab)_9px)]',
)

/** The strip is one stop for Tab; the arrows walk through it. */
function walk(event: KeyboardEvent<HTMLElement>): void {
  const links = [...event.currentTarget.querySelectorAll('a')]
  const index = links.indexOf(document.activeElement as HTMLAnchorElement)
  const next = { ArrowLeft: index - 1, ArrowRight: index + 1, Home: 0, End: links.length - 1 }[event.key]
  if (index < 0 || next === undefined) return
  event.preventDefault()
  links.at(next % links.length)?.focus()
}

interface TabProps extends OpenTab {
  readonly isActive: boolean
  /** Where Tab enters the strip */
  readonly isStop: boolean
  readonly onClose: () => void
  readonly onMenu: (at: MenuPlace) => void
  readonly onPointerEnter: (event: PointerEvent) => void
}

function Tab({ tab, document, isActive, isStop, onClose, ...rest }: TabProps) {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const tab = element.current
    const strip = tab?.closest('[data-tabs]')
    if (!isActive || !tab || !strip) return
    // It is told at once, and again when the people beside the strip have come and left it less room.
    const size = new ResizeObserver(() => revealIn(strip, tab))
    size.observe(strip)
    return () => size.disconnect()
  }, [isActive])
  const { onMenu, onPointerEnter } = rest
  function closeByMiddleButton(event: MouseEvent) {
    if (event.button !== 1) return
    // Else the browser opens the link.
    event.preventDefault()
    onClose()
  }
  return (
    <div
      ref={element}
      {...useLongPress(onMenu)}
      onPointerEnter={onPointerEnter}
      onAuxClick={closeByMiddleButton}
      className={cx(
        'group relative flex h-[34px] w-[230px] min-w-[170px] shrink items-center rounded-t-[9px] bg-(--tab) text-xs',
        FEET,
        isActive
          ? 'z-1 font-semibold text-white [--tab:rgb(var(--back-100))]'
          : 'text-fore-200 [--tab:#262c36] hover:[--tab:rgb(var(--back-300))]',
      )}
    >
      <RouterLink
        to={getTabRoute(tab)}
        draggable={false}
        tabIndex={isStop ? 0 : -1}
        aria-label={document.title}
        aria-current={isActive ? 'page' : undefined}
        className={cx(
          'flex h-full min-w-0 grow select-none items-center [-webkit-touch-callout:none] gap-1.5 rounded-t-[9px] pr-3 pl-2 no-underline group-hover:pr-8 group-has-focus-visible:pr-8',
          isActive && 'pr-8',
        )}
      >
        <DocumentStatus document={document} />
        <LongName name={document.title || '\u00a0'} />
        {!isCloudDocument(document) && <span aria-hidden>*</span>}
      </RouterLink>
      <button
        type="button"
        aria-label="Close tab"
        tabIndex={isActive ? 0 : -1}
        onClick={onClose}
        className={cx(
          'absolute right-1.5 grid size-6 place-items-center rounded-full transition-opacity duration-200 hover:bg-back-400 focus-visible:opacity-100 group-hover:opacity-100',
          !isActive && 'opacity-0 pointer-coarse:pointer-events-none',
        )}
      >
        <QlIcon icon={ICON_DEFINITIONS.close} width={11} />
      </button>
    </div>
  )
}

interface ScrollButtonProps {
  readonly isAfter: boolean
  readonly isActive: boolean
  readonly onClick: () => void
}

const ScrollButton = ({ isAfter, isActive, onClick }: ScrollButtonProps) => (
  <div
    aria-hidden={!isActive}
    className={cx(
      'absolute inset-y-0 z-2 flex w-9 items-center transition-opacity duration-200',
      isAfter
        ? 'right-0 justify-end bg-[linear-gradient(to_left,rgb(var(--back-200))_65%,transparent)]'
        : 'left-0 bg-[linear-gradient(to_right,rgb(var(--back-200))_65%,transparent)]',
      !isActive && 'pointer-events-none opacity-0',
    )}
  >
    <button
      type="button"
      tabIndex={-1}
      aria-label={isAfter ? 'Show the tabs after these' : 'Show the tabs before these'}
      className="grid size-6 place-items-center rounded-full text-fore-200 hover:bg-back-400"
      onClick={onClick}
    >
      <QlIcon icon={ICON_DEFINITIONS.chevronRight} width={8} className={isAfter ? '' : 'rotate-180'} />
    </button>
  </div>
)

interface TabsProps {
  /** The one on the screen */
  readonly documentId: string | undefined
}

/** The open documents side by side */
export function Tabs({ documentId }: TabsProps) {
  const tabs = useOpenTabs()
  const active = tabs.findIndex(({ document }) => document.id === documentId)
  const [strip, { state: overflow, scrollBy }] = useScrollOverflow<HTMLElement>('horizontal')
  const card = useHoverCard()
  const [menu, setMenu] = useState<{ readonly tabId: string; readonly at: MenuPlace }>()
  useCommandKeys(TAB_KEYS, { tabs, documentId })
  const find = (tabId: string | undefined) => tabs.find(({ tab }) => tab.id === tabId)
  const [hovered, asked] = [find(card.at?.tabId), find(menu?.tabId)]
  const scroll = (way: number) => scrollBy({ left: way * SCROLL_STEP, behavior: 'smooth' })

  function openMenu(tabId: string, at: MenuPlace) {
    card.close()
    setMenu({ tabId, at })
  }
  if (tabs.length === 0) return null
  return (
    <div className="relative h-full min-w-0">
      <ScrollButton isAfter={false} isActive={overflow.before} onClick={() => scroll(-1)} />
      <nav
        ref={strip}
        aria-label="Open documents"
        data-tabs=""
        className="flex h-full items-end gap-2.5 overflow-x-auto overflow-y-hidden px-3 [scrollbar-width:none]"
        onPointerLeave={card.close}
        onKeyDown={walk}
        // A wheel that turns up and down moves the strip, too.
        onWheel={({ currentTarget, deltaX, deltaY }) => deltaX || currentTarget.scrollBy({ left: deltaY })}
      >
        {tabs.map((entry, index) => (
          <Tab
            key={entry.tab.id}
            {...entry}
            isActive={index === active}
            isStop={index === Math.max(0, active)}
            onClose={() => {
              card.close()
              closeTab({ ...entry, tabs })
            }}
            onMenu={(at) => openMenu(entry.tab.id, at)}
            onPointerEnter={(event) => card.enter(entry.tab.id, event)}
          />
        ))}
      </nav>
      <ScrollButton isAfter isActive={overflow.after} onClick={() => scroll(1)} />
      {card.at && hovered && <HoverCard document={hovered.document} left={card.at.left} />}
      {menu && asked && (
        <PointMenu at={menu.at} label={asked.document.title ?? ''} onClose={() => setMenu(undefined)}>
          <TabMenuItems {...asked} tabs={tabs} />
        </PointMenu>
      )}
    </div>
  )
}
