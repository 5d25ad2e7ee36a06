/** Of what belongs to the canvas itself and is no part of the document; the same in both themes. */
export const SELECTION_COLOR = '#4064F4'
export const LOCKED_SELECTION_COLOR = '#3054B4'
export const DELETE_HIGHLIGHT_COLOR = 'rgb(230, 86, 61)'
export const GESTURE_STROKE_COLOR = 'rgb(52, 143, 195)'
export const GESTURE_FILL_COLOR = 'rgba(52, 143, 195, 0.15)'
