import { useState } from 'react'
import { getUserSetting } from '@/account/settings'
import { useDocumentEvent } from '@/core/hooks/effects'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { Popover } from '@/ui/kit/popover'
import { ToolbarDivider } from '@/ui/kit/toolbar-divider'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'
import { useCanvasBreakpoint } from '../../panels/grid/canvas-breakpoint'
import { useAnnotationsVisibility } from '../page-controls/annotations-visibility'
import { PageViewSettings } from '../page-layout/page-view-settings'
import { ActionIconButton } from '../viewer-controls/action-icon-button'
import { TouchToAnnotate } from '../viewer-controls/draw-mode'
import { PageSettingsInfo } from '../viewer-controls/layout-notice'
import { Zoom } from '../viewer-controls/zoom'
import { ControlPopover, type ControlProps, type OpenControl } from './control-popover'
import { dockUtilityBar } from './dock-utility-bar'
import { GridSettingButton } from './page-overlay'
import { SnappingSettingsButton } from './snapping'

function ToggleAnnotationsButton({ open, isInList }: ControlProps) {
  const { hideAnnotations, toggle } = useAnnotationsVisibility()
  return (
    <ActionIconButton
      isInList={isInList}
      isInert={open !== null}
      icon={hideAnnotations ? ICON_DEFINITIONS.invisible : ICON_DEFINITIONS.visible}
      label={translate(hideAnnotations ? 'canvas.showAnnotations' : 'canvas.hideAnnotations')}
      onClick={toggle}
    />
  )
}

interface DocumentControlProps extends ControlProps {
  readonly documentKey: DocumentKey
}

const PageSettingsButton = ({ documentKey, ...props }: DocumentControlProps) => (
  <ControlPopover
    {...props}
    name="view"
    isInert={props.open !== null && props.open !== 'view'}
    icon={ICON_DEFINITIONS.pageSettings}
    label={translate('canvas.pageSettings')}
  >
    <PageViewSettings documentKey={documentKey} />
  </ControlPopover>
)

const ViewActions = ({ documentKey, ...control }: DocumentControlProps) => (
  <>
    <ToggleAnnotationsButton {...control} />
    <PageSettingsButton {...control} documentKey={documentKey} />
    <GridSettingButton {...control} />
  </>
)

interface CollapsibleActionsProps extends DocumentControlProps {
  readonly isExpanded: boolean
  readonly setIsExpanded: (isExpanded: boolean) => void
  /** A press elsewhere folds them up. */
  readonly autoHide: boolean
}

/** They slide out beside their button. */
function CollapsibleActions({ isExpanded, setIsExpanded, autoHide, ...props }: CollapsibleActionsProps) {
  useDocumentEvent('mousedown', ({ target }) => {
    const isOutside =
      target instanceof Element && !target.closest('[data-canvas-actions], [data-radix-popper-content-wrapper]')
    if (autoHide && isExpanded && isOutside) setIsExpanded(false)
  })
  return (
    <div data-canvas-actions className="flex items-center">
      <IconButton
        label="Toggle viewer settings"
        aria-expanded={isExpanded}
        className="mx-1 size-6 rounded-full pointer-coarse:size-8"
        onClick={() => setIsExpanded(!isExpanded)}
      >
        <QlIcon
          icon={ICON_DEFINITIONS.chevronRight}
          width={7}
          className={cx('transition-transform', !isExpanded && 'rotate-180')}
        />
      </IconButton>
      <div
        inert={!isExpanded}
        className={cx(
          'grid transition-[grid-template-columns] duration-200',
          isExpanded ? 'grid-cols-[1fr]' : 'grid-cols-[0fr]',
        )}
      >
        <div className="flex min-w-0 gap-0.5 overflow-hidden">
          <ViewActions {...props} />
        </div>
      </div>
    </div>
  )
}

const ActionsMenu = (props: DocumentControlProps) => (
  <Popover.Root>
    <Popover.Trigger asChild>
      <IconButton label="Viewer settings" icon={ICON_DEFINITIONS.pageSettings} />
    </Popover.Trigger>
    <Popover.Content side="top" align="end" sideOffset={8} className="flex w-52 flex-col p-1">
      <ViewActions {...props} isInList />
    </Popover.Content>
  </Popover.Root>
)

function DockButton() {
  const isDocked = useStoreSelector(getUserSetting('showUtilityBar'))
  return (
    <IconButton
      label={isDocked ? 'Undock the bar' : 'Dock the bar'}
      icon={isDocked ? ICON_DEFINITIONS.closeUtility : ICON_DEFINITIONS.openUtility}
      onClick={() => dockUtilityBar(!isDocked)}
    />
  )
}

interface ViewerControlsProps {
  readonly documentKey: DocumentKey
  /** They stand over the pages, and not in the bar. */
  readonly isFloating?: boolean
}

/** How the pages are shown: snapping, markups, layout, lines over the pages, and zoom */
export function ViewerControls({ documentKey, isFloating = false }: ViewerControlsProps) {
  const { isCompact, isCanvasBreakpointOrAbove } = useCanvasBreakpoint()
  const [open, setOpen] = useState<OpenControl>(null)
  const [isExpanded, setIsExpanded] = useState(false)
  const control = { documentKey, open, setOpen }
  const isMenu = isFloating ? !isCanvasBreakpointOrAbove('xl') : isCompact
  return (
    <div className="flex h-full items-center gap-0.5">
      <PageSettingsInfo>
        {isMenu ? (
          <ActionsMenu {...control} />
        ) : (
          <CollapsibleActions {...control} {...{ isExpanded, setIsExpanded }} autoHide={isFloating} />
        )}
      </PageSettingsInfo>
      <TouchToAnnotate />
      <SnappingSettingsButton open={open} setOpen={setOpen} />
      {!isCompact && (
        <>
          <ToolbarDivider />
          <Zoom documentKey={documentKey} />
          <ToolbarDivider />
          <DockButton />
        </>
      )}
    </div>
  )
}
