import { pointsToPath } from '@/core/geometry/path-commands'
import { readTarget } from '@/engine/destinations'
import type { PdfDictionary } from '@/engine/objects/values'
import type { ReadLinkTarget } from '../contract'
import { normalizeRect } from '../pdf-objects'
import { type AnnotationSource, type ReadFields, readShapeStyle } from './annotation-source'
import { BORDER_NAMES, PRIVATE_KEYS, readBorderWidth, readColor } from './keys'
import { readQuads } from './text-readers'

const SAFE_PROTOCOLS = ['http:', 'https:', 'mailto:', 'tel:']

/** Files may come from anybody: an address that would run a program or a script is no link. */
function isSafeAddress(address: string): boolean {
  const full = [address, `http://${address}`].find((candidate) => URL.canParse(candidate))
  return full !== undefined && SAFE_PROTOCOLS.includes(new URL(full).protocol)
}

function readLinkTarget({ document, annotation }: AnnotationSource): ReadLinkTarget | undefined {
  const action: PdfDictionary | undefined = annotation.dictionary('A')
  if (action?.name('S') === 'URI') {
    const url = action.text('URI') ?? ''
    return url && isSafeAddress(url) ? { type: 'website', url } : undefined
  }
  const target = readTarget(document, annotation)
  if (!target) return undefined
  const pageNumber = target.pageIndex + 1
  const [left, top, right, bottom] = target.values
  const isArea = target.fit === 'FitR' && [left, top, right, bottom].every((value) => typeof value === 'number')
  if (!isArea) return { type: 'page', pageNumber, area: null }
  const area = { left: left ?? 0, top: top ?? 0, right: right ?? 0, bottom: bottom ?? 0 }
  return { type: 'area', pageNumber, area: normalizeRect(area) }
}

export function readLink(source: AnnotationSource): ReadFields | null {
  const { annotation } = source
  const uriData = readLinkTarget(source)
  if (!uriData) return null
  const strokeWidth = readBorderWidth(annotation)
  const isUnderlined = annotation.dictionary('BS')?.name('S') === BORDER_NAMES.underline
  const style = readShapeStyle(annotation)
  return {
    ...style,
    stroke: readColor(annotation, PRIVATE_KEYS.linkColor) ?? style.stroke,
    strokeWidth,
    strokeOpacity: annotation.number('CA') ?? 1,
    linkStyle: isUnderlined ? 2 : strokeWidth ? 1 : 0,
    uriData,
    // Links start at their lower edge, which is the one that may be drawn alone.
    geometry: readQuads(source).flatMap((quad) =>
      pointsToPath([quad.bottomLeft, quad.bottomRight, quad.topRight, quad.topLeft], true),
    ),
  }
}
