import type { PageDimensions } from '@/annotations/page-dimensions'
import { UnexpectedError } from '@/core/errors'
import { multiplyMatrices, uniformScaleMatrix } from '@/core/geometry/matrices'
import { type EdgeRect, rectRelativeTo, rectWidth, transformRect } from '@/core/geometry/rectangles'
import type { ViewportInstance } from '../../viewport/viewport-instance'

/** The part of the page that is in view; nothing for a page that isn't shown. */
export function visiblePageBox(
  viewport: ViewportInstance,
  pageIndex: number,
  dimensions: PageDimensions,
): EdgeRect<'page'> | null {
  const itemIndex = viewport.viewer.getPageSceneIndex(pageIndex)
  const box = viewport.getSceneItemVisibleBox(itemIndex)
  const itemBox = viewport.getSceneItemLayout(itemIndex)
  if (!box || !itemBox) return null
  try {
    const toDisplayed = uniformScaleMatrix(dimensions.width / rectWidth(itemBox))
    return transformRect<string, 'page'>(
      rectRelativeTo(box, itemBox),
      multiplyMatrices(toDisplayed, dimensions.inverseMatrix),
    )
  } catch (failure) {
    throw new UnexpectedError('snapping: Could not get box')
      .withCause(failure)
      .withData({ box, itemBox, pageIndex, dimensions })
  }
}
