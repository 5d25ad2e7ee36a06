/*
 * Draws a panel's header and decides whether a panel's search field or controls fit into it.
 * `PanelHeader` publishes its empty middle element and the width taken by its two ends through the
 * side panel context. `PanelHeaderPortal`, used somewhere in the panel's contents, reads both
 * along with the container's width and renders its children either through a portal into that
 * middle or in place. The measurements come from resize observers, so the choice is made anew as
 * the panel, its title or its buttons change size.
 */
import { type ReactNode, Suspense, useRef } from 'react'
import { createPortal } from 'react-dom'
import type { LazyPart } from '@/core/async/load-part'
import { useResizeObserverRef } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { ErrorBoundary } from '@/ui/failures/error-boundary'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { setDynamicMin } from '../passing-sizes'
import type { SidePanelDefinition, SidePanelProps } from '../side-panel-table'
import { togglePin, usePanelPlace } from './panel-actions'
import { PanelHeaderButton } from './panel-header-button'
import { PanelLayoutMenu } from './panel-layout-menu'
import { PanelTitle } from './panel-title'
import { useSidePanel } from './side-panel-context'

/** Between the title and the buttons */
const GAP = 8
/** The header's own edges: `pl-5 pr-2` */
const PADDING = 28

function PinButton({ panelKey }: { readonly panelKey: string }) {
  const { slot, isPinned, hasPin } = usePanelPlace(panelKey)
  // There is no pin on a small screen, for a panel outside the registry, or where
  // `isPinTargetOfSplit` turns this panel down.
  if (!hasPin) return null
  return (
    <PanelHeaderButton
      label={isPinned ? 'Unpin panel' : 'Pin panel'}
      icon={ICON_DEFINITIONS.pin}
      className={isPinned ? 'bg-back-300 text-fore-100' : ''}
      onClick={() => togglePin(panelKey, slot, isPinned)}
    />
  )
}

/**
 * The error boundary and the suspense fallback both show nothing, so the title and the other
 * buttons stand while a part loads or after it fails.
 */
interface HeaderPartProps extends SidePanelProps {
  readonly Part: LazyPart<SidePanelProps>
}

/** A panel works without it, where its code can't be fetched. */
const HeaderPart = ({ Part, documentKey }: HeaderPartProps) => (
  <ErrorBoundary variant="none">
    <Suspense>
      <Part documentKey={documentKey} />
    </Suspense>
  </ErrorBoundary>
)

interface PanelHeaderProps extends SidePanelProps {
  readonly panelKey: string
  readonly panel: SidePanelDefinition
}

export function PanelHeader({ panelKey, panel, documentKey }: PanelHeaderProps) {
  const { setHeaderSlot, setHeaderConsumedWidth } = useSidePanel()
  const start = useRef<HTMLDivElement>(null)
  const end = useRef<HTMLDivElement>(null)
  // With a title side of 120 and buttons of 60 this gives 28 + 120 + 8 + 60 = 216. Both sides have
  // `shrink-0`, so a narrow header doesn't squeeze them and falsify the sum. An element that isn't
  // mounted counts as 0.
  const measure = () => {
    const width = PADDING + (start.current?.offsetWidth ?? 0) + GAP + (end.current?.offsetWidth ?? 0)
    // `PanelHeaderPortal` subtracts this from the container's width.
    setHeaderConsumedWidth(width)
    // The same width is handed on under the panel's key as its dynamic minimum.
    setDynamicMin(panelKey, width)
  }
  // Each end needs its element twice: in the ref that `measure` reads, and in the observer that
  // calls `measure`.
  const startRef = useMergedRefs(start, useResizeObserverRef(measure))
  const endRef = useMergedRefs(end, useResizeObserverRef(measure))
  const { Subtitle, HeaderActions } = panel
  return (
    <TooltipGroup>
      <header className="flex min-h-10 shrink-0 items-center justify-between gap-2 pr-2 pl-5 text-sm font-semibold">
        <div ref={startRef} className="flex shrink-0 items-center gap-1.5">
          <PanelTitle panelKey={panelKey} title={panel.label} />
          {Subtitle && <HeaderPart Part={Subtitle} documentKey={documentKey} />}
        </div>
        <div ref={setHeaderSlot} className="min-w-0 flex-1 font-normal empty:hidden" />
        <div ref={endRef} className="flex shrink-0 items-center gap-0.5">
          {HeaderActions && <HeaderPart Part={HeaderActions} documentKey={documentKey} />}
          <PanelLayoutMenu panelKey={panelKey} />
          <PinButton panelKey={panelKey} />
        </div>
      </header>
    </TooltipGroup>
  )
}

interface PanelHeaderPortalProps {
  /** The free width from which on the header takes it in */
  readonly minWidth?: number
  /** Around it while it stands in the panel's body */
  readonly bodyClassName?: string
  readonly headerClassName?: string
  readonly children: ReactNode
}

/** A search field or a row of controls: in the header of a wide panel, below it in a narrow one */
export function PanelHeaderPortal({
  minWidth = 256,
  bodyClassName,
  headerClassName,
  children,
}: PanelHeaderPortalProps) {
  const { headerSlot, containerWidth, headerConsumedWidth } = useSidePanel()
  // At 216 consumed and the default minimum of 256, the children move up from a width of 472 on.
  // Before the first measurement the container's width is 0, so they start in the body.
  if (headerSlot && containerWidth - headerConsumedWidth >= minWidth) {
    // React mounts the children anew when they change between portal and body, so state that must
    // outlast a resize has to live above this component.
    return createPortal(<div className={headerClassName}>{children}</div>, headerSlot)
  }
  return bodyClassName ? <div className={bodyClassName}>{children}</div> : children
}
