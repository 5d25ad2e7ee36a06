import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, matrixScaleX, matrixScaleY } from '@/core/geometry/matrices'
import { readContent } from './content'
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

/** Calls back for each place at which the pages and their annotations show a picture, a square of the unit's size. */
export function eachPlacedPicture(
  pages: readonly EnginePage[],
  visit: (picture: PdfDictionary, matrix: Matrix2D) => void,
): void {
  let forms = 0
  const run = (content: () => Uint8Array, resources: PdfDictionary | undefined, outer: Matrix2D, depth: number) => {
    if (!showsPictures(resources)) return
    const objects = resources?.dictionary('XObject')
    const saved: Matrix2D[] = []
    let matrix = outer
    for (const { operator, operands } of readContent(content())) {
      if (operator === 'q') saved.push(matrix)
      else if (operator === 'Q') matrix = saved.pop() ?? matrix
      else if (operator === 'cm') {
        const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = operands.map(Number)
        matrix = composeMatrices([a, b, c, d, e, f], matrix)
      } else if (operator === 'Do') {
        const [key] = operands
        const object = key instanceof Name ? objects?.dictionary(key.value) : undefined
        if (object?.name('Subtype') === 'Image') visit(object, matrix)
        else if (object && depth < MAX_DEPTH && forms++ < MAX_FORMS) runForm(object, matrix, depth + 1)
      }
    }
  }
  const runForm = (form: PdfDictionary, outer: Matrix2D, depth: number) =>
    run(() => form.data(), form.dictionary('Resources'), composeMatrices(formMatrix(form), outer), depth)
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
