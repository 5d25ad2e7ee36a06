import { Suspense, useState } from 'react'
import type { DocumentKey } from '@/core/values/document-keys'
import { IconButton } from '@/ui/kit/button/icon-button'
import { SidePanelProvider, useSidePanel } from '../panels/side-panel/side-panel-context'
import { type SidePanelDefinition, WRITTEN_PANELS } from '../panels/side-panel-table'

interface PanelProps {
  readonly documentKey: DocumentKey
  readonly panel: SidePanelDefinition
}

function Panel({ documentKey, panel: { label, Subtitle, HeaderActions, Contents } }: PanelProps) {
  const { measureContainerRef } = useSidePanel()
  return (
    <aside
      ref={measureContainerRef}
      className="pointer-events-auto flex w-80 max-w-[80vw] resize-x flex-col overflow-hidden bg-back-100 shadow-lg"
    >
      <Suspense>
        <header className="flex h-10 shrink-0 items-center gap-1 px-3 text-sm">
          <h2 className="font-semibold">{label}</h2>
          {Subtitle && <Subtitle documentKey={documentKey} />}
          <span className="flex-1" />
          {HeaderActions && <HeaderActions documentKey={documentKey} />}
        </header>
        <div className="min-h-0 flex-1">{Contents && <Contents documentKey={documentKey} />}</div>
      </Suspense>
    </aside>
  )
}

interface PanelsProps {
  readonly documentKey: DocumentKey
  readonly top: number
}

/** Panels beside the pages, one at a time */
export function Panels({ documentKey, top }: PanelsProps) {
  const [openId, setOpenId] = useState('')
  const panel = WRITTEN_PANELS[openId]
  return (
    <div className="dark pointer-events-none absolute bottom-0 left-0 z-10 flex text-fore-100" style={{ top }}>
      <nav className="pointer-events-auto flex flex-col gap-1 self-start bg-back-200 p-1">
        {Object.entries(WRITTEN_PANELS).map(([id, { label, toggle }]) => (
          <IconButton
            key={id}
            label={label}
            icon={toggle?.icon}
            side="right"
            isOn={id === openId}
            onClick={() => setOpenId(id === openId ? '' : id)}
          />
        ))}
      </nav>
      {panel && (
        <SidePanelProvider key={openId} panelKey={openId}>
          <Panel documentKey={documentKey} panel={panel} />
        </SidePanelProvider>
      )}
    </div>
  )
}
