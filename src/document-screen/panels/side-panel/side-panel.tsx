import { memo, Suspense } from 'react'
import { ErrorBoundary } from '@/ui/failures/error-boundary'
import { usePanelRegistry } from '../panel-registry'
import type { SidePanelProps } from '../side-panel-table'
import { PanelHeader } from './panel-header'
import { SidePanelProvider, useSidePanel } from './side-panel-context'

interface PanelBoxProps extends SidePanelProps {
  readonly panelKey: string
}

interface Props extends PanelBoxProps {
  /** Whether the user has just opened it */
  readonly isAskedFor: boolean
}

/** A panel of the table, from its header to its end. It fills the room that it is given. */
export const SidePanel = memo(({ panelKey, isAskedFor, documentKey }: Props) => (
  <SidePanelProvider key={panelKey} panelKey={panelKey} isAskedFor={isAskedFor}>
    <PanelBox panelKey={panelKey} documentKey={documentKey} />
  </SidePanelProvider>
))
SidePanel.displayName = 'SidePanel'

function PanelBox({ panelKey, documentKey }: PanelBoxProps) {
  const panel = usePanelRegistry()[panelKey]
  const { measureContainerRef } = useSidePanel()
  if (!panel) return null
  const { Contents, label, hasOwnHeader } = panel
  return (
    <section ref={measureContainerRef} aria-label={label} className="flex size-full min-h-0 min-w-0 flex-col text-sm">
      {!hasOwnHeader && <PanelHeader panelKey={panelKey} panel={panel} documentKey={documentKey} />}
      <div className="flex min-h-0 flex-1 flex-col">
        {/* One that fails leaves its header, by which it can be closed. */}
        <ErrorBoundary variant="small">
          <Suspense>
            <Contents documentKey={documentKey} />
          </Suspense>
        </ErrorBoundary>
      </div>
    </section>
  )
}
