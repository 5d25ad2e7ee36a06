import { createContext, type RefObject, useContext } from 'react'

/** In units of the scene, as of when the view last rested; nothing where no page is shown, such as in thumbnails */
export const ScreenPixelContext = createContext<RefObject<number> | null>(null)

interface Line {
  readonly width: number | undefined
  /** As the attribute has them */
  readonly dashes?: string | undefined
  /** It is a filled shape already: a line along that adds only what it lacks. */
  readonly isFilled?: boolean
}

function lookOf({ width = 0, dashes, isFilled }: Line, pixel: number) {
  const seen = Math.max(width, pixel)
  const grow = (length: string) => (Number(length) * seen) / width
  return {
    strokeWidth: isFilled ? seen - width : seen,
    // They grow with the line, as those of wider ones do.
    strokeDasharray: seen > width ? dashes?.split(',').map(grow).join(',') : dashes,
  }
}

/**
 * For the element that draws a line: on a page, that is as wide as a pixel at least, for so are the thinnest lines of plans.
 * The element says how wide it would be by itself; after a zoom, `widenThinLines` changes those that need it, and React
 * draws none of them again.
 */
export function useLineLook(line: Line) {
  const pixel = useContext(ScreenPixelContext)?.current
  if (!pixel || !line.width) return undefined
  const known = {
    'data-line': line.width,
    'data-line-dashes': line.dashes,
    'data-line-filled': line.isFilled || undefined,
  }
  return { ...known, style: lookOf(line, pixel) }
}

export function widenThinLines(scene: Element, pixel: number): void {
  for (const element of scene.querySelectorAll<SVGElement>('[data-line]')) {
    const { line, lineDashes: dashes, lineFilled } = element.dataset
    const look = lookOf({ width: Number(line), dashes, isFilled: lineFilled !== undefined }, pixel)
    if (Number.parseFloat(element.style.strokeWidth) === look.strokeWidth) continue
    // Attributes would take several times as long.
    element.style.strokeWidth = `${look.strokeWidth}px`
    if (look.strokeDasharray) element.style.strokeDasharray = look.strokeDasharray
  }
}
