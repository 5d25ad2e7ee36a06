import { getUserSetting } from '@/account/settings'
import { setUserSettingAction } from '@/account/settings-changes'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { dispatch, useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { useCanvasBreakpoint } from '../../panels/grid/canvas-breakpoint'
import { useCoveredWidth } from '../../panels/grid/canvas-layout'
import { PageControls } from '../page-controls/page-controls'
import { UndoRedo } from '../page-controls/undo-redo'
import { ViewerControls } from './viewer-controls'

function MinimiseButton({ isMinimized }: { readonly isMinimized: boolean }) {
  return (
    <IconButton
      label={isMinimized ? 'Show the bar' : 'Minimise the bar'}
      side="top"
      className="ml-1 size-[24px] rounded-full bg-back-300 pointer-coarse:size-[32px]"
      onClick={() => dispatch(setUserSettingAction('utilityBarMinimized', !isMinimized))}
    >
      <QlIcon icon={ICON_DEFINITIONS.chevronDown} width={8} className={isMinimized ? 'rotate-180' : ''} />
    </IconButton>
  )
}

/** Below the pages: taking back, the way through the pages, and how they are shown. It fills the height that it gets. */
export function UtilityBar({ documentKey }: { readonly documentKey: DocumentKey }) {
  const isMinimized = useStoreSelector(getUserSetting('utilityBarMinimized'))
  const { isCanvasBreakpointOrAbove: isAtLeast } = useCanvasBreakpoint()
  const canBeCovered = useBreakpoint('lg') && isAtLeast('md')
  const covered = useCoveredWidth()
  if (isMinimized) {
    return (
      <div data-utility-bar className="flex h-full items-center justify-end px-1.5">
        <MinimiseButton isMinimized />
      </div>
    )
  }
  return (
    <TooltipGroup>
      <div
        data-utility-bar
        className={`size-full [--control:var(--bar-control)] items-center border-fore-500 border-t bg-back-100 px-1.5 text-fore-100 ${
          isAtLeast('md') ? 'grid grid-cols-[1fr_auto_1fr]' : 'flex justify-between gap-2'
        }`}
      >
        <div className="transition-[margin] duration-200" style={{ marginLeft: canBeCovered ? covered : 0 }}>
          <UndoRedo documentKey={documentKey} />
        </div>
        <PageControls
          documentKey={documentKey}
          showFullPageLabel
          isCompactView={!isAtLeast('sm')}
          withNavigation={isAtLeast('xs')}
        />
        <div className="flex items-center justify-end">
          <ViewerControls documentKey={documentKey} />
          <MinimiseButton isMinimized={false} />
        </div>
      </div>
    </TooltipGroup>
  )
}
