import { type KeyboardEvent, type ReactNode, type RefObject, useEffect, useMemo, useRef } from 'react'
import { createPortal } from 'react-dom'
import { isPutAside } from '@/canvas/interaction/aside'
import { hearTrackpadPinches } from '@/canvas/viewport/trackpad-pinch'
import { useViewport } from '@/canvas/viewport/viewport-context'
import type { ViewportInstance } from '@/canvas/viewport/viewport-instance'
import { useStoreSelector } from '@/core/store/access'
import type { PageKey } from '@/core/values/document-keys'
import { getSelectionMenu, setSelectionMenuContextMenuPoint } from '@/documents/store/viewer-state'
import { useAppRoot } from '@/ui/kit/app-root'
import { useThemeClass } from '@/ui/kit/theme-class'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { cx } from '@/ui/style/class-names'
import { setSelectionPanelOpen, useIsSelectionPanelPinned } from '../menu-state'
import { SelectionBar } from '../selection-bar'
import { SelectionContextMenu } from '../selection-context-menu'
import { isSelectionMenuShown, type SelectionData, useSelectionData } from '../selection-data'
import { useSelectionTarget } from '../selection-target'
import { SelectionMenuProvider } from './menu-context'
import { useMenuPosition } from './menu-position'

const FLOATING_BAR =
  'flex h-9 w-max items-center gap-0.5 rounded-lg border border-fore-500 bg-back-100 px-1 text-fore-100 shadow-md'

/** For whoever has come to the bar by the keys, the arrows walk along it. After a click, they move the selection. */
function walkAlong(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
  const buttons = [...event.currentTarget.querySelectorAll('button')]
  const place = buttons.findIndex((button) => button === event.target && button.matches(':focus-visible'))
  if (!step || place < 0) return
  event.preventDefault()
  buttons[place + step]?.focus()
}

const onDone = () => {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}

interface SelectionMenuProps {
  readonly isCompact?: boolean
  /** Where a docked bar stands */
  readonly dock?: (bar: ReactNode) => ReactNode
  /** What the bar beside the selection lies in, null until that is there; by default, it lies over everything. */
  readonly layer?: HTMLElement | null
}

/** What turns over the bar is meant for the page below it. */
function useWheelBelow(bar: RefObject<HTMLElement | null>, viewport: ViewportInstance | null, isFloating: boolean) {
  useEffect(() => {
    const element = bar.current
    if (!element || !isFloating) return
    const passOn = (event: WheelEvent) => {
      event.preventDefault()
      viewport?.container?.dispatchEvent(new WheelEvent(event.type, event))
    }
    const end = new AbortController()
    element.addEventListener('wheel', passOn, { signal: end.signal, passive: false })
    hearTrackpadPinches(element, end.signal)
    return () => end.abort()
  }, [bar, viewport, isFloating])
}

function MenuOfSelection({
  isCompact = false,
  dock,
  layer,
  data,
  pageKey,
}: SelectionMenuProps & { readonly data: SelectionData; readonly pageKey: PageKey }) {
  const viewport = useViewport()
  const { placement, isExpanded: wantsPanel } = useStoreSelector(getSelectionMenu)
  const isPinned = useIsSelectionPanelPinned()
  const isShown = isSelectionMenuShown(data)
  const isDocked = placement === 'docked'
  const isExpanded = wantsPanel && data.canEditSome && !isCompact
  const target = useSelectionTarget(data, pageKey)

  const bar = useRef<HTMLDivElement>(null)
  const isFloating = isShown && !isDocked && layer !== null
  const isAside = useStoreSelector(isPutAside(data.annotations[0]?.id))
  const side = useMenuPosition({
    bar,
    viewport,
    annotations: data.annotations,
    page: data.page,
    isEnabled: isFloating && !isAside,
  })
  useWheelBelow(bar, viewport, isFloating)

  // The panel at the side opens and goes with what it shows.
  const isPanelWanted = isExpanded && isShown
  // biome-ignore lint/correctness/useExhaustiveDependencies: unpinned, the panel follows again.
  useEffect(() => setSelectionPanelOpen(isPanelWanted), [isPanelWanted, isPinned])

  const menu = useMemo(
    () => ({ isExpanded, isDocked, isCompact, side: isDocked ? ('top' as const) : side, onDone }),
    [isExpanded, isDocked, isCompact, side],
  )
  const theme = useThemeClass()
  const appRoot = useAppRoot()
  const content = (
    <TooltipGroup>
      <SelectionBar target={target} />
    </TooltipGroup>
  )
  return (
    <SelectionMenuProvider value={menu}>
      <SelectionContextMenu target={target} />
      {isShown &&
        isDocked &&
        dock?.(
          <div
            data-selection-menu="docked"
            role="toolbar"
            aria-label="Selection"
            onKeyDown={walkAlong}
            // What opens at the end of the bar finds it.
            className={cx('relative', FLOATING_BAR)}
          >
            {content}
          </div>,
        )}
      {isFloating &&
        createPortal(
          <div
            ref={bar}
            role="toolbar"
            aria-label="Selection"
            onKeyDown={walkAlong}
            data-selection-menu="insitu"
            className={cx(
              theme,
              FLOATING_BAR,
              // It has no place yet when it is out of the way from the start.
              isAside ? 'pointer-events-none' : 'pointer-events-auto',
              'fixed top-0 left-0 z-[900] touch-none opacity-0 [contain:layout]',
            )}
          >
            {content}
          </div>,
          layer ?? appRoot ?? document.body,
        )}
    </SelectionMenuProvider>
  )
}

/** The bar beside what is selected, and its menus */
export function SelectionMenu(props: SelectionMenuProps) {
  const { data } = useSelectionData()
  const { pageKey, annotations } = data
  const hasSelection = pageKey !== null && annotations.length > 0
  useEffect(() => {
    if (!hasSelection) return
    return () => {
      setSelectionPanelOpen(false)
      if (getSelectionMenu().contextMenuPoint) setSelectionMenuContextMenuPoint(null)
    }
  }, [hasSelection])
  return hasSelection ? <MenuOfSelection {...props} data={data} pageKey={pageKey} /> : null
}
