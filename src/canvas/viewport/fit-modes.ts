import type { GoToTarget, ScaleChoice } from './scene'

export const fitWhole: ScaleChoice = (widthScale, heightScale) => Math.min(widthScale, heightScale)

/** What each way to fit a page decides about the place that is gone to. */
export const VIEWPORT_FIT_MODES: Readonly<Record<string, GoToTarget>> = {
  width: { centerY: false, getScale: (widthScale) => widthScale },
  height: { getScale: (_widthScale, heightScale) => heightScale },
  // One page stands in the middle; of several, the top of the first one counts.
  full: { centerY: ({ items }) => items.length === 1, getScale: fitWhole },
  tabletMobile: { centerY: true, getScale: fitWhole },
  initial: { getScale: (widthScale, heightScale) => 0.92 * Math.min(widthScale, heightScale) },
  zoom: { centerX: false, centerY: false, getScale: (_widthScale, _heightScale, { scale = 1 }) => scale },
  page: {},
}
