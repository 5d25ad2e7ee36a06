import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, matrixScaleX, matrixScaleY } from '@/core/geometry/matrices'
import { boundsOfPoints, type EdgeRect, intersectRects, transformRect, ZERO_RECT } from '@/core/geometry/rectangles'
import { type ContentOperation, readContent } from './content'
import { Name, type PdfDictionary } from './objects/values'
import { appearancePlacement, type EnginePage, formMatrix, normalAppearance } from './page'

/** In points. */
export interface PlacedSize {
  readonly width: number
  readonly height: number
}

const MAX_DEPTH = 20
/** Forms that draw forms that draw forms can multiply without end. */
const MAX_FORMS = 10_000

/** Whether there is a picture, maybe behind forms, which spares reading the content of most pages. */
function showsPictures(resources: PdfDictionary | undefined, seen = new Set<PdfDictionary>()): boolean {
  const objects = resources?.dictionary('XObject')
  if (!objects || seen.has(objects)) return false
  seen.add(objects)
  return objects.keys().some((key) => {
    const object = objects.dictionary(key)
    return object?.name('Subtype') === 'Form'
      ? showsPictures(object.dictionary('Resources'), seen)
      : object !== undefined
  })
}

const LEADS = new Set(['m', 'l', 'c', 'v', 'y', 're'])
const PAINTS = new Set(['n', 'S', 's', 'F', 'f', 'f*', 'B', 'B*', 'b', 'b*'])

/** Around all points of a path, also those that only pull its curves */
function pathBounds(path: readonly ContentOperation[]): EdgeRect {
  const points = path.flatMap(({ operator, operands }) => {
    const [x = 0, y = 0, x2 = x, y2 = y, x3 = x, y3 = y] = operands.map(Number)
    const isBox = operator === 're'
    return [
      { x, y },
      { x: isBox ? x + x2 : x2, y: isBox ? y + y2 : y2 },
      { x: x3, y: y3 },
    ]
  })
  return boundsOfPoints(points)
}

/**
 * Calls back for each place at which the pages and their annotations show a picture, a square of the unit's size, and with
 * the box to which it is cropped.
 */
export function eachPlacedPicture(
  pages: readonly EnginePage[],
  visit: (picture: PdfDictionary, matrix: Matrix2D, crop?: EdgeRect) => void,
): void {
  let forms = 0
  const run = (
    content: () => Uint8Array,
    resources: PdfDictionary | undefined,
    outer: Matrix2D,
    depth: number,
    outerCrop?: EdgeRect,
  ) => {
    if (!showsPictures(resources)) return
    const objects = resources?.dictionary('XObject')
    const saved: [Matrix2D, EdgeRect | undefined][] = []
    let [matrix, crop] = [outer, outerCrop]
    let path: ContentOperation[] = []
    let isCrop = false
    for (const operation of readContent(content())) {
      const { operator, operands } = operation
      if (LEADS.has(operator)) path.push(operation)
      else if (operator === 'W' || operator === 'W*') isCrop = path.length > 0
      else if (PAINTS.has(operator)) {
        if (isCrop) {
          const bounds = transformRect(pathBounds(path), matrix)
          crop = crop ? (intersectRects(crop, bounds) ?? ZERO_RECT) : bounds
        }
        path = []
        isCrop = false
      } else if (operator === 'q') saved.push([matrix, crop])
      else if (operator === 'Q') [matrix, crop] = saved.pop() ?? [matrix, crop]
      else if (operator === 'cm') {
        const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = operands.map(Number)
        matrix = composeMatrices([a, b, c, d, e, f], matrix)
      } else if (operator === 'Do') {
        const [key] = operands
        const object = key instanceof Name ? objects?.dictionary(key.value) : undefined
        if (object?.name('Subtype') === 'Image') visit(object, matrix, crop)
        else if (object && depth < MAX_DEPTH && forms++ < MAX_FORMS) runForm(object, matrix, depth + 1, crop)
      }
    }
  }
  const runForm = (form: PdfDictionary, outer: Matrix2D, depth: number, crop?: EdgeRect) =>
    run(() => form.data(), form.dictionary('Resources'), composeMatrices(formMatrix(form), outer), depth, crop)
  for (const page of pages) {
    run(() => page.content, page.resources, IDENTITY_MATRIX, 0)
    for (const annotation of page.annotations) {
      const appearance = normalAppearance(annotation)
      const placement = appearance && appearancePlacement(annotation, appearance)
      if (placement) runForm(appearance, placement, 1)
    }
  }
}

/** Each picture that the pages show, with the largest size at which it is seen. */
export function findPlacedPictures(pages: readonly EnginePage[]): Map<PdfDictionary, PlacedSize> {
  const sizes = new Map<PdfDictionary, PlacedSize>()
  eachPlacedPicture(pages, (picture, matrix) => {
    const known = sizes.get(picture)
    sizes.set(picture, {
      width: Math.max(known?.width ?? 0, matrixScaleX(matrix)),
      height: Math.max(known?.height ?? 0, matrixScaleY(matrix)),
    })
  })
  return sizes
}
