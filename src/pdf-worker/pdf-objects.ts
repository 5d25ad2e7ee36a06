import { IDENTITY_MATRIX } from '@/core/geometry/matrices'
import type { Path, PathCommand } from '@/core/geometry/path-commands'
import type { Point } from '@/core/geometry/points'
import { type EdgeRect, transformRect } from '@/core/geometry/rectangles'
import { derivedId } from '@/core/values/ids'
import { type DrawnPath, readDrawing, THINNEST_LINE } from '@/engine/content-reader'
import type { EngineDocument } from '@/engine/document'
import { Name, type PdfDictionary } from '@/engine/objects/values'
import { appearancePlacement, type EnginePage, normalAppearance } from '@/engine/page'
import type { PageGeometry } from './contract'

// ---- rectangles, lines and flags of annotations ----

/** The smaller coordinate first on both axes. */
export const normalizeRect = ({ left, top, right, bottom }: EdgeRect): EdgeRect => ({
  left: Math.min(left, right),
  top: Math.min(top, bottom),
  right: Math.max(left, right),
  bottom: Math.max(top, bottom),
})

/** "Rect" as it is stored: its corners may come in any order. */
export function readRect(dictionary: PdfDictionary): EdgeRect {
  const [left = 0, top = 0, right = 0, bottom = 0] = dictionary.numbers('Rect') ?? []
  return { left, top, right, bottom }
}

export const readBounds = (dictionary: PdfDictionary): EdgeRect => normalizeRect(readRect(dictionary))

/** The box around an annotation as the page shows it. */
export const shownBounds = (page: EnginePage, annotation: PdfDictionary): EdgeRect =>
  transformRect(readBounds(annotation), page.uprightTurn(annotation))

export function readLinePoints(dictionary: PdfDictionary): { start: Point; end: Point } | null {
  const [x1, y1, x2, y2] = dictionary.numbers('L') ?? []
  if (x1 === undefined || y1 === undefined || x2 === undefined || y2 === undefined) return null
  return { start: { x: x1, y: y1 }, end: { x: x2, y: y2 } }
}

/** The file format's own names of a line's ends, such as "OpenArrow". */
export function readLineEnds(dictionary: PdfDictionary): { start: string; end: string } | null {
  const [start, end] = dictionary.list('LE') ?? []
  if (!(start instanceof Name)) return null
  return { start: start.value, end: end instanceof Name ? end.value : 'None' }
}

/** Quads of five path commands: four corners and a close. The file format wants the lower corners swapped. */
export function quadPointsOf(path: Path): number[] {
  const numbers: number[] = []
  const point = (command: PathCommand | undefined) =>
    command && command.type !== 'Z' ? [command.x, command.y] : [0, 0]
  for (let i = 0; i + 3 < path.length; i += 5) {
    for (const corner of [0, 1, 3, 2]) numbers.push(...point(path[i + corner]))
  }
  return numbers
}

// ---- names ----

/** The same unnamed annotation gets the same name for everybody who opens the file, for markups refer to it. */
export const derivedAnnotationName = (documentId: string | undefined, pageIndex: number, index: number): string =>
  derivedId(`${documentId ?? ''}/${pageIndex}/${index}`)

/** The names of a page's annotations in order, given or derived, each only once. Changes nothing. */
export const annotationNames = (documentId: string | undefined, page: EnginePage): string[] => {
  const pageIndex = page.index
  const names = new Set<string>()
  for (const [index, annotation] of page.annotations.entries()) {
    // Copies made by other programs often share their name: markups would then refer to one of them only.
    let name = annotation.text('NM')
    // Nor can a record be kept under a name that every object has, such as "constructor".
    for (let next = index; !name || name in {} || names.has(name); next += 1000) {
      name = derivedAnnotationName(documentId, pageIndex, next)
    }
    names.add(name)
  }
  return [...names]
}

/** A page's annotations by their names, which stand in the file from now on. */
export function annotationsById(documentId: string | undefined, page: EnginePage): Map<string, PdfDictionary> {
  const names = annotationNames(documentId, page)
  return new Map(
    page.annotations.map((annotation, index) => {
      const name = names[index] ?? ''
      // No markup refers to a form field, and one that is signed must stay as it is.
      if (annotation.name('Subtype') !== 'Widget' && annotation.text('NM') !== name) annotation.set('NM', name)
      return [name, annotation]
    }),
  )
}

export const nameUnnamedAnnotations = (document: EngineDocument, pageIndex: number): unknown =>
  annotationsById(document.id, document.page(pageIndex))

// ---- pages and appearances ----

export function pageGeometry(page: EnginePage, viewRotation = 0): PageGeometry {
  const { cropBox: crop, pointsPerUnit } = page
  return { ...page.view(viewRotation), crop, ...(pointsPerUnit !== 1 && { pointsPerUnit }) }
}

interface ContentStyle {
  readonly fill: string | null
  readonly stroke: string | null
  readonly strokeWidth: number
  readonly blendMode: 'multiply' | 'normal'
  readonly fillOpacity: number
  readonly strokeOpacity: number
  readonly dash: readonly number[]
}

const styleOf = ({ fill, stroke, strokeWidth, multiply, ...rest }: DrawnPath): ContentStyle => ({
  fill,
  stroke,
  strokeWidth: strokeWidth || THINNEST_LINE,
  blendMode: multiply ? 'multiply' : 'normal',
  fillOpacity: rest.fillOpacity,
  strokeOpacity: rest.strokeOpacity,
  dash: rest.dash,
})

export interface AppearancePaths {
  /** All paths in one list. */
  readonly paths: readonly PathCommand[]
  /** The look of the first path that is painted at all. */
  readonly style: ContentStyle | null
}

/** What an annotation's appearance draws, where it stands on the page. */
export function appearancePaths(annotation: PdfDictionary): AppearancePaths {
  const form = normalAppearance(annotation)
  if (!form) return { paths: [], style: null }
  const { paths } = readDrawing(form, appearancePlacement(annotation, form) ?? IDENTITY_MATRIX)
  const painted = paths.find(({ fill, stroke }) => fill || stroke)
  return { paths: paths.flatMap(({ path }) => path), style: painted ? styleOf(painted) : null }
}
