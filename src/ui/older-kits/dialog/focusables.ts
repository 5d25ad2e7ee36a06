/** What Tab goes through in a dialog. An element made focusable by a tab index alone doesn't count. */
const FOCUSABLE_SELECTOR = 'input, button, a, *[role="button"], *[role="input"], *[role="option"]'

function isFocusable(element: Element, { ancestors = false }: { ancestors?: boolean } = {}): boolean {
  return ancestors ? element.closest(FOCUSABLE_SELECTOR) !== null : element.matches(FOCUSABLE_SELECTOR)
}

/** The element itself, when it can take the focus, and all that can inside it. */
export function getFocusables(element: HTMLElement): HTMLElement[] {
  const inside = [...element.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)]
  return isFocusable(element) ? [element, ...inside] : inside
}

export const firstFocusable = (element: HTMLElement): HTMLElement | undefined => getFocusables(element)[0]

export const closestFocusable = (element: Element): HTMLElement | null => element.closest(FOCUSABLE_SELECTOR)

/** Wraps any whole number into the list: -1 is its last place. */
function wrappedIndex({ length }: ArrayLike<unknown>, index: number): number {
  return ((index % length) + length) % length
}

export const wrapIndex = <T>(list: readonly T[], index: number): T | undefined => list[wrappedIndex(list, index)]

/** The one after x, or the first when x isn't in the list. */
export const nextOf = <T>(list: readonly T[], x: T): T | undefined => wrapIndex(list, list.indexOf(x) + 1)

export const previousOf = <T>(list: readonly T[], x: T): T | undefined => wrapIndex(list, list.indexOf(x) - 1)
