import { pageDimensionsFromCrop } from '@/annotations/page-dimensions'
import { type Degrees, degreesToQuarterTurns } from '@/core/geometry/angles'
import { composeMatrices, IDENTITY_MATRIX, type Matrix2D, quarterTurnMatrix } from '@/core/geometry/matrices'
import type { PageBox } from '@/core/geometry/rectangles'
import { joinContent } from './content'
import type { EngineDocument } from './document'
import { formatNumber } from './objects/library'
import { name, type PdfDictionary, type PdfInput } from './objects/values'
import type { PageVariant } from './pdfium-copy'

export type PageRotation = 0 | 90 | 180 | 270

export interface PageView {
  readonly width: number
  readonly height: number
  /** From the page's own space into the view. */
  readonly matrix: Matrix2D<'page'>
}

const LETTER: PageBox = { left: 0, top: 792, right: 612, bottom: 0 }

/** Corners may come in any order. */
export const toBox = (numbers: readonly number[] | undefined): PageBox | undefined => {
  const [x1, y1, x2, y2] = numbers ?? []
  if (x1 === undefined || y1 === undefined || x2 === undefined || y2 === undefined) return undefined
  const box = { left: Math.min(x1, x2), top: Math.max(y1, y2), right: Math.max(x1, x2), bottom: Math.min(y1, y2) }
  return box.left < box.right && box.bottom < box.top ? box : undefined
}

const intersect = (a: PageBox, b: PageBox): PageBox => ({
  left: Math.max(a.left, b.left),
  top: Math.min(a.top, b.top),
  right: Math.min(a.right, b.right),
  bottom: Math.max(a.bottom, b.bottom),
})

export const normalizeRotation = (degrees: number): PageRotation =>
  ((((Math.round(degrees / 90) % 4) + 4) % 4) * 90) as PageRotation

/** `noView`: seen in print only; `noRotate`: stays upright on a turned page, as the icons of notes do. */
export const ANNOTATION_FLAGS = {
  hidden: 2,
  print: 4,
  noRotate: 16,
  noView: 32,
  locked: 128,
} as const
export type AnnotationFlag = keyof typeof ANNOTATION_FLAGS

export const hasAnnotationFlag = (annotation: PdfDictionary, flag: AnnotationFlag): boolean =>
  ((annotation.number('F') ?? 0) & ANNOTATION_FLAGS[flag]) !== 0

/** Nothing of it is seen on the screen. */
export const isHidden = (annotation: PdfDictionary): boolean =>
  hasAnnotationFlag(annotation, 'hidden') || hasAnnotationFlag(annotation, 'noView')

/** Streams that open the wrapping of a page's own drawing, which is needed once. */
const wrappers = new WeakSet<PdfDictionary>()

type ResourceKind = 'XObject' | 'ExtGState' | 'Font' | 'Properties'

/** One page of an open document. */
export class EnginePage {
  constructor(
    readonly document: EngineDocument,
    readonly dictionary: PdfDictionary,
    /** How PDFium reads it, where that isn't as it is */
    readonly variant?: PageVariant,
  ) {}

  get index(): number {
    return this.document.pageTree.pages.indexOf(this.dictionary)
  }

  private inherited(key: 'Resources' | 'MediaBox' | 'CropBox' | 'Rotate'): PdfDictionary | undefined {
    return this.document.inherited(this.dictionary, key)
  }

  get rotation(): PageRotation {
    return normalizeRotation(this.inherited('Rotate')?.number('Rotate') ?? 0)
  }

  set rotation(degrees: number) {
    this.dictionary.set('Rotate', normalizeRotation(degrees))
  }

  get mediaBox(): PageBox {
    return toBox(this.inherited('MediaBox')?.numbers('MediaBox')) ?? LETTER
  }

  set mediaBox({ left, top, right, bottom }: PageBox) {
    this.dictionary.set('MediaBox', [left, bottom, right, top])
  }

  /** Its units are points, but for sheets that would be too long in them. */
  get pointsPerUnit(): number {
    const unit = this.dictionary.number('UserUnit') ?? 1
    return unit > 0 ? unit : 1
  }

