import { type ReactNode, Suspense, useState } from 'react'
import { getUserSetting } from '@/account/settings'
import { selectShowFavoriteToolbar } from '@/canvas/toolbox/toolbar-visibility'
import { CALIBRATION_MESSAGE_ID } from '@/canvas/tools/calibration'
import { lazyPart, useFetchedLater } from '@/core/async/load-part'
import { useBreakpoint } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { TooltipGroup } from '@/ui/kit/tooltip'
import { useMessagesBelow } from '@/ui/toasts/bars'
import { Message } from '@/ui/toasts/toast-banners'
import { UTILITY_BAR_HEIGHT } from '../chrome-metrics'
import { AnonymousAccessDocumentBanner } from '../notices/anonymous-access-banner'
import { useCoveredHeight, useCoveredWidth } from '../panels/grid/canvas-layout'
import { isLiveDocument } from '../route/live-document'
import { PageScaleDialog } from '../scales/page-scale-dialog/page-scale-dialog'
import { CalibrationBanner } from '../scales/scale-bar/calibration-banner'
import { PageScaleBar } from '../scales/scale-bar/page-scale-bar'
import { SelectionMenu } from '../selection/menu/selection-menu'
import { ToggleAnnotationsVisibility } from '../view-settings/page-controls/annotations-visibility'
import { PageControls } from '../view-settings/page-controls/page-controls'
import { UndoRedo } from '../view-settings/page-controls/undo-redo'
import { ViewerControls } from '../view-settings/utility-bar/viewer-controls'
import { FloatingGrid, FloatingSlot } from './floating-grid'

const FavoritesBar = lazyPart(
  async () => (await import('../toolbars/toolbar-dock/favorites-bar')).FavoritesBar,
  Infinity,
)
const fetchFavorites = () => [FavoritesBar.load()]

const FollowFrame = lazyPart(async () => (await import('@/canvas/live/following/follow-frame')).FollowFrame, Infinity)
const PresenterAlerts = lazyPart(
  async () => (await import('@/sharing/collaboration/presenter-alerts/presenter-alerts')).PresenterAlerts,
  Infinity,
)

interface PartProps {
  readonly documentKey: DocumentKey
}

const FloatingBar = ({ children }: { readonly children: ReactNode }) => (
  <TooltipGroup>
    <div className="pointer-events-auto flex h-control items-center rounded-md border border-fore-500 bg-back-100 px-1 text-fore-100 shadow-md">
      {children}
    </div>
  </TooltipGroup>
)

/** Who has no bar below the pages can have its parts over them. */
function useFloatingParts() {
  const isMobile = !useBreakpoint('lg')
  const hasBar = useStoreSelector(getUserSetting('showUtilityBar'))
  const isBarMinimized = useStoreSelector(getUserSetting('utilityBarMinimized'))
  const showUndoRedo = useStoreSelector(getUserSetting('showUndoRedo'))
  const showPageIndicator = useStoreSelector(getUserSetting('showPageIndicator'))
  const showZoomControls = useStoreSelector(getUserSetting('showZoomControls'))
  return {
    hasUndoRedo: !hasBar && showUndoRedo,
    hasPageIndicator: !hasBar && showPageIndicator && !isMobile,
    hasViewerControls: !hasBar && showZoomControls && !isMobile,
    /** Of the button that brings the bar back */
    cornerHeight: hasBar && isBarMinimized ? UTILITY_BAR_HEIGHT : 0,
  }
}

/**
 * Most drawings have their overall dimension at the top, where other messages are. Pages that fit a wide window leave room at
 * their side, and on phones below them.
 */
const CalibrationMessage = ({ className }: { readonly className: string }) => (
  <Message isPlaced id={CALIBRATION_MESSAGE_ID} className={`pointer-events-auto ${className}`} />
)

/** All that floats over the pages */
export function FloatingControls({ documentKey }: PartProps) {
  const isMobile = !useBreakpoint('lg')
  const hasFavorites = useStoreSelector(selectShowFavoriteToolbar)
  const isLive = useStoreSelector(isLiveDocument(documentKey.documentId))
  const { hasUndoRedo, hasPageIndicator, hasViewerControls, cornerHeight } = useFloatingParts()
  const covered = useCoveredWidth()
  const [selectionLayer, setSelectionLayer] = useState<HTMLElement | null>(null)
  const [corner, setCorner] = useState<HTMLElement | null>(null)
  useFetchedLater(fetchFavorites)
  return (
    <div
      className="relative flex min-h-0 flex-1 flex-col transition-[padding] duration-200"
      style={{ paddingBottom: useCoveredHeight() }}
    >
      {isLive && (
        <Suspense>
          <FollowFrame documentId={documentKey.documentId} />
        </Suspense>
      )}
      <FloatingGrid>
        <FloatingSlot name="top" ref={useMessagesBelow()}>
          <AnonymousAccessDocumentBanner documentId={documentKey.documentId} />
          <CalibrationBanner documentKey={documentKey} />
          {isLive && (
            <Suspense>
              <PresenterAlerts documentId={documentKey.documentId} />
            </Suspense>
          )}
        </FloatingSlot>
        {hasPageIndicator && (
          <FloatingSlot name="top-right">
            <FloatingBar>
              <PageControls documentKey={documentKey} withNavigation />
            </FloatingBar>
          </FloatingSlot>
        )}
        {!isMobile && (
          <FloatingSlot name="left" style={{ marginLeft: covered }}>
            <CalibrationMessage className="max-w-48" />
          </FloatingSlot>
        )}
        <FloatingSlot
          name="bottom-left"
          className="transition-[margin] duration-200"
          style={{ marginLeft: isMobile ? 0 : covered }}
        >
          {hasUndoRedo && (
            <FloatingBar>
              <UndoRedo documentKey={documentKey} />
            </FloatingBar>
          )}
          <PageScaleBar documentKey={documentKey} />
        </FloatingSlot>
        <FloatingSlot name="bottom">
          {isMobile && <CalibrationMessage className="max-w-70" />}
          <ToggleAnnotationsVisibility />
          <SelectionMenu
            isCompact={isMobile}
            layer={selectionLayer}
            dock={(bar) => <div className="pointer-events-auto">{bar}</div>}
          />
        </FloatingSlot>
        <FloatingSlot name="bottom-right" ref={setCorner} style={{ marginBottom: cornerHeight }}>
          {hasViewerControls && (
            <FloatingBar>
              <ViewerControls documentKey={documentKey} isFloating />
            </FloatingBar>
          )}
        </FloatingSlot>
        {hasFavorites && corner && (
          <Suspense>
            <FavoritesBar documentKey={documentKey} corner={corner} />
          </Suspense>
        )}
        {/* Over all that floats here, and below the panels that open over the pages */}
        <div ref={setSelectionLayer} className="absolute isolate z-5" />
        <PageScaleDialog documentKey={documentKey} />
      </FloatingGrid>
    </div>
  )
}
