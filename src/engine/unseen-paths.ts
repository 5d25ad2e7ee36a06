import { composeMatrices, IDENTITY_MATRIX, type Matrix2D } from '@/core/geometry/matrices'
import { type EdgeRect, makeRect, rectsOverlap, transformRect } from '@/core/geometry/rectangles'
import { joinContent, readContent } from './content'
import { nameOf, type PdfDictionary, type PdfInput } from './objects/values'
import { appearancePlacement, type EnginePage, formMatrix, normalAppearance } from './page'

/** The numbers that each step of a path takes: points, and for "re" a point and a size. */
const STEPS: ReadonlyMap<string, number> = new Map(Object.entries({ m: 2, l: 2, c: 6, v: 4, y: 4, re: 4, h: 0 }))
const PAINTS = new Set(['S', 's', 'f', 'F', 'f*', 'B', 'B*', 'b', 'b*'])

/** Around a path's points, and so around its curves, too. */
class PathBounds {
  readonly rect = makeRect(Infinity, Infinity, -Infinity, -Infinity)
  /** Others clip, or change settings between their steps. */
  onlyPaints = true

  constructor(readonly start: number) {}

  add(operator: string, operands: readonly PdfInput[]): void {
    // What isn't written as it should be is better left alone.
    if (operands.length !== STEPS.get(operator)) this.onlyPaints = false
    const { rect } = this
    for (let at = 0; at < operands.length; at += 2) {
      const isSize = operator === 're' && at === 2
      const x = Number(operands[at]) + (isSize ? Number(operands[0]) : 0)
      const y = Number(operands[at + 1]) + (isSize ? Number(operands[1]) : 0)
      rect.left = Math.min(rect.left, x)
      rect.top = Math.min(rect.top, y)
      rect.right = Math.max(rect.right, x)
      rect.bottom = Math.max(rect.bottom, y)
    }
  }
}

/** What a page or a form draws by itself. */
class Drawing {
  private readonly paths: { readonly start: number; readonly end: number; readonly bounds: EdgeRect }[] = []
  readonly forms: { readonly form: PdfDictionary; readonly matrix: Matrix2D }[] = []
  /** From its own space onto the page, for each time that it is shown. */
  readonly places: Matrix2D[] = []

  constructor(
    private readonly content: Uint8Array,
    resources: PdfDictionary | undefined,
  ) {
    const saved: Matrix2D[] = []
    let matrix: Matrix2D = IDENTITY_MATRIX
    let path: PathBounds | undefined
    for (const { operator, operands, start, end } of readContent(content)) {
      if (STEPS.has(operator)) {
        path ??= new PathBounds(start)
        path.add(operator, operands)
        continue
      }
      if (PAINTS.has(operator) && path?.onlyPaints) {
        this.paths.push({ start: path.start, end, bounds: transformRect(path.rect, matrix) })
      }
      if (PAINTS.has(operator) || operator === 'n') path = undefined
      else if (path) path.onlyPaints = false
      if (operator === 'q') saved.push(matrix)
      else if (operator === 'Q') matrix = saved.pop() ?? matrix
      else if (operator === 'cm') {
        const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = operands.map(Number)
        matrix = composeMatrices([a, b, c, d, e, f], matrix)
      } else if (operator === 'Do') {
        const form = resources?.dictionary('XObject')?.dictionary(nameOf(operands[0]))
        if (form?.name('Subtype') === 'Form') this.forms.push({ form, matrix })
      }
    }
  }

  /** The content without the paths that lie outside the region wherever it is shown. Nothing if all are seen. */
  within(region: EdgeRect): Uint8Array | undefined {
    const parts: Uint8Array[] = []
    let keptFrom = 0
    for (const { start, end, bounds } of this.paths) {
      if (this.places.some((place) => rectsOverlap(transformRect(bounds, place), region))) continue
      parts.push(this.content.subarray(keptFrom, start))
      keptFrom = end
    }
    return parts.length ? joinContent([...parts, this.content.subarray(keptFrom)]) : undefined
  }
}

/** Forms that show forms that show forms can multiply without end. */
const MAX_PLACES = 10_000

/** Takes paths off a page that lie outside a region of it: a large plan has hundreds of thousands. */
export function dropUnseenPaths(page: EnginePage, region: EdgeRect<'page'>): void {
  const own = new Drawing(page.content, page.resources)
  const forms = new Map<PdfDictionary, Drawing>()
  const shown = [{ drawing: own, place: IDENTITY_MATRIX }]
  const show = (form: PdfDictionary, matrix: Matrix2D) => {
    const drawing = forms.get(form) ?? new Drawing(form.data(), form.dictionary('Resources') ?? page.resources)
    forms.set(form, drawing)
    shown.push({ drawing, place: composeMatrices(formMatrix(form), matrix) })
  }
  for (const annotation of page.annotations) {
    const appearance = normalAppearance(annotation)
    const placement = appearance && appearancePlacement(annotation, appearance)
    if (placement) show(appearance, placement)
  }
  // The list grows meanwhile.
  for (const { drawing, place } of shown) {
    if (shown.length > MAX_PLACES) return
    drawing.places.push(place)
    for (const { form, matrix } of drawing.forms) show(form, composeMatrices(matrix, place))
  }
  page.content = own.within(region) ?? page.content
  for (const [form, drawing] of forms) {
    const content = drawing.within(region)
    if (content) form.setData(content)
  }
}