  /** What is seen of the page. */
  get cropBox(): PageBox {
    const crop = toBox(this.inherited('CropBox')?.numbers('CropBox'))
    const visible = crop && intersect(crop, this.mediaBox)
    return visible && visible.left < visible.right && visible.bottom < visible.top ? visible : this.mediaBox
  }

  set cropBox({ left, top, right, bottom }: PageBox) {
    this.dictionary.set('CropBox', [left, bottom, right, top])
  }

  /** How the page is seen at zoom 1, turned further than its own rotation. The view's y runs down. */
  view(extraRotation = 0): PageView {
    const { left, top, right, bottom } = this.cropBox
    const rotation = normalizeRotation(this.rotation + extraRotation) as Degrees
    // The very arithmetic by which the application places markups on pages.
    const { width, height, matrix } = pageDimensionsFromCrop([left, top, right, bottom], rotation)
    return { width, height, matrix }
  }

  /** The page's annotations in drawing order. Set the list to add, remove or reorder them. */
  get annotations(): PdfDictionary[] {
    return this.dictionary.dictionaries('Annots')
  }

  set annotations(list: readonly PdfDictionary[]) {
    if (list.length)
      this.dictionary.set(
        'Annots',
        list.map((entry) => this.document.objects.makeIndirect(entry)),
      )
    else this.dictionary.remove('Annots')
  }

  /** The page's drawing, decoded and joined. */
  get content(): Uint8Array<ArrayBuffer> {
    const single = this.dictionary.dictionary('Contents')
    return joinContent((single ? [single] : this.dictionary.dictionaries('Contents')).map((stream) => stream.data()))
  }

  set content(bytes: Uint8Array) {
    this.dictionary.set('Contents', this.document.objects.addStream({}, bytes))
  }

  /** The page's own resources, to read. */
  get resources(): PdfDictionary | undefined {
    return this.inherited('Resources')?.dictionary('Resources')
  }

  /** Adds a resource that nothing else uses, and answers its name. */
  addResource(kind: ResourceKind, value: PdfInput, prefix = 'Ql'): string {
    const [key = ''] = this.addResources(kind, [value], prefix)
    return key
  }

  private addResources(kind: ResourceKind, values: readonly PdfInput[], prefix = 'Ql'): string[] {
    const resources = this.resources
    const entries = { ...resources?.dictionary(kind)?.fields() }
    let number = Object.keys(entries).length
    const keys = values.map((value) => {
      while (`${prefix}${number}` in entries) number++
      entries[`${prefix}${number}`] = value
      return `${prefix}${number}`
    })
    // Resources are often shared between pages: this page gets its own.
    this.dictionary.set('Resources', { ...resources?.fields(), [kind]: entries })
    return keys
  }

  /** Draws above or beneath what the page has, without touching its graphics state. */
  addContent(content: string, where: 'above' | 'beneath' = 'above') {
    const { objects } = this.document
    const stream = (text: string) =>
      objects.addStream(
        {},
        Uint8Array.from(text, (c) => c.charCodeAt(0)),
      )
    const single = this.dictionary.dictionary('Contents')
    const streams = single ? [single] : this.dictionary.dictionaries('Contents')
    if (where === 'above' && streams.length && !streams.some((part) => wrappers.has(part))) {
      // The page's own drawing may leave a changed state behind.
      const opening = stream('q\n')
      wrappers.add(opening)
      streams.unshift(opening)
      streams.push(stream('\nQ\n'))
    }
    const added = stream(`\nq\n${content}\nQ\n`)
    this.dictionary.set('Contents', where === 'above' ? [...streams, added] : [added, ...streams])
  }

