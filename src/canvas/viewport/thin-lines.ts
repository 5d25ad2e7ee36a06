import { createContext, type RefObject, useContext } from 'react'

/** In units of the scene, as of when the view last rested; nothing where no page is shown, such as in thumbnails */
export const ScreenPixelContext = createContext<RefObject<number> | null>(null)

/** Fine screens have several for one of the page's pixels. Plans have their lines drawn as thin as that, too. */
export const screenPixel = (scale: number): number => 1 / (scale * devicePixelRatio)

interface Line {
  readonly width: number | undefined
  /** As the attribute has them */
  readonly dashes?: string | undefined
  /** It is a filled shape already: a line along that adds only what it lacks. */
  readonly isFilled?: boolean
}

/** Asking for a style makes one: most lines have none. */
function unwiden(element: SVGElement) {
  if (!element.hasAttribute('style')) return
  element.style.strokeWidth = ''
  element.style.strokeDasharray = ''
}

/** The attributes stay as the markup has them: only what is too thin gets a style over them. */
function widen(element: SVGElement, pixel: number) {
  const { line, lineDashes: dashes, lineFilled } = element.dataset
  const width = Number(line)
  if (width >= pixel) return unwiden(element)
  // They grow with the line, as those of wider ones do.
  const grow = (length: string) => (Number(length) * pixel) / width
  element.style.strokeWidth = `${lineFilled === undefined ? pixel : pixel - width}px`
  element.style.strokeDasharray = dashes ? dashes.split(',').map(grow).join(',') : ''
}

/**
 * For the element that draws a line: on a page, that is as wide as a pixel at least, for so are the thinnest lines of plans.
 * The element says how wide it would be by itself; after a zoom, `widenThinLines` changes those that need it, and React
 * draws none of them again. So React doesn't know how wide they are, and each drawing widens its line anew.
 */
export function useLineLook({ width, dashes, isFilled }: Line) {
  const pixel = useContext(ScreenPixelContext)
  if (!pixel || !width) return undefined
  return {
    'data-line': width,
    'data-line-dashes': dashes,
    'data-line-filled': isFilled || undefined,
    ref: (element: SVGPathElement) => {
      if (width < pixel.current) widen(element, pixel.current)
      // The next drawing may have no line.
      return () => unwiden(element)
    },
  }
}

export function widenThinLines(scene: Element, pixel: number): void {
  for (const element of scene.querySelectorAll<SVGElement>('[data-line]')) widen(element, pixel)
}
