import { pageBoxToRect } from '@/core/geometry/rectangles'
import { joinContent, readContent } from './content'
import { findCoveredFields, type Placed } from './covered-fields'
import type { EngineDocument } from './document'
import { fieldType } from './generated-appearances'
import { name, type PdfDictionary, type PdfFields, type PdfInput } from './objects/values'
import { type EnginePage, hasAnnotationFlag, normalAppearance, toBox } from './page'
import { findLocks } from './signatures'

const PATH = /^(re|m|l|c|v|y|h)$/
const FILL = /^([Ff]|[Bb])\*?$/
/** What comes after one of these is no ground. */
const CONTENT = /^([Ss]|Do|sh|BI|BT)$/
/** What begins with these has an end. */
const ENDS: Readonly<Record<string, string>> = { q: 'Q', BMC: 'EMC', BDC: 'EMC' }

const bytesOf = (text: string) => new TextEncoder().encode(text)

const areaOf = ([width, height]: readonly PdfInput[]) => Math.abs(Number(width) * Number(height))

interface Parted<Part> {
  readonly ground: Part
  readonly rest: Part
}

/**
 * Parts the drawing of a field's look into the area that it fills first, and all else. Unless it has a ground for sure,
 * smaller areas than `least` are none, and neither are shapes but rectangles: ticks may be filled, too.
 */
function partDrawing(drawing: Uint8Array, least: number, hasGround = false): Parted<Uint8Array> | undefined {
  const open: string[] = []
  let path: { readonly start: number; readonly area: number } | undefined
  for (const { operator, operands, start, end } of readContent(drawing)) {
    const ending = ENDS[operator]
    if (ending) open.unshift(ending)
    else if (operator === open[0]) open.shift()
    else if (PATH.test(operator)) path ??= { start, area: operator === 're' ? areaOf(operands.slice(2)) : 0 }
    else if (operator === 'n') path = undefined
    else if (CONTENT.test(operator)) return undefined
    else if (path && FILL.test(operator)) {
      if (path.area < least && !hasGround) return undefined
      const outline = drawing.subarray(path.start, end - operator.length)
      const fill = operator.endsWith('*') ? 'f*' : 'f'
      // The border may be drawn together with the ground.
      const border = { b: 's', B: 'S' }[operator[0] ?? '']
      const ground = joinContent([drawing.subarray(0, path.start), outline, bytesOf([fill, ...open].join(' '))])
      const rest = joinContent([
        drawing.subarray(0, path.start),
        ...(border ? [outline, bytesOf(border)] : []),
        drawing.subarray(end),
      ])
      // It may be there only to be seen as a border around the next one.
      const next = partDrawing(rest, least)
      return next
        ? { ground: joinContent([bytesOf('q'), ground, bytesOf('Q'), next.ground]), rest: next.rest }
        : { ground, rest }
    }
  }
  return undefined
}

interface Look {
  readonly entries: PdfFields
  readonly drawing: Uint8Array
}

/** Where a file leaves it to viewers to draw a field, it names the colour alone. */
function drawPlainGround(field: PdfDictionary, color: readonly number[]): Look | undefined {
  const { left = 0, top = 0, right = 0, bottom = 0 } = toBox(field.numbers('Rect')) ?? {}
  const fill = { 1: 'g', 3: 'rg', 4: 'k' }[color.length]
  const box = [0, 0, right - left, top - bottom]
  return fill ? { entries: { BBox: box }, drawing: bytesOf(`${[...color, fill, ...box].join(' ')} re f`) } : undefined
}

function partLook(look: PdfDictionary, isColored: boolean): Parted<Look> | undefined {
  const [left = 0, bottom = 0, right = 0, top = 0] = look.numbers('BBox') ?? []
  const parted = partDrawing(look.data(), areaOf([right - left, top - bottom]) / 2, isColored)
  const { Length: _, Filter: __, DecodeParms: ___, ...entries } = look.fields()
  return parted && { ground: { entries, drawing: parted.ground }, rest: { entries, drawing: parted.rest } }
}

