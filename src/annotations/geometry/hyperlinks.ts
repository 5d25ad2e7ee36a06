import { type Path, type PathCommand, rectToPath } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { rectFromPoints } from '@/core/geometry/rectangles'
import { LINK_STYLES, type LinkStyle } from '../vocabulary'

/** The box of a link. It starts along the smaller y, which lies below the words. */
export const pointsBoxPath = (a: Point, b: Point): PathCommand[] => rectToPath(rectFromPoints(a, b))

/** What is drawn of a link's box: all of it, or only the line under the words. */
export const hyperlinkDrawPath = ({
  linkStyle,
  geometry = [],
  path = geometry,
}: {
  readonly linkStyle?: LinkStyle
  readonly geometry?: Path
  /** The box as it lies on the page. */
  readonly path?: Path
}): Path => (linkStyle === LINK_STYLES.underline ? path.slice(0, 2) : path)
