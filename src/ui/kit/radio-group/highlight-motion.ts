/** Moves the element out of the previous one's box into its own. */
export function flipTransition(element: HTMLElement, previous: HTMLElement, transition: string): void {
  const { style } = element
  style.transform = ''
  style.display = 'block'
  const from = previous.getBoundingClientRect()
  const to = element.getBoundingClientRect()
  previous.style.display = 'none'
  const scale = (a: number, b: number) => (b ? a / b : 1)
  const matrix = [
    scale(from.width, to.width),
    0,
    0,
    scale(from.height, to.height),
    from.left - to.left,
    from.top - to.top,
  ]
  style.transition = 'none'
  style.transformOrigin = '0 0'
  style.transform = `matrix(${matrix.join(', ')})`
  forceLayout(element)
  style.opacity = '1'
  style.transform = ''
  style.transition = transition
}

export function fadeInTransition(element: HTMLElement | null | undefined, transition: string): void {
  if (!element) return
  const { style } = element
  style.transition = 'none'
  style.display = 'block'
  style.opacity = '0'
  forceLayout(element)
  style.opacity = '1'
  style.transition = transition
}

/** Styles set before and after in one go would never be seen apart. */
function forceLayout(element: HTMLElement): void {
  element.getBoundingClientRect()
}
