import { type LazyPart, lazyPart } from '@/core/async/load-part'
import type { DocumentKey } from '@/core/values/document-keys'
import { ICON_DEFINITIONS, type IconDefinition, STATE_ICONS } from '@/ui/icons/icon-definitions'
import type { SidePanelId } from './panel-ids'
import type { PanelSize, SlotName } from './panel-layout'

/** What every part of a panel gets. The viewport comes from `useViewport()`, the panel's width from `useSidePanel()`. */
export interface SidePanelProps {
  readonly documentKey: DocumentKey
}

export interface SidePanelDefinition {
  readonly label: string
  /** The button that opens it; the second icon shows while it is open. Without it, something else opens the panel. */
  readonly toggle?: { readonly name: string; readonly icon: IconDefinition; readonly openIcon: IconDefinition }
  /** Fills the panel below its header. */
  readonly Contents: LazyPart<SidePanelProps>
  /** Beside the title, such as a count */
  readonly Subtitle?: LazyPart<SidePanelProps>
  /** Buttons at the right of the header */
  readonly HeaderActions?: LazyPart<SidePanelProps>
  readonly allowedSlots: readonly SlotName[]
  readonly defaultSlot: SlotName
  readonly defaultSize: PanelSize
  readonly minSize: PanelSize
  readonly maxSize: PanelSize
  readonly hideOnMobile?: boolean
  /** It names itself, and has its own pin. */
  readonly hasOwnHeader?: boolean
  /** While it isn't pinned, it is a card over the pages. */
  readonly floatsInsideCanvas?: boolean
}

export type PanelRegistry = Readonly<Record<string, SidePanelDefinition>>

/** Where lists stand that need no more than their lines */
const LIST_AT_LEFT = {
  allowedSlots: ['left'],
  defaultSlot: 'left',
  defaultSize: { width: 340, height: 280 },
  minSize: { width: 280, height: 200 },
  maxSize: { width: 1200, height: 1200 },
} as const satisfies Partial<SidePanelDefinition>

/** Every panel that can stand beside the pages, in the order of their buttons */
export const SIDE_PANELS: Readonly<Record<SidePanelId, SidePanelDefinition>> = {
  pagesOverview: {
    label: 'Pages',
    toggle: { name: 'Open Pages Overview', icon: ICON_DEFINITIONS.pages, openIcon: STATE_ICONS.pagesOpen },
    Contents: lazyPart(async () => (await import('../pages/pages-panel')).PagesPanel),
    Subtitle: lazyPart(async () => (await import('../pages/grid-size')).PageCount),
    HeaderActions: lazyPart(async () => (await import('../pages/grid-size')).PagesHeaderSlider),
    allowedSlots: ['left'],
    defaultSlot: 'left',
    defaultSize: { width: 180, height: 280 },
    minSize: { width: 120, height: 200 },
    maxSize: { width: 800, height: 1200 },
  },
  search: {
    label: 'Search',
    toggle: { name: 'Open Search Panel', icon: ICON_DEFINITIONS.search, openIcon: STATE_ICONS.searchOpen },
    Contents: lazyPart(async () => (await import('../search/search-panel')).SearchPanel),
    ...LIST_AT_LEFT,
  },
  bookmark: {
    label: 'Bookmarks',
    toggle: { name: 'Open Bookmarks Panel', icon: ICON_DEFINITIONS.bookmark, openIcon: STATE_ICONS.bookmarkOpen },
    Contents: lazyPart(async () => (await import('../bookmarks/bookmarks-panel')).BookmarksPanel),
    HeaderActions: lazyPart(async () => (await import('../bookmarks/bookmark-header')).BookmarkActions),
    ...LIST_AT_LEFT,
  },
  annotationsHistory: {
    label: 'Annotation History',
    toggle: {
      name: 'Open Annotation History Panel',
      icon: ICON_DEFINITIONS.annotationsHistory,
      openIcon: STATE_ICONS.annotationsHistoryOpen,
    },
    allowedSlots: ['left', 'bottom'],
    defaultSlot: 'left',
    defaultSize: { width: 340, height: 300 },
    minSize: { width: 340, height: 200 },
    maxSize: { width: 1200, height: 1200 },
    Contents: lazyPart(async () => (await import('../markup-list/markup-list-panel')).MarkupListPanel),
    Subtitle: lazyPart(async () => (await import('../markup-list/list-progress')).ListProgress),
  },
  layers: {
    label: 'Layers',
    toggle: { name: 'Open Layers Panel', icon: ICON_DEFINITIONS.layers, openIcon: STATE_ICONS.layersOpen },
    ...LIST_AT_LEFT,
    Contents: lazyPart(async () => (await import('../layers/panel/layers-panel')).LayersPanel),
  },
  properties: {
    label: 'Properties',
    Contents: lazyPart(async () => (await import('../selection/properties-side-panel')).PropertiesSidePanel),
    hasOwnHeader: true,
    allowedSlots: ['right'],
    defaultSlot: 'right',
    defaultSize: { width: 260 },
    minSize: { width: 200 },
    maxSize: { width: 560 },
    hideOnMobile: true,
    floatsInsideCanvas: true,
  },
}

export const fetchSidePanels = () =>
  Object.values(SIDE_PANELS).flatMap(({ Contents, Subtitle, HeaderActions }) =>
    [Contents, Subtitle, HeaderActions].flatMap((part) => part?.load() ?? []),
  )
