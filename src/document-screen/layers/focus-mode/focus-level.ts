import { lerp } from '@/core/values/numbers'

/** Per cent of their opacity that is left to the other layers */
const FOCUS_OPACITY_MIN = 5
const FOCUS_OPACITY_MAX = 70
export const FOCUS_OPACITY_DEFAULT = 15

/** The level is what the user sets, from 0 to 100. */
export const focusLevelToOpacity = (level: number): number => lerp(FOCUS_OPACITY_MIN, FOCUS_OPACITY_MAX, level / 100)

export const opacityToFocusLevel = (opacity: number): number =>
  ((opacity - FOCUS_OPACITY_MIN) / (FOCUS_OPACITY_MAX - FOCUS_OPACITY_MIN)) * 100
