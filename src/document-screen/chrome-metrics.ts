// Heights and widths of what stands around the pages, in pixels

export const CANVAS_HEADER_HEIGHT = 40
export const CANVAS_SIDEBAR_WIDTH = 42
/** How thick the markup toolbar is, and the one with the favourites */
export const TOOLBAR_SIZE = 38
export const UTILITY_BAR_HEIGHT = 36
export const ACTIVE_LAYER_BANNER_HEIGHT = 34
/** Between what floats over the pages, and from there to the edges */
export const FLOATING_GRID_GAP = 10
export const MOBILE_FOOTER_HEIGHT = 52
