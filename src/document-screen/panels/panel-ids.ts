/** Shows the properties of a tool, or of what is selected. */
export const PROPERTIES_PANEL_ID = 'properties'

export type SidePanelId =
  'pagesOverview' | 'search' | 'bookmark' | 'annotationsHistory' | 'layers' | typeof PROPERTIES_PANEL_ID

/** Once, tools and the selection had a panel each. */
const FORMER_IDS: Readonly<Record<string, SidePanelId>> = {
  toolPanel: PROPERTIES_PANEL_ID,
  selectionProperties: PROPERTIES_PANEL_ID,
}

export const normalizePanelId = (id: string): string => FORMER_IDS[id] ?? id
