import { useState } from 'react'
import { openSettings } from '@/account/open-settings'
import { DOCUMENT_COMMANDS } from '@/document-actions/document-commands'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { HelpMenu } from '@/help/menu/help-menu'
import { useCommand } from '@/ui/commands/use-command'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { CANVAS_SIDEBAR_WIDTH } from '../chrome-metrics'
import { togglePanel, useOpenPanels } from '../panels/panel-toggles'
import { SIDE_PANELS } from '../panels/side-panel-table'
import { ToolbarSwitches } from '../toolbars/toolbar-switches'
import { SidebarButton } from './sidebar-button'

const TOGGLES = Object.entries(SIDE_PANELS).flatMap(([id, { label, toggle }]) =>
  toggle ? { id, label, ...toggle } : [],
)

function PanelToggles() {
  const open = useOpenPanels()
  const pinned = useOpenPanels('pinned')
  const isAnyOpen = TOGGLES.some(({ id }) => open.includes(id))
  return TOGGLES.map(({ id, label, name, icon, openIcon }) => {
    const isOpen = open.includes(id)
    return (
      <SidebarButton
        key={id}
        label={label}
        aria-label={name}
        icon={isOpen ? openIcon : icon}
        isOpen={isOpen}
        isPinned={pinned.includes(id)}
        isMuted={isAnyOpen && !isOpen}
        onClick={() => togglePanel(id)}
      />
    )
  })
}

function DownloadButton({ document }: { readonly document: DocumentHandle }) {
  const { label, whyNot, run } = useCommand(DOCUMENT_COMMANDS.download, { documentIds: [document.id] })
  const { icon } = DOCUMENT_COMMANDS.download
  return <SidebarButton label={label} aria-label="Download Document" icon={icon} whyNot={whyNot} onClick={run} />
}

function ToolbarsButton() {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <ToolbarSwitches isOpen={isOpen} onOpenChange={setIsOpen}>
      <SidebarButton
        label="Show/hide toolbars"
        aria-label="Open Toolbar Settings"
        icon={ICON_DEFINITIONS.toolbarSettings}
        isOpen={isOpen}
      />
    </ToolbarSwitches>
  )
}

interface SidebarProps {
  /** Missing until the document has pages */
  readonly document: DocumentHandle | null
}

/** The column at the left edge: panels, download, and what belongs to the application */
export const Sidebar = ({ document }: SidebarProps) => (
  <TooltipGroup>
    <nav
      aria-label="Panels"
      className="pointer-events-auto absolute inset-y-0 left-0 z-20 flex flex-col justify-between bg-back-200 pt-[56px] pb-1.5 text-fore-100"
      style={{ width: CANVAS_SIDEBAR_WIDTH }}
    >
      {document && (
        <div>
          <PanelToggles />
          <hr className="mx-2.5 my-2 border-shade-200" />
          <DownloadButton document={document} />
        </div>
      )}
      <div className="mt-auto">
        <ToolbarsButton />
        <HelpMenu side="right">
          <SidebarButton label="Help" icon={ICON_DEFINITIONS.helpCircle} />
        </HelpMenu>
        <SidebarButton label="Settings" icon={ICON_DEFINITIONS.settings} onClick={() => openSettings('appSettings')} />
      </div>
    </nav>
  </TooltipGroup>
)