/** Takes the ground out of all looks that a field may have, and answers the one that is seen. */
function takeGround({ objects }: EngineDocument, field: PdfDictionary): Look | undefined {
  const colors = field.dictionary('MK')
  const color = colors?.numbers('BG') ?? []
  const seen = normalAppearance(field)
  const looks = field.dictionary('AP')
  // Until somebody signs, nothing is seen of a field for that.
  let ground = looks || fieldType(field) === 'Sig' ? undefined : drawPlainGround(field, color)
  let isParted = false
  const withoutGround = (some: PdfDictionary): PdfFields =>
    Object.fromEntries(
      some.keys().map((key) => {
        const look = some.dictionary(key)
        if (!look?.isStream) return [key, look && withoutGround(look)]
        const parted = partLook(look, color.length > 0)
        if (!parted) return [key, look]
        isParted = true
        if (look === seen) ground = parted.ground
        // Fields may share a look: each gets its own.
        return [key, objects.addStream(parted.rest.entries, parted.rest.drawing)]
      }),
    )
  const bare = looks && withoutGround(looks)
  if (isParted) field.set('AP', bare)
  if (color.length) field.set('MK', { ...colors?.fields(), BG: undefined })
  return ground
}

const isField = (annotation: PdfDictionary) => annotation.name('Subtype') === 'Widget'

function placed(annotation: PdfDictionary): Placed<PdfDictionary> | [] {
  const kind = annotation.name('Subtype')
  const box = toBox(annotation.numbers('Rect'))
  const isSeen = box && kind !== 'Popup' && kind !== 'Link' && !hasAnnotationFlag(annotation, 'hidden')
  return isSeen ? { item: annotation, isField: isField(annotation), bounds: pageBoxToRect(box) } : []
}

const findCovered = ({ annotations }: EnginePage, flattened: readonly PdfDictionary[] = []): PdfDictionary[] => {
  const firstField = annotations.findIndex(isField)
  return firstField < 0 ? [] : findCoveredFields([...annotations.slice(firstField), ...flattened].flatMap(placed))
}

const takeGrounds = ({ document }: EnginePage, fields: readonly PdfDictionary[]): PdfDictionary[] =>
  fields.flatMap((field) => {
    const ground = takeGround(document, field)
    if (!ground) return []
    const entries = { Type: name('XObject'), Subtype: name('Form'), ...ground.entries }
    return document.objects.add({
      Type: name('Annot'),
      // No program lists it among the markups.
      Subtype: name('Watermark'),
      Rect: field.numbers('Rect'),
      F: field.number('F'),
      OC: field.dictionary('OC'),
      AP: { N: document.objects.addStream(entries, ground.drawing) },
    })
  })

/**
 * Browsers and many others draw form fields above all else on a page: a filled one would hide what was written over it.
 * The ground of such fields becomes part of the page's drawing; they stay fields. What is about to become part of it, too,
 * lies over them.
 */
export function sinkFieldGrounds(page: EnginePage, flattened: readonly PdfDictionary[] = []) {
  const covered = findCovered(page, flattened)
  if (covered.length) page.flatten(takeGrounds(page, covered))
}

/** What no signature holds for now, none ever will: long forms are asked only once. */
const unsigned = new WeakSet<EngineDocument>()

function isSigned(document: EngineDocument): boolean {
  if (!unsigned.has(document) && document.signatures !== 'lasting') unsigned.add(document)
  return !unsigned.has(document)
}

/**
 * The same behind what was signed: the page's drawing stays as it is, and so do the looks of signatures, and fields that
 * these have locked. All others may still be filled in, and markups added.
 */
export function lowerSignedGrounds(page: EnginePage) {
  const covered = findCovered(page)
  if (!covered.length || !isSigned(page.document)) return
  const isLocked = findLocks(page.document)
  const grounds = takeGrounds(
    page,
    covered.filter((field) => fieldType(field) !== 'Sig' && !isLocked(field)),
  )
  const { annotations } = page
  const firstField = annotations.findIndex(isField)
  page.annotations = [...annotations.slice(0, firstField), ...grounds, ...annotations.slice(firstField)]
}
