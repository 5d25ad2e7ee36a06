type EventMark =
  /** No drag begins with this press. */
  | 'dragAndDropPrevented'
  /** Something on a page has taken this click. */
  | 'viewportClickPrevented'
  /** This press has closed a popover, and begins what the tool in hand draws; a click selects nothing. */
  | 'popoverClosed'
  /** This key has done something else than moving the view. */
  | 'preventViewportScroll'
  /** A page takes what is dragged. */
  | 'dropHandled'
  /** No page may take it. */
  | 'dropPrevented'

const marks = new WeakMap<Event, Set<EventMark>>()

/** Tells those who handle the event later. */
export function markEvent(event: Event, mark: EventMark): void {
  const set = marks.get(event)
  if (set) set.add(mark)
  else marks.set(event, new Set([mark]))
}

/** Whether a key has done its work already: a control that uses one tells the browser to leave it alone. */
export const isKeyUsed = (event: KeyboardEvent): boolean =>
  event.defaultPrevented || hasEventMark(event, 'preventViewportScroll')

export const hasEventMark = (event: Event, mark: EventMark): boolean => marks.get(event)?.has(mark) ?? false
