import { type KeyboardEvent, useRef, useState } from 'react'
import { pushLocation } from '@/core/navigation/browser-history'
import { rootRoute } from '@/core/navigation/routes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { pluralize } from '@/core/values/text'
import { DocumentSourceName, getDocumentSource } from '@/document-actions/details/source'
import { getTabRoute } from '@/document-actions/open-in-tab'
import { Thumbnail } from '@/document-actions/thumbnails/thumbnail'
import { getActiveTabId, removeAllTabs, removeTab } from '@/documents/store/tabs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { IconButton } from '@/ui/kit/button/icon-button'
import { askUser } from '@/ui/kit/dialog/ask-user'
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { moveValue, useReorderedList } from '@/ui/kit/drag/use-reordered-list'
import { RouterLink } from '@/ui/kit/link'
import { LongName } from '@/ui/kit/long-name'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { neighbourOf, type OpenTab, orderTabs, useOpenTabs } from './open-tabs'

type Layout = 'list' | 'grid'

/** Milliseconds that a finger rests on a tab before it takes it along; before that, it scrolls. */
const HOLD = 300

/** Where a key moves a tab among the others */
const STEPS: Readonly<Record<string, number | undefined>> = { ArrowUp: -1, ArrowLeft: -1, ArrowDown: 1, ArrowRight: 1 }

interface TabsListItemProps extends OpenTab {
  readonly layout: Layout
  readonly isActive: boolean
  readonly onOpen: () => void
  readonly onRemove: () => void
  readonly onStep: (step: number) => void
}

function TabsListItem({ tab, document, layout, isActive, onOpen, onRemove, onStep }: TabsListItemProps) {
  const source = getDocumentSource(document)
  const { icon: Icon } = source
  const isGrid = layout === 'grid'
  const moveByKey = (event: KeyboardEvent) => {
    const step = event.altKey ? STEPS[event.key] : undefined
    if (step === undefined) return
    event.preventDefault()
    onStep(step)
  }
  return (
    <DragReorder.Item
      value={tab.id}
      axis={isGrid ? 'both' : 'y'}
      component="div"
      placeholderComponent={Gap}
      className={cx(
        'group relative shrink-0 rounded-lg data-dragged:-rotate-2 data-dragged:bg-back-300 data-dragged:elevation-md',
        isActive ? 'bg-back-300' : 'hover:bg-back-next',
      )}
    >
      <DragReorder.Grip lazyStart={HOLD}>
        <RouterLink
          to={getTabRoute(tab)}
          draggable={false}
          aria-current={isActive ? 'page' : undefined}
          aria-keyshortcuts="Alt+ArrowUp Alt+ArrowDown"
          onClick={onOpen}
          onKeyDown={moveByKey}
          className={cx(
            'flex select-none rounded-lg text-fore-100 no-underline outline-offset-[-2px]',
            isGrid ? 'h-44 flex-col items-center gap-2 px-3 pt-4 pb-2' : 'h-18 items-center gap-3 py-2 pr-11 pl-3',
          )}
        >
          {!isGrid && <QlIcon icon={ICON_DEFINITIONS.grip} width={10} className="shrink-0 text-fore-300" />}
          <span className={cx('flex shrink-0 items-center justify-center', isGrid ? 'h-25 w-full' : 'size-14')}>
            <Thumbnail document={document} size={isGrid ? 100 : 56} />
          </span>
          <span className={cx('min-w-0', isGrid ? 'w-full text-center' : 'flex-1')}>
            <LongName name={document.title ?? ''} className={cx('font-medium text-sm', isGrid && 'mx-auto')} />
            <span className={cx('flex items-center gap-1.5 text-2xs text-fore-200', isGrid && 'justify-center')}>
              {Icon && <Icon width={12} />}
              <DocumentSourceName source={source} short />
            </span>
          </span>
        </RouterLink>
      </DragReorder.Grip>
      <IconButton
        label={`Close "${document.title}"`}
        icon={ICON_DEFINITIONS.close}
        className={cx('absolute right-2 scale-75 rounded-full', isGrid ? 'top-1' : 'top-1/2 -translate-y-1/2')}
        onClick={onRemove}
      />
    </DragReorder.Item>
  )
}

/** Where the dragged tab will lie */
const Gap = (props: object) => (
  <div className="rounded-lg border border-fore-300 border-dashed bg-back-next" {...props} />
)

interface TabsListProps {
  /** A document is on the screen, so one of the tabs is the active one. */
  readonly isCanvas: boolean
  readonly onClose: () => void
  readonly className?: string
}

/** All open documents: to go to one, to close some, and to put them in order */
export function TabsList({ isCanvas, onClose, className }: TabsListProps) {
  const tabs = useOpenTabs()
  const activeId = useStoreSelector(getActiveTabId) ?? tabs[0]?.tab.id
  const [layout, setLayout] = useState<Layout>('list')
  const scroller = useRef<HTMLDivElement>(null)
  const ids = tabs.map(({ tab }) => tab.id)
  const [order, handlers] = useReorderedList(ids, orderTabs)

  const remove = ({ tab }: OpenTab) => {
    const sibling = neighbourOf(tabs, tab.id)
    dispatch(removeTab(tab))
    if (isCanvas && (tab.id === activeId || !sibling)) pushLocation(getTabRoute(sibling?.tab))
    if (!sibling) onClose()
  }
  const closeAll = async () => {
    const title = translate('confirm.close.allDocuments').replace('{count}', `${tabs.length}`)
    if (!(await askUser({ title, confirmText: 'Close all' }))) return
    removeAllTabs()
    pushLocation(rootRoute())
    onClose()
  }
  const other = layout === 'list' ? 'grid' : 'list'
  return (
    <section aria-label="Open documents" className={cx('flex min-h-0 flex-col', className)}>
      <header className="relative flex shrink-0 items-center gap-1 border-fore-500 border-b px-2 py-1">
        <IconButton
          label={other === 'grid' ? 'Show as tiles' : 'Show as a list'}
          icon={ICON_DEFINITIONS[other]}
          onClick={() => setLayout(other)}
        />
        <Button size={null} className="h-control rounded-md px-2 text-xs" onClick={closeAll}>
          Close all
        </Button>
        <h2 className="pointer-events-none absolute inset-0 m-auto h-fit w-fit font-semibold text-sm">
          {tabs.length} {pluralize('PDF', tabs.length)}
        </h2>
        <IconButton label="Close" icon={ICON_DEFINITIONS.close} className="ml-auto" onClick={onClose} />
      </header>
      <div ref={scroller} className="min-h-0 flex-1 overflow-y-auto overflow-x-hidden">
        <DragReorder
          {...handlers}
          scroller={scroller}
          className={layout === 'grid' ? 'grid grid-cols-2 gap-1 p-2' : 'flex flex-col gap-0.5 p-2'}
        >
          {order.map((id) => {
            const entry = tabs.find(({ tab }) => tab.id === id)
            return (
              entry && (
                <TabsListItem
                  key={id}
                  {...entry}
                  layout={layout}
                  isActive={isCanvas && id === activeId}
                  onOpen={onClose}
                  onRemove={() => remove(entry)}
                  onStep={(step) => orderTabs(moveValue(ids, { from: id, to: ids[ids.indexOf(id) + step] ?? id }))}
                />
              )
            )
          })}
        </DragReorder>
      </div>
    </section>
  )
}
