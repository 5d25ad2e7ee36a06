import { snapshotFrame } from '@/annotations/geometry/snapshot-frame'
import { isMeasurementType } from '@/annotations/kinds'
import type { AnnotationRecord } from '@/annotations/records'
import type { AnnotationType } from '@/annotations/vocabulary'
import { composeMatrices, rotationMatrix, translationMatrix } from '@/core/geometry/matrices'
import { rectCenter } from '@/core/geometry/rectangles'
import { name, type PdfDictionary } from '@/engine/objects/values'
import { ANNOTATION_FLAGS, appearancePlacement, type EnginePage, normalAppearance } from '@/engine/page'
import type { EngineAnnotationInput } from '../contract'
import { drawTogether } from './appearances'
import { type AnnotationGroups, registerGroupMember } from './groups'
import { type PdfSubtype, PRIVATE_KEYS, pdfDateString, putRestOfStyle } from './keys'
import { writeLink } from './link-writer'
import { boxOf, type Markup, putLook, setAppearance, type Writer } from './markup'
import { isTurned, writeLength, writeMeasuredShape } from './measurement-writers'
import { drawImage, drawSnapshot } from './picture-drawing'
import type { ReadBackType } from './reading'
import { writeBoxShape, writeInk, writeLine, writeNote, writePolygon, writeTextMarkup } from './shape-writers'
import { writeCallout, writeText } from './text-writers'

async function writeImage(markup: Markup<'image'>) {
  const { annotation, record, page } = markup
  putLook(annotation, record)
  await setAppearance(markup, boxOf(record), (sheet) => drawImage(sheet, page.document, record))
}

async function writeSnapshot(markup: Markup<'snapshot'>) {
  const { annotation, page } = markup
  const { box, angle } = snapshotFrame(markup.record)
  putLook(annotation, markup.record)
  annotation.assign({ [PRIVATE_KEYS.snapshot]: true, IT: name('StampSnapshot') })
  const turn = angle ? rotationMatrix(angle, rectCenter(box)) : undefined
  await setAppearance(markup, box, (sheet) => drawSnapshot(sheet, page.document, markup.record), turn)
}

/** A stamp is one annotation to other programs; its parts lie in it, counted from its lower left corner. */
async function writeStamp(markup: Markup<'stamp'>) {
  const { annotation, record, page, input } = markup
  const box = boxOf(record)
  const toStamp = translationMatrix(-box.left, -box.top)
  const parts: PdfDictionary[] = []
  for (const child of record.childAnnotations) {
    const metadata = { userName: '', ...input.metadata, turns: child.turns }
    const written = await writePdfAnnotation(page, {
      ...child,
      matrix: composeMatrices(child.matrix, toStamp),
      metadata,
    })
    if (written) parts.push(written)
  }
  annotation.set(PRIVATE_KEYS.stampParts, parts)
  await setAppearance(markup, box, (sheet) =>
    drawTogether(sheet, record.opacity, ({ content }) => {
      for (const part of parts) {
        const form = normalAppearance(part)
        const placement = form && appearancePlacement(part, form)
        if (!placement) continue
        content.picture(form, composeMatrices(placement, translationMatrix(box.left, box.top)))
      }
    }),
  )
}

/** A kind can only be written once a reader brings it back. */
type Writers = { readonly [Type in AnnotationType]: Type extends ReadBackType ? Writer<Type> : null }

const ANNOTATION_WRITERS: Writers = {
  ink: { subtype: 'Ink', write: writeInk },
  tape: { subtype: 'Ink', write: writeInk },
  line: { subtype: 'Line', write: writeLine },
  text: { subtype: 'FreeText', write: writeText },
  callout: { subtype: 'FreeText', write: writeCallout },
  note: { subtype: 'Text', write: writeNote },
  rectangle: { subtype: 'Square', write: writeBoxShape },
  cloud: { subtype: 'Square', write: writeBoxShape },
  ellipse: { subtype: 'Circle', write: writeBoxShape },
  polygon: { subtype: 'Polygon', write: writePolygon },
  polyLine: { subtype: 'PolyLine', write: writePolygon },
  hyperlink: { subtype: 'Link', write: writeLink },
  textHighlight: { subtype: 'Highlight', write: writeTextMarkup },
  textUnderline: { subtype: 'Underline', write: writeTextMarkup },
  textStrike: { subtype: 'StrikeOut', write: writeTextMarkup },
  textSquiggly: { subtype: 'Squiggly', write: writeTextMarkup },
  length: { subtype: 'Line', write: writeLength },
  polyLength: { subtype: 'PolyLine', write: writeMeasuredShape },
  area: { subtype: 'Polygon', write: writeMeasuredShape },
  rectangleArea: { subtype: (record) => (isTurned(record) ? 'Polygon' : 'Square'), write: writeMeasuredShape },
  image: { subtype: 'Square', write: writeImage },
  snapshot: { subtype: 'Stamp', write: writeSnapshot },
  stamp: { subtype: 'Stamp', write: writeStamp },
  // These name annotations that the file has already.
  documentReference: null,
  documentDereference: null,
}

// ---- what all annotations share ----

/** The record as shapes and captions expect it. */
export function toRecord({ metadata, referenceId, ...input }: EngineAnnotationInput): AnnotationRecord {
  const isMeasured = isMeasurementType(input.type)
  // Captions follow the page as it lies now, everything else as it lay when the markup was made.
  const turns = isMeasured ? input.turns : (metadata?.turns ?? input.turns)
  const scale = input.scale ?? (isMeasured ? metadata?.scale : undefined)
  const depthUnit = input.depthUnit ?? metadata?.depthUnit
  return { ...input, turns, ...(scale && { scale }), ...(depthUnit && { depthUnit }) }
}

function createPdfAnnotation(
  page: EnginePage,
  subtype: PdfSubtype,
  record: AnnotationRecord,
  userName: string | undefined,
): PdfDictionary {
  const { print, hidden, locked } = ANNOTATION_FLAGS
  return page.document.objects.add({
    Type: name('Annot'),
    Subtype: name(subtype),
    P: page.dictionary,
    NM: record.id,
    T: userName || undefined,
    CreationDate: pdfDateString(record.created) ?? undefined,
    M: pdfDateString(record.lastEdited ?? record.created) ?? undefined,
    // Annotations without this flag are missing on paper.
    F: print | (record.isHidden ? hidden : 0) | (record.isLocked ? locked : 0),
    Subj: record.subject ?? undefined,
    Contents: record.content || undefined,
  })
}

/**
 * Makes one PDF annotation from a markup, with its appearance. It belongs to the page's document but is not in the
 * page's list yet. Null for a type that can't be written.
 */
export async function writePdfAnnotation(
  page: EnginePage,
  input: EngineAnnotationInput,
  groups?: AnnotationGroups,
): Promise<PdfDictionary | null> {
  const writer = ANNOTATION_WRITERS[input.type] as Writer<AnnotationType> | null
  if (!writer) return null
  const record = toRecord(input)
  const subtype = typeof writer.subtype === 'string' ? writer.subtype : writer.subtype(record)
  const annotation = createPdfAnnotation(page, subtype, record, input.metadata?.userName)
  await writer.write({ page, input, record, annotation })
  putRestOfStyle(annotation, record)
  if (groups) registerGroupMember(annotation, record.groupId, groups)
  return annotation
}
