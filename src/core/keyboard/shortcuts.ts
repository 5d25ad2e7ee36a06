import { defineKeyShortcut, defineModifiers, defineShortcut } from './keys'

const space = defineShortcut('space')

/**
 * What the keys of the application are called, but those of the tools. An entry does nothing by itself: commands and
 * gestures take theirs from here, and nobody has taken some of them yet.
 */
export const keyboardShortcuts = Object.freeze({
  // Editing, history and dialogs
  undo: defineShortcut('z', 'ctrl/meta'),
  redo: defineShortcut('z', 'ctrl/meta', 'shift'),
  extraWindowsRedo: defineShortcut('y', 'ctrl/meta'),
  copy: defineShortcut('c', 'ctrl/meta'),
  cut: defineShortcut('x', 'ctrl/meta'),
  paste: defineShortcut('v', 'ctrl/meta'),
  pasteInPlace: defineShortcut('v', 'ctrl/meta', 'shift'),
  selectAllAnnotations: defineShortcut('a', 'ctrl/meta'),
  selectionDelete: defineShortcut('delete'),
  cancel: defineShortcut('escape'),
  lockAnnotations: defineShortcut('l', 'ctrl/meta', 'shift'),
  hideAnnotations: defineShortcut('h', 'ctrl/meta', 'shift'),
  back: defineShortcut('arrowLeft', 'ctrl/meta', 'shift'),
  openShortcutsModal: defineShortcut('k', 'ctrl/meta', 'shift'),
  enterFullScreen: defineShortcut('f', 'ctrl/meta', 'shift'),
  search: defineShortcut('f', 'ctrl/meta'),
  searchNext: defineShortcut('g', 'ctrl/meta'),
  searchPrev: defineShortcut('g', 'ctrl/meta', 'shift'),
  goToPage: defineShortcut('g', 'shift'),
  favorites: defineShortcut('0-9'),

  // Navigation
  navigateToFirstPage: defineShortcut('home'),
  navigateToFirstPage2: defineShortcut('arrowUp', 'meta', 'shift'),
  navigateToLastPage: defineShortcut('end'),
  navigateToLastPage2: defineShortcut('arrowDown', 'meta', 'shift'),
  navigateToPrevPage: defineShortcut('arrowUp', 'shift'),
  navigateToNextPage: defineShortcut('arrowDown', 'shift'),
  navigateToPrevPage2: defineShortcut('pageUp'),
  navigateToNextPage2: defineShortcut('pageDown'),
  navigateToPrevPage3: defineShortcut('arrowLeft'),
  navigateToNextPage3: defineShortcut('arrowRight'),
  navigatePages: defineShortcut('arrowUpDown', 'shift'),
  navigateToPrevFile: defineShortcut('arrowLeft', 'shift'),
  navigateToNextFile: defineShortcut('arrowRight', 'shift'),
  navigateFiles: defineShortcut('arrowLeftRight', 'shift'),
  navigateToPrevTab: defineShortcut('open bracket', 'shift/ctrl', 'alt/meta'),
  navigateToNextTab: defineShortcut('close bracket', 'shift/ctrl', 'alt/meta'),

  // Viewport
  viewportScroll: defineShortcut('mousewheel'),
  viewportHorizontalScroll: defineShortcut('mousewheel', 'shift'),
  viewportMouseZoom: defineShortcut('mousewheel', 'ctrl'),
  viewportMouseZoomAlt: defineShortcut('mousewheel', 'meta'),
  viewportPanZoom: defineShortcut('mousedown', 'shift'),
  viewportTranslateUp: defineShortcut('arrowUp'),
  viewportTranslateDown: defineShortcut('arrowDown'),
  viewportTranslateLeft: defineShortcut('arrowLeft', 'shift'),
  viewportTranslateRight: defineShortcut('arrowRight', 'shift'),
  zoom: defineShortcut('arrowUpDown', 'ctrl/meta'),
  zoomIn: defineShortcut('arrowUp', 'ctrl/meta'),
  zoomOut: defineShortcut('arrowDown', 'ctrl/meta'),
  zoomIn2: defineShortcut('plus'),
  zoomOut2: defineShortcut('minus'),
  panToolSwitchWithPrevious: space,
  panWhileHolding: space,

  // Keyboard transforms of the selection
  translateArrow: defineShortcut('arrows'),
  scaleArrow: defineShortcut('arrowUpDown', 'ctrl/alt'),
  rotateArrow: defineShortcut('arrowLeftRight', 'ctrl/alt'),
  rotateLeft: defineShortcut('arrowLeft', 'ctrl/meta'),
  rotateRight: defineShortcut('arrowRight', 'ctrl/meta'),
  transformWithProperties: defineShortcut('k'),

  // Held during a gesture
  alternateSnapKeyModifiers: defineModifiers('alt'),
  arrowTransformStepModifiers: defineModifiers('shift'),
  circleModifiers: defineModifiers('shift'),
  drawSnapToAngleModifiers: defineModifiers('shift'),
  eraserLassoModifiers: defineModifiers('ctrl/meta'),
  eraserThick: defineKeyShortcut('shift'),
  perfectShapeModifiers: defineModifiers('shift'),
  removeFromSelectionModifiers: defineModifiers('alt'),
  rotateFreeModifiers: defineModifiers('alt'),
  rotateSnapToAngleModifiers: defineModifiers('shift'),
  scaleFromCenterModifiers: defineModifiers('alt'),
  scalePreservingRatioModifiers: defineModifiers('shift'),
  selectionLassoModifiers: defineModifiers('ctrl/meta'),
  selectionZoomModifiers: defineModifiers('ctrl/meta', 'shift'),
  snapToggleModifiers: defineModifiers('ctrl/meta'),
  squareModifiers: defineModifiers('shift'),
  tapeSelectClickModifiers: defineModifiers('ctrl/meta'),
  toggleFromSelectionModifiers: defineModifiers('shift'),
  vertexSnapToAngleModifiers: defineModifiers('shift'),
})
