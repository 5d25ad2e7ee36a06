import { openSettings } from '@/account/open-settings'
import {
  selectShowFavoriteToolbar,
  selectShowStandardToolbar,
  setFavoriteToolbarVisible,
  setShowStandardToolbar,
} from '@/canvas/toolbox/toolbar-visibility'
import { pushLocation } from '@/core/navigation/browser-history'
import { documentRoute, rootRoute } from '@/core/navigation/routes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { DocumentPanel } from '@/dashboard/document-panel/document-panel'
import { OpenButton } from '@/document-actions/open-button'
import type { DocumentHandle } from '@/documents/opening/document-handle'
import { getDocumentById } from '@/documents/store/documents-slice'
import { getNextTab } from '@/documents/store/tabs'
import { openHelp } from '@/help/help-dialog'
import { ICON_DEFINITIONS, type IconDefinition } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { Switch } from '@/ui/kit/checkbox-switch'
import { Drawer } from '@/ui/kit/dialog/drawer'
import { cx } from '@/ui/style/class-names'
import { toggleOnlyPanel } from '../panels/panel-toggles'
import { SIDE_PANELS } from '../panels/side-panel-table'

const ROW = 'min-h-11 w-full gap-2.5 rounded-md px-2.5 text-sm'

function Row({ icon, children, ...rest }: ButtonProps & { readonly icon: IconDefinition }) {
  return (
    <Button size={null} className={ROW} {...rest}>
      <QlIcon icon={icon} width={14} className="shrink-0 text-fore-200" />
      {children}
    </Button>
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
    <QlIcon icon={icon} width={14} className="shrink-0 text-fore-200" />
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
  const record = useStoreSelector(getDocumentById(document.id))
  const next = useStoreSelector(getNextTab)?.documentId
  const showNext = () => pushLocation(next && next !== document.id ? documentRoute({ documentId: next }) : rootRoute())
  const thenClose = (open: () => void) => () => {
    onClose()
    open()
  }
  return (
    <Drawer open={isOpen} onClose={onClose} label="Document Panel">
      <div className="shrink-0">
        {record && <DocumentPanel documents={[record]} withoutOpen onDelete={showNext} onUnselect={onClose} />}
      </div>
      <div className="shrink-0 border-fore-500 border-t px-2 py-1.5">
        <Row icon={ICON_DEFINITIONS.layers} onClick={thenClose(() => toggleOnlyPanel('layers'))}>
          {SIDE_PANELS.layers.label}
        </Row>
        <OpenButton size={null} className={ROW}>
          <QlIcon icon={ICON_DEFINITIONS.folder} width={14} className="shrink-0 text-fore-200" />
          Open a file
        </OpenButton>
        <ToolbarSwitchRows />
        <Row icon={ICON_DEFINITIONS.settings} onClick={thenClose(() => openSettings('appSettings'))}>
          Settings
        </Row>
        <Row icon={ICON_DEFINITIONS.helpCircle} onClick={thenClose(() => openHelp('menu'))}>
          Help
        </Row>
      </div>
    </Drawer>
  )
}
