import { composeMatrices, IDENTITY_MATRIX, type Matrix2D } from '@/core/geometry/matrices'
import {
  type EdgeRect,
  inflateRect,
  inflateRectSides,
  intersectRects,
  makeRect,
  rectsOverlap,
  transformRect,
  unionRects,
} from '@/core/geometry/rectangles'
import { joinContent, readContent } from './content'
import { nameOf, type PdfDictionary, type PdfInput } from './objects/values'
import { appearancePlacement, type EnginePage, formMatrix, normalAppearance } from './page'

/** The numbers that each step of a path takes: points, and for "re" a point and a size. */
const STEPS: ReadonlyMap<string, number> = new Map(Object.entries({ m: 2, l: 2, c: 6, v: 4, y: 4, re: 4, h: 0 }))
const STROKES = new Set(['S', 's', 'B', 'B*', 'b', 'b*'])
const PAINTS = new Set([...STROKES, 'f', 'F', 'f*'])
/** How far the point of a sharp corner reaches, in widths of its line */
const CORNER_REACH = 5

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

interface Pen {
  readonly matrix: Matrix2D
  readonly lineWidth: number
}

interface PaintedPath {
  readonly start: number
  readonly end: number
  /** Around its points, in the space of `matrix` */
  readonly points: EdgeRect
  readonly matrix: Matrix2D
  /** Around all that its line may reach */
  readonly painted: EdgeRect
}

/** Where the points of a path lie that is seen in the region. Of those far away, nothing is told. */
function pointsNear(
  region: EdgeRect<'page'>,
  { points, matrix }: PaintedPath,
  place: Matrix2D,
  painted: EdgeRect<'page'>,
): EdgeRect<'page'> {
  const onPage = transformRect<string, 'page'>(transformRect(points, matrix), place)
  const [x, y] = [onPage.left - painted.left, onPage.top - painted.top]
  return intersectRects(onPage, inflateRectSides(region, y, x, y, x)) ?? onPage
}

interface Remainder {
  /** Undefined if all is seen. */
  readonly content?: Uint8Array
  /** Around the region and the points of all lines that are seen in it */
  readonly reach: EdgeRect<'page'>
}

/** What a page or a form draws by itself. */
class Drawing {
  private readonly paths: PaintedPath[] = []
  readonly forms: (Pen & { readonly form: PdfDictionary })[] = []
  /** From its own space onto the page, for each time that it is shown. */
  readonly places: Matrix2D[] = []

  constructor(
    private readonly content: Uint8Array,
    resources: PdfDictionary | undefined,
    /** Of whoever shows it, until it chooses one itself */
    lineWidth = 1,
  ) {
    const saved: Pen[] = []
    let pen: Pen = { matrix: IDENTITY_MATRIX, lineWidth }
    let path: PathBounds | undefined
    for (const { operator, operands, start, end } of readContent(content)) {
      if (STEPS.has(operator)) {
        path ??= new PathBounds(start)
        path.add(operator, operands)
        continue
      }
      if (PAINTS.has(operator) && path?.onlyPaints) {
        const { start, rect: points } = path
        const { matrix } = pen
        const line = STROKES.has(operator) ? inflateRect(points, pen.lineWidth * CORNER_REACH) : points
        this.paths.push({ start, end, points, matrix, painted: transformRect(line, matrix) })
      }
      if (PAINTS.has(operator) || operator === 'n') path = undefined
      else if (path) path.onlyPaints = false
      if (operator === 'q') saved.push(pen)
      else if (operator === 'Q') pen = saved.pop() ?? pen
      else if (operator === 'w') pen = { ...pen, lineWidth: Number(operands[0]) }
      else if (operator === 'gs') {
        const settings = resources?.dictionary('ExtGState')?.dictionary(nameOf(operands[0]))
        pen = { ...pen, lineWidth: settings?.number('LW') ?? pen.lineWidth }
      } else if (operator === 'cm') {
        const [a = 0, b = 0, c = 0, d = 0, e = 0, f = 0] = operands.map(Number)
        pen = { ...pen, matrix: composeMatrices([a, b, c, d, e, f], pen.matrix) }
      } else if (operator === 'Do') {
        const form = resources?.dictionary('XObject')?.dictionary(nameOf(operands[0]))
        if (form?.name('Subtype') === 'Form') this.forms.push({ ...pen, form })
      }
    }
  }

  /** Without the paths that lie outside the region wherever it is shown */
  within(region: EdgeRect<'page'>): Remainder {
    const parts: Uint8Array[] = []
    let keptFrom = 0
    let reach = region
    for (const path of this.paths) {
      let isSeen = false
      for (const place of this.places) {
        const painted = transformRect<string, 'page'>(path.painted, place)
        if (!rectsOverlap(painted, region)) continue
        isSeen = true
        reach = unionRects(reach, pointsNear(region, path, place, painted))
      }
      if (isSeen) continue
      parts.push(this.content.subarray(keptFrom, path.start))
      keptFrom = path.end
    }
    return { reach, ...(parts.length > 0 && { content: joinContent([...parts, this.content.subarray(keptFrom)]) }) }
  }
}

/** Forms that show forms that show forms can multiply without end. */
const MAX_PLACES = 10_000

/**
 * Takes paths off a page that lie outside a region of it: a large plan has hundreds of thousands. Answers how far the
 * others reach around it: of a thick line, perhaps only the edge is seen.
 */
export function dropUnseenPaths(page: EnginePage, region: EdgeRect<'page'>): EdgeRect<'page'> {
  const own = new Drawing(page.content, page.resources)
  const forms = new Map<PdfDictionary, Drawing>()
  const shown = [{ drawing: own, place: IDENTITY_MATRIX }]
  const show = (form: PdfDictionary, matrix: Matrix2D, lineWidth?: number) => {
    const resources = form.dictionary('Resources') ?? page.resources
    const drawing = forms.get(form) ?? new Drawing(form.data(), resources, lineWidth)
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
    if (shown.length > MAX_PLACES) return region
    drawing.places.push(place)
    for (const { form, matrix, lineWidth } of drawing.forms) show(form, composeMatrices(matrix, place), lineWidth)
  }
  const { content = page.content, reach } = own.within(region)
  page.content = content
  return [...forms].reduce((all, [form, drawing]) => {
    const left = drawing.within(region)
    if (left.content) form.setData(left.content)
    return unionRects(all, left.reach)
  }, reach)
}
