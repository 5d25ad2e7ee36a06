import { lineWidthOf } from '@/annotations/appearance'
import { hyperlinkDrawPath } from '@/annotations/geometry/hyperlinks'
import { LINK_STYLES } from '@/annotations/vocabulary'
import type { Path } from '@/core/geometry/path-commands'
import { isVisibleColor, parseHexColor } from '@/core/values/colors'
import { writeDestination } from '@/engine/destinations'
import { name, type PdfDictionary, type PdfInput } from '@/engine/objects/values'
import type { EnginePage } from '@/engine/page'
import type { LinkTarget } from '../contract'
import { quadPointsOf } from '../pdf-objects'
import { drawingStyle, drawPath } from './appearances'
import { PRIVATE_KEYS, putBorderStyleName, putStrokeColor } from './keys'
import { drawnBox, type Markup, pagePath, putLook, setAppearance } from './markup'

function actionOf(page: EnginePage, target: LinkTarget): PdfInput | undefined {
  if (target.type === 'website') return { S: name('URI'), URI: target.location }
  if (target.type !== 'page' && target.type !== 'area') return undefined
  const { pageIndex } = target
  const place =
    target.type === 'area'
      ? ({ fit: 'FitR', values: [target.left, target.top, target.right, target.bottom] } as const)
      : ({ fit: 'Fit', values: [] } as const)
  const destination = writeDestination(page.document, { pageIndex, ...place })
  return destination && { S: name('GoTo'), D: destination }
}

/** Links start at their lower edge, the file format's quads at the upper one. */
const linkQuadPoints = (path: Path): number[] =>
  quadPointsOf(path).map((_, index, numbers) => numbers[index - (index % 8) + ((index + 4) % 8)] ?? 0)

/** Many viewers draw the border themselves, and always opaque: in this colour, it looks on paper as it does here. */
function putLinkColor(annotation: PdfDictionary, color: string, opacity = 1) {
  putStrokeColor(annotation, color, opacity)
  const own = parseHexColor(color)
  if (opacity < 1)
    annotation.set(
      'C',
      own.map((part) => 1 - (1 - part) * opacity),
    )
  annotation.set(PRIVATE_KEYS.linkColor, opacity < 1 ? own : undefined)
}

export async function writeLink(markup: Markup<'hyperlink'>) {
  const { annotation, record, page, input } = markup
  const { linkStyle = LINK_STYLES.none, strokeStyle, stroke, strokeOpacity } = record
  const width = linkStyle === LINK_STYLES.none ? 0 : lineWidthOf(record)
  putLook(annotation, { ...record, strokeWidth: width })
  // Older viewers draw a border around every link that doesn't forbid it here.
  annotation.set('Border', [0, 0, width])
  if (linkStyle === LINK_STYLES.underline) putBorderStyleName(annotation, 'underline')
  else if (!strokeStyle) putBorderStyleName(annotation, 'solid')
  if (isVisibleColor(stroke)) putLinkColor(annotation, stroke, strokeOpacity)
  const path = pagePath(record)
  annotation.set('QuadPoints', linkQuadPoints(path))
  const target = input.metadata?.uriData
  annotation.set('A', target && actionOf(page, target))
  await setAppearance(markup, drawnBox(record, path), (sheet) => {
    const drawn = hyperlinkDrawPath({ linkStyle, path })
    drawPath(sheet, drawn, drawingStyle(record, { strokeWidth: width }))
  })
}
