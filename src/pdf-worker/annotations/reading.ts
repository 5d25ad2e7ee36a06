import { normalizeAnnotation } from '@/annotations/records'
import { degreesToQuarterTurns } from '@/core/geometry/angles'
import { composeMatrices, IDENTITY_MATRIX, translationMatrix } from '@/core/geometry/matrices'
import { newId } from '@/core/values/ids'
import type { EngineDocument } from '@/engine/document'
import type { PdfDictionary } from '@/engine/objects/values'
import { appearancePlacement, normalAppearance } from '@/engine/page'
import type { ConvertedAnnotation } from '../contract'
import { shownBounds } from '../pdf-objects'
import type { AnnotationSource, Reader, ReadFields } from './annotation-source'
import { isGroupMember } from './groups'
import { isPdfSubtype, PDF_SUBTYPE_TO_TYPE, PRIVATE_KEYS, type ReadableType, readRestOfStyle } from './keys'
import { readLink } from './link-readers'
import { readSnapshot } from './picture-readers'
import { readCircle, readInk, readLine, readNote, readPolygon, readPolyLine, readSquare } from './shape-readers'
import { readFreeText, readHighlight, readMarkedLine } from './text-readers'

/** Stamps of other programs are pictures of all kinds: the page shows them, but they are no markups here. */
async function readStamp(source: AnnotationSource): Promise<ReadFields<'snapshot'> | null> {
  const { annotation, document, pageIndex } = source
  if (annotation.has(PRIVATE_KEYS.snapshot) || annotation.name('IT') === 'StampSnapshot') return readSnapshot(source)
  const form = normalAppearance(annotation)
  const placement = form && appearancePlacement(annotation, form)
  const parts = annotation.dictionaries(PRIVATE_KEYS.stampParts)
  if (!placement || !parts.length) return null
  const [left = 0, bottom = 0] = form.numbers('BBox') ?? []
  // The parts lie where they were drawn, also when another program has moved or stretched the stamp.
  const toPage = composeMatrices(translationMatrix(left, bottom), placement)
  const read = await Promise.all(parts.map((part) => readPdfAnnotation(document, part, pageIndex)))
  const children = read.flatMap((child) => {
    if (!child || child.resources) return []
    const { author, pageNumber, objId, groupObjId, uriData, resources, scale, subject, noteLook, ...fields } = child
    const matrix = composeMatrices(child.matrix, toPage)
    return normalizeAnnotation({ ...fields, ...noteLook, matrix })
  })
  return children.length === parts.length ? { childAnnotations: children } : null
}

const ANNOTATION_READERS = {
  ink: readInk,
  line: readLine,
  text: readFreeText,
  note: readNote,
  polygon: readPolygon,
  ellipse: readCircle,
  polyLine: readPolyLine,
  hyperlink: readLink,
  rectangle: readSquare,
  textStrike: readMarkedLine,
  textSquiggly: readMarkedLine,
  textUnderline: readMarkedLine,
  textHighlight: readHighlight,
  stamp: readStamp,
} satisfies Readonly<Record<ReadableType, Reader>>

type ReadResult = Awaited<ReturnType<(typeof ANNOTATION_READERS)[ReadableType]>>

/** The kinds of markups that come back from a file: what is written as any other would be lost. */
export type ReadBackType = ReadableType | NonNullable<NonNullable<ReadResult>['type']>

const readerOf = (type: ReadableType): Reader => ANNOTATION_READERS[type]

/** An annotation of the file as a markup; undefined for a kind without counterpart, null for one that can't be read. */
export async function readPdfAnnotation(
  document: EngineDocument,
  annotation: PdfDictionary,
  pageIndex: number,
): Promise<ConvertedAnnotation | null | undefined> {
  const subtype = annotation.name('Subtype')
  if (!isPdfSubtype(subtype)) return undefined
  const type = PDF_SUBTYPE_TO_TYPE[subtype]
  const page = document.page(pageIndex)
  const bounds = shownBounds(page, annotation)
  const turns = annotation.number(PRIVATE_KEYS.turns) ?? degreesToQuarterTurns(page.rotation)
  const base: ConvertedAnnotation = {
    type,
    id: newId(),
    turns,
    author: annotation.text('T') ?? null,
    subject: annotation.text('Subj') ?? null,
    content: annotation.text('Contents') ?? '',
    bounds,
    matrix: IDENTITY_MATRIX,
    pageNumber: pageIndex + 1,
    objId: annotation.objectNumber ?? null,
    groupObjId: (isGroupMember(annotation) && annotation.dictionary('IRT')?.objectNumber) || null,
  }
  try {
    const fields = await readerOf(type)({ document, pageIndex, annotation, bounds, turns })
    return fields && { ...base, ...fields, ...readRestOfStyle(annotation, fields) }
  } catch (error) {
    console.error('Error converting annotation', type, annotation.text('NM'), error)
    return null
  }
}
