import {
  selectShowFavoriteToolbar,
  selectShowStandardToolbar,
  setFavoriteToolbarVisible,
  setShowStandardToolbar,
} from '@/canvas/toolbox/toolbar-visibility'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { DOCUMENT_COMMANDS } from '@/document-actions/document-commands'
import { OpenButton } from '@/document-actions/open-button'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getDocumentById } from '@/documents/store/documents-slice'
import { useCommand } from '@/ui/commands/use-command'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Drawer } from '@/ui/kit/dialog/drawer'
import { cx } from '@/ui/style/class-names'
import { toggleOnlyPanel } from '../panels/panel-toggles'
import { SIDE_PANELS } from '../panels/side-panel-table'

const ROW = 'min-h-12 w-full gap-3 rounded-md px-4 text-sm'

function Row({ icon, children, ...rest }: ButtonProps & { readonly icon: IconDefinition }) {
  return (
    <Button size={null} className={ROW} {...rest}>
      <QlIcon icon={icon} width={18} className="text-fore-200" />
      {children}
    </Button>
  )
}

function DownloadRow({ document, onDone }: { readonly document: DocumentHandle; readonly onDone: () => void }) {
  const { label, whyNot, run } = useCommand(DOCUMENT_COMMANDS.download, { documentIds: [document.id] })
  const download = () => {
    void run()
    onDone()
  }
  return (
    <Row icon={ICON_DEFINITIONS.download} disabled={whyNot !== undefined} onClick={download}>
      {label}
    </Row>
  )
}

interface SwitchRowProps {
  readonly icon: IconDefinition
  readonly label: string
  readonly isOn: boolean
  readonly onChange: (isOn: boolean) => void
}

const SwitchRow = ({ icon, label, isOn, onChange }: SwitchRowProps) => (
  <label className={cx(ROW, 'flex cursor-pointer items-center')}>
    <QlIcon icon={icon} width={18} className="text-fore-200" />
    <span className="flex-1">{label}</span>
    <Switch size="sm" checked={isOn} onCheckedChange={onChange} />
  </label>
)

function ToolbarSwitchRows() {
  const hasToolbar = useStoreSelector(selectShowStandardToolbar)
  const hasFavorites = useStoreSelector(selectShowFavoriteToolbar)
  return (
    <>
      <SwitchRow
        icon={ICON_DEFINITIONS.tools}
        label="Markup Toolbar"
        isOn={hasToolbar}
        onChange={(isOn) => dispatch(setShowStandardToolbar(isOn))}
      />
      <SwitchRow
        icon={ICON_DEFINITIONS.favorite}
        label="Favorites"
        isOn={hasFavorites}
        onChange={(isOn) => dispatch(setFavoriteToolbarVisible(isOn))}
      />
    </>
  )
}

interface DocumentSheetProps {
  readonly document: DocumentHandle
  readonly isOpen: boolean
  readonly onClose: () => void
}

/** What a wide screen has in its header and at its left edge */
export function DocumentSheet({ document, isOpen, onClose }: DocumentSheetProps) {
  const title = useStoreSelector((state) => getDocumentById(document.id)(state)?.title)
  const showLayers = () => {
    onClose()
    toggleOnlyPanel('layers')
  }
  return (
    <Drawer open={isOpen} onClose={onClose} label="Document Panel" className="p-2">
      <h2 className="truncate px-4 py-3 font-semibold">{title}</h2>
      <Row icon={ICON_DEFINITIONS.layers} onClick={showLayers}>
        {SIDE_PANELS.layers.label}
      </Row>
      <DownloadRow document={document} onDone={onClose} />
      <OpenButton size={null} className={ROW}>
        <QlIcon icon={ICON_DEFINITIONS.folder} width={18} className="text-fore-200" />
        Open a file
      </OpenButton>
      <hr className="my-2 border-shade-200" />
      <ToolbarSwitchRows />
    </Drawer>
  )
}
