import { type ReactNode, useState } from 'react'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { LayersPanel } from '../layers/panel/layers-panel'
import { GridSizeSlider } from '../pages/grid-size'
import { PagesPanel } from '../pages/pages-panel'

const PagesActions = ({ documentKey }: Pick<PanelsProps, 'documentKey'>) => (
  <GridSizeSlider documentKey={documentKey} panelWidth={288} className="w-16" />
)

const PANELS = [
  { id: 'pages', label: 'Pages', icon: ICON_DEFINITIONS.pages, Panel: PagesPanel, Actions: PagesActions },
  { id: 'layers', label: 'Layers', icon: ICON_DEFINITIONS.layers, Panel: LayersPanel },
]

interface PanelsProps {
  readonly documentKey: DocumentKey
  readonly top: number
  readonly children?: ReactNode
}

/** Panels beside the pages, one at a time */
export function Panels({ documentKey, top }: PanelsProps) {
  const [openId, setOpenId] = useState<string>()
  const open = PANELS.find(({ id }) => id === openId)
  return (
    <div className="dark pointer-events-none absolute bottom-0 left-0 z-10 flex text-fore-100" style={{ top }}>
      <nav className="pointer-events-auto flex flex-col gap-1 self-start bg-back-200 p-1">
        {PANELS.map(({ id, label, icon }) => (
          <IconButton
            key={id}
            label={label}
            icon={icon}
            side="right"
            isOn={id === openId}
            onClick={() => setOpenId(id === openId ? undefined : id)}
          />
        ))}
      </nav>
      {open && (
        <aside className="pointer-events-auto flex w-72 resize-x flex-col overflow-hidden bg-back-100 shadow-lg">
          <header className="flex h-10 shrink-0 items-center gap-1 px-3">
            <h2 className="mr-auto text-sm font-semibold">{open.label}</h2>
            {open.Actions && <open.Actions documentKey={documentKey} />}
          </header>
          <div className="min-h-0 flex-1">
            <open.Panel documentKey={documentKey} />
          </div>
        </aside>
      )}
    </div>
  )
}
