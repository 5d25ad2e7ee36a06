import { page } from 'vitest/browser'

/**
 * For tests: what the user sees of an element, as "#rrggbb" for each point from its upper left corner.
 * Rounded a little, as small pictures of pages are stored with a small loss.
 */
export async function screenColors(element: Element): Promise<(x: number, y: number) => string> {
  const base64 = await page.elementLocator(element).screenshot({ save: false })
  const picture = await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob())
  const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')
  context?.drawImage(picture, 0, 0)
  const ratio = picture.width / element.getBoundingClientRect().width
  return (x, y) => {
    const [r = 0, g = 0, b = 0] = context?.getImageData(Math.floor(x * ratio), Math.floor(y * ratio), 1, 1).data ?? []
    return `#${[r, g, b].map((part) => (Math.round(part / 5) * 5).toString(16).padStart(2, '0')).join('')}`
  }
}