  /**
   * Makes annotations part of the page's drawing, as they look now. Those without an appearance, and hidden ones, only
   * vanish.
   */
  flatten(annotations: readonly PdfDictionary[]) {
    const looks = annotations.flatMap((annotation) => {
      const appearance = normalAppearance(annotation)
      const placement = appearance && !isHidden(annotation) ? this.placementOf(annotation, appearance) : undefined
      return appearance && placement ? [{ appearance, placement, layer: annotation.dictionary('OC') }] : []
    })
    if (looks.length) {
      // Some programs leave that out: annotations show such a look all the same, pages don't.
      for (const { appearance } of looks) appearance.set('Subtype', name('Form'))
      const layers = [...new Set(looks.flatMap(({ layer }) => layer ?? []))]
      const layerKeys = layers.length ? this.addResources('Properties', layers) : []
      const keys = this.addResources(
        'XObject',
        looks.map(({ appearance }) => appearance),
      )
      const drawings = looks.map(({ placement, layer }, index) => {
        const drawing = `${placement.map(formatNumber).join(' ')} cm /${keys[index]} Do`
        return layer ? `/OC /${layerKeys[layers.indexOf(layer)]} BDC ${drawing} EMC` : drawing
      })
      this.addContent(drawings.join('\nQ\nq\n'))
    }
    const flattened = new Set(annotations)
    this.annotations = this.annotations.filter((annotation) => !flattened.has(annotation))
  }

  /** How the page shows an annotation that lies in its rectangle: upright ones are turned about its upper left corner. */
  uprightTurn(annotation: PdfDictionary): Matrix2D {
    const rect = toBox(annotation.numbers('Rect'))
    if (!rect || !hasAnnotationFlag(annotation, 'noRotate')) return IDENTITY_MATRIX
    return quarterTurnMatrix(degreesToQuarterTurns(this.rotation), { x: rect.left, y: rect.top })
  }

  /** From the space of an annotation's appearance onto the page. */
  placementOf(annotation: PdfDictionary, appearance: PdfDictionary): Matrix2D | undefined {
    const placement = appearancePlacement(annotation, appearance)
    return placement && composeMatrices(placement, this.uprightTurn(annotation))
  }

  /** The page's drawing as a form that any page of the same document can show, its lower left corner at 0, 0. */
  toForm(): PdfDictionary {
    const { left, bottom, right, top } = this.cropBox
    return this.document.objects.addStream(
      {
        Type: name('XObject'),
        Subtype: name('Form'),
        BBox: [left, bottom, right, top],
        Matrix: [1, 0, 0, 1, -left, -bottom],
        Resources: this.resources ?? {},
        Group: this.dictionary.dictionary('Group'),
      },
      this.content,
    )
  }
}

/** What an annotation looks like: its normal appearance in its present state. */
export function normalAppearance(annotation: PdfDictionary): PdfDictionary | undefined {
  const normal = annotation.dictionary('AP')?.dictionary('N')
  if (!normal || normal.isStream) return normal
  const state = normal.dictionary(annotation.name('AS') ?? 'Off')
  return state?.isStream ? state : undefined
}

export function formMatrix(form: PdfDictionary): Matrix2D {
  const numbers = form.numbers('Matrix')
  return numbers?.length === 6 ? (numbers as unknown as Matrix2D) : IDENTITY_MATRIX
}

/** Viewers stretch the turned box of an appearance onto the annotation's rectangle. */
export function appearancePlacement(annotation: PdfDictionary, form: PdfDictionary): Matrix2D | undefined {
  const box = toBox(form.numbers('BBox'))
  const rect = toBox(annotation.numbers('Rect'))
  if (!box || !rect) return undefined
  const [a, b, c, d, e, f] = formMatrix(form)
  const corners = [
    [box.left, box.bottom],
    [box.right, box.bottom],
    [box.right, box.top],
    [box.left, box.top],
  ].map(([x = 0, y = 0]) => [a * x + c * y + e, b * x + d * y + f] as const)
  const xs = corners.map(([x]) => x)
  const ys = corners.map(([, y]) => y)
  const left = Math.min(...xs)
  const bottom = Math.min(...ys)
  const width = Math.max(...xs) - left
  const height = Math.max(...ys) - bottom
  if (!width || !height) return undefined
  const scaleX = (rect.right - rect.left) / width
  const scaleY = (rect.top - rect.bottom) / height
  return [scaleX, 0, 0, scaleY, rect.left - left * scaleX, rect.bottom - bottom * scaleY]
}
