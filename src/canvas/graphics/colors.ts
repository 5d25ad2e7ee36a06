/** Of what belongs to the canvas itself and is no part of the document; the same in both themes. */
export const SELECTION_COLOR = '#4064F4'
export const LOCKED_SELECTION_COLOR = '#3054B4'
export const GESTURE_STROKE_COLOR = 'rgb(52, 143, 195)'
