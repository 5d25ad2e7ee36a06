import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute, rootRoute } from '@/core/navigation/routes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { type DocumentRecord, isCloudDocument } from '@/documents/store/document-records'
import { getActiveTabId, removeAllTabs, removeTab, reorderTab } from '@/documents/store/tabs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { RouterLink } from '@/ui/kit/link'
import { Loading } from '@/ui/kit/loading'
import { ContextMenu } from '@/ui/kit/menu'
import { Tooltip } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'
import { type OpenTab, useOpenTabs } from './open-tabs'

const routeOf = (entry: OpenTab | undefined) =>
  entry ? documentRoute({ documentId: entry.document.id }) : rootRoute({})

function StatusIcon({ document }: { readonly document: DocumentRecord }) {
  if (document.accessRevoked) return <QlIcon icon={ICON_DEFINITIONS.error} width={14} className="text-carmine-500" />
  if (document.isUploading) return <Loading width={14} />
  const icon = isCloudDocument(document) ? ICON_DEFINITIONS.cloud : ICON_DEFINITIONS.device
  return <QlIcon icon={icon} width={14} className={isCloudDocument(document) ? 'text-sky-400' : 'text-fore-300'} />
}

function describe(document: DocumentRecord): string {
  if (document.accessRevoked) return `${document.title}\nAccess revoked`
  if (isCloudDocument(document)) return `${document.title}\nCloud file`
  return `${document.title}\nOn this device only. If the browser's data is cleared, it is lost.`
}

interface TabProps extends OpenTab {
  readonly isActive: boolean
  readonly sibling: OpenTab | undefined
  readonly place: number
  readonly count: number
}

function Tab({ tab, document, isActive, sibling, place, count }: TabProps) {
  const element = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (isActive) element.current?.scrollIntoView({ inline: 'nearest', block: 'nearest', behavior: 'smooth' })
  }, [isActive])

  function close() {
    dispatch(removeTab(tab))
    pushLocation(routeOf(sibling))
  }
  /** The place under the pointer is the new one. */
  function onPointerDown(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0 || event.pointerType === 'touch') return
    const target = event.currentTarget
    const start = event.clientX
    let current = place
    const move = ({ clientX }: globalThis.PointerEvent) => {
      const { width } = target.getBoundingClientRect()
      const next = Math.min(count - 1, Math.max(0, place + Math.round((clientX - start) / width)))
      if (next === current) return
      current = next
      reorderTab({ id: tab.id }, next)
    }
    const stop = () => {
      window.removeEventListener('pointermove', move)
      window.removeEventListener('pointerup', stop)
      window.removeEventListener('pointercancel', stop)
    }
    window.addEventListener('pointermove', move)
    window.addEventListener('pointerup', stop)
    window.addEventListener('pointercancel', stop)
  }
  return (
    <ContextMenu.Root>
      <ContextMenu.Trigger asChild>
        <div
          ref={element}
          onPointerDown={onPointerDown}
          onAuxClick={({ button }) => button === 1 && close()}
          className={cx(
            'group relative flex h-[34px] w-52 min-w-28 shrink items-center self-end rounded-t-lg',
            isActive ? 'bg-back-100 text-fore-100' : 'text-fore-200 hover:bg-back-300',
          )}
        >
          <Tooltip
            content={<span className="whitespace-pre-line">{describe(document)}</span>}
            size="xs"
            side="bottom"
            delayDuration={1000}
          >
            <RouterLink
              to={routeOf({ tab, document })}
              draggable={false}
              aria-current={isActive ? 'page' : undefined}
              className="flex h-full min-w-0 grow items-center gap-2 rounded-t-lg pr-8 pl-3 text-sm no-underline"
            >
              <StatusIcon document={document} />
              <span className={cx('truncate', isActive && 'font-semibold')}>{document.title || '\u00a0'}</span>
            </RouterLink>
          </Tooltip>
          <button
            type="button"
            aria-label="Close tab"
            onClick={close}
            onPointerDown={(event) => event.stopPropagation()}
            className={cx(
              'absolute right-2 grid size-5 place-items-center rounded-full hover:bg-back-400 focus-visible:opacity-100 group-hover:opacity-100',
              isActive ? 'opacity-100' : 'opacity-0',
            )}
          >
            <QlIcon icon={ICON_DEFINITIONS.close} width={9} />
          </button>
        </div>
      </ContextMenu.Trigger>
      <ContextMenu.Content>
        <ContextMenu.Item onSelect={close}>Close tab</ContextMenu.Item>
        <ContextMenu.Item
          disabled={count < 2}
          onSelect={() => {
            removeAllTabs()
            pushLocation(routeOf({ tab, document }))
          }}
        >
          Close other tabs
        </ContextMenu.Item>
        <ContextMenu.Item
          onSelect={() => {
            removeAllTabs()
            pushLocation(routeOf(undefined))
          }}
        >
          Close all tabs
        </ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu.Root>
  )
}

/** The open documents side by side */
export function Tabs({ isCanvas }: { readonly isCanvas: boolean }) {
  const tabs = useOpenTabs()
  const activeId = useStoreSelector(getActiveTabId)
  const [wheel] = useState(() => (element: HTMLElement | null) => {
    // A wheel that turns up and down moves the strip, too.
    element?.addEventListener('wheel', ({ deltaX, deltaY }) => element.scrollBy({ left: deltaX || deltaY }), {
      passive: true,
    })
  })
  if (tabs.length === 0) return null
  return (
    <nav
      ref={wheel}
      aria-label="Open documents"
      data-tabs=""
      className="flex h-full min-w-0 shrink items-end gap-0.5 overflow-x-auto overflow-y-hidden [scrollbar-width:none]"
    >
      {tabs.map((entry, place) => (
        <Tab
          key={entry.tab.id}
          {...entry}
          place={place}
          count={tabs.length}
          isActive={isCanvas && entry.tab.id === (activeId ?? tabs[0]?.tab.id)}
          sibling={tabs[place + 1] ?? tabs[place - 1]}
        />
      ))}
    </nav>
  )
}
