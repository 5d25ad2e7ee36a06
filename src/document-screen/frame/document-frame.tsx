import { type ComponentProps, Suspense, useContext } from 'react'
import { getUserSetting } from '@/account/settings'
import { useWorkLeftBehind } from '@/canvas/interaction/unfinished-work'
import { selectIsCanvasHeaderCollapsed } from '@/canvas/toolbox/collapsed-header'
import { selectShowStandardToolbar } from '@/canvas/toolbox/toolbar-visibility'
import { fetchToolDialogs } from '@/canvas/tools/tool-dialogs'
import { lazyPart, useFetchedLater } from '@/core/async/load-part'
import { useBreakpoint, useWindowHeight } from '@/core/platform/screen-breakpoints'
import { useStoreSelector } from '@/core/store/access'
import type { DocumentKey } from '@/core/values/document-keys'
import { DocumentHandleContext } from '@/documents/opening/document-handle'
import { getDocumentPageIds } from '@/documents/store/pages-slice'
import { pdfSdkClient } from '@/documents/worker/pdf-sdk-client'
import { useMessagesBelow } from '@/ui/toasts/bars'
import {
  ACTIVE_LAYER_BANNER_HEIGHT,
  CANVAS_HEADER_HEIGHT,
  CANVAS_SIDEBAR_WIDTH,
  MOBILE_FOOTER_HEIGHT,
  UTILITY_BAR_HEIGHT,
} from '../chrome-metrics'
import { ActiveBanner, useActiveLayerBanner } from '../layers/focus-mode/active-layer-banner'
import { MobileFooter } from '../mobile-footer/mobile-footer'
import { CanvasGrid, CanvasGridArea } from '../panels/grid/canvas-grid'
import { type Furniture, useCoveredWidth } from '../panels/grid/canvas-layout'
import { togglePanel } from '../panels/panel-toggles'
import { fetchSidePanels, SIDE_PANELS } from '../panels/side-panel-table'
import { SidePanelSlot } from '../panels/slots/side-panel-slot'
import { Sidebar } from '../sidebar/sidebar'
import { useRightDockInset } from '../toolbars/floating-grid/toolbar-place'
import { MarkupToolbar, useMarkupToolbarHeight } from '../toolbars/markup-toolbar/markup-toolbar'
import { useToolKeys } from '../toolbars/tool-selection'
import { UtilityBar } from '../view-settings/utility-bar/utility-bar'
import { FloatingControls } from './floating-controls'
import { useOpenSearch } from './open-search'

const SearchDrawer = lazyPart(async () => (await import('../search/search-panel')).SearchDrawer)

const fetchWhatOpens = () => [
  ...fetchSidePanels(),
  ...fetchToolDialogs(),
  SearchDrawer.load(),
  pdfSdkClient.prepareTexts(),
]

/** Pixels that only the keyboard of a phone on its side leaves: the pages need them. */
const LOW_WINDOW = 240

/** The bars that the user wants, as far as the window has room for them */
function useFurniture(isMobile: boolean, hasBanner: boolean): Furniture {
  const isHeaderHidden = useStoreSelector(selectIsCanvasHeaderCollapsed) || isMobile
  const hasToolbar = useStoreSelector(selectShowStandardToolbar)
  const toolbarHeight = useMarkupToolbarHeight()
  const rightDockInset = useRightDockInset()
  const hasUtilityBar = useStoreSelector(getUserSetting('showUtilityBar'))
  const isUtilityBarMinimized = useStoreSelector(getUserSetting('utilityBarMinimized'))
  const isLow = useWindowHeight() < LOW_WINDOW
  return {
    headerHeight: isHeaderHidden ? 0 : CANVAS_HEADER_HEIGHT,
    sidebarWidth: isHeaderHidden ? 0 : CANVAS_SIDEBAR_WIDTH,
    toolbarHeight: hasToolbar ? toolbarHeight : 0,
    utilityBarHeight: hasUtilityBar && !isUtilityBarMinimized ? UTILITY_BAR_HEIGHT : 0,
    bannerHeight: hasBanner ? ACTIVE_LAYER_BANNER_HEIGHT : 0,
    rightDockInset,
    mobileFooterHeight: isMobile && !isLow ? MOBILE_FOOTER_HEIGHT : 0,
  }
}

/** Beside a panel that lies over the pages: it is to be read at all times. */
function LayerBanner({ banner }: Pick<ComponentProps<typeof ActiveBanner>, 'banner'>) {
  return (
    <div className="shrink-0" style={{ paddingLeft: useCoveredWidth() }}>
      <ActiveBanner banner={banner} className="pointer-events-auto" onClick={() => togglePanel('layers')} />
    </div>
  )
}

/** All that stands around the pages of an open document, and over them */
export function DocumentFrame({ documentKey }: { readonly documentKey: DocumentKey }) {
  const isMobile = !useBreakpoint('lg')
  const banner = useActiveLayerBanner(documentKey)
  const furniture = useFurniture(isMobile, banner !== undefined)
  useToolKeys(documentKey)
  useFetchedLater(fetchWhatOpens)
  const hasSearchDrawer = useOpenSearch(isMobile)
  const hasUtilityBar = useStoreSelector(getUserSetting('showUtilityBar'))
  const hasPages = useStoreSelector((state) => getDocumentPageIds(documentKey)(state).length > 0)
  const handle = useContext(DocumentHandleContext)
  useWorkLeftBehind(handle)
  const document = hasPages ? handle : null
  return (
    // Above the scroll bars of the pages
    <div className="dark pointer-events-none absolute inset-0 z-10">
      {/* In the order in which the keyboard goes through them */}
      {furniture.sidebarWidth > 0 && <Sidebar document={document} />}
      <CanvasGrid panelRegistry={SIDE_PANELS} isMobile={isMobile} furniture={furniture}>
        <SidePanelSlot name="left" documentKey={documentKey} />
        <CanvasGridArea name="toolbar" ref={useMessagesBelow()}>
          {furniture.toolbarHeight > 0 && <MarkupToolbar documentKey={documentKey} />}
        </CanvasGridArea>
        <CanvasGridArea name="canvas">
          <LayerBanner banner={banner} />
          <FloatingControls documentKey={documentKey} />
        </CanvasGridArea>
        <SidePanelSlot name="right" documentKey={documentKey} />
        {hasUtilityBar && (
          <CanvasGridArea name="utility" className="pointer-events-none relative min-w-0">
            {/* Minimised, it takes nothing from the pages: its button stands over them. */}
            <div className="absolute inset-x-0 bottom-0 *:pointer-events-auto" style={{ height: UTILITY_BAR_HEIGHT }}>
              <UtilityBar documentKey={documentKey} />
            </div>
          </CanvasGridArea>
        )}
        <SidePanelSlot name="bottom" documentKey={documentKey} />
      </CanvasGrid>
      {hasSearchDrawer && (
        <div className="animate-in fade-in-0 slide-in-from-top-6 pointer-events-auto absolute inset-x-0 top-0 z-30 duration-200">
          <Suspense>
            <SearchDrawer documentKey={documentKey} />
          </Suspense>
        </div>
      )}
      {isMobile && <MobileFooter document={document} isHidden={furniture.mobileFooterHeight === 0} />}
    </div>
  )
}
