/** A quicker drag counts as a click that slipped. */
export const DRAG_MS = 200

/** As WebDriver wants to be told */
export const dragActions = (points, button = 0) => {
  const [first, ...others] = points.map(([x, y]) => ({ type: 'pointerMove', x: Math.round(x), y: Math.round(y) }))
  const moves = others.map((move) => ({ ...move, duration: DRAG_MS }))
  const actions = [first, { type: 'pointerDown', button }, ...moves, { type: 'pointerUp', button }]
  return [{ type: 'pointer', id: 'mouse', actions }]
}
