import { isColor } from '@/core/values/colors'
// What a measurement has beyond the shape that it measures. Other programs find the common keys; the caption as a whole
// has none, so it lies in a dictionary of its own.

import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import { isMeasurementType, type MeasurementType } from '@/annotations/kinds'
import { isMeasurementUnit } from '@/annotations/measurement/units'
import {
  type AnnotationRecord,
  CAPTION_KEYS,
  type CaptionFields,
  type CaptionOffset,
  type CaptionSectionVisibility,
} from '@/annotations/records'
import { name, type PdfDictionary, type PdfFields, type PdfInput } from '@/engine/objects/values'
import type { AnnotationSource, ReadFields } from './annotation-source'
import { readMeasuredScale } from './drawing-scales'
import { PRIVATE_KEYS } from './keys'
import { measureDictionary, POINT_SCALE } from './measure-dictionaries'

export type MeasurementRecord = AnnotationRecord & { readonly type: MeasurementType }

// ---- captions ----

type CaptionReaders = {
  readonly [Key in keyof Required<CaptionFields>]: (caption: PdfDictionary) => CaptionFields[Key]
}

const color = (key: string) => (caption: PdfDictionary) => {
  const text = caption.text(key)
  return isColor(text) ? text : undefined
}

const number = (key: string) => (caption: PdfDictionary) => caption.number(key)

const word =
  <Word extends string>(key: string, ...words: readonly Word[]) =>
  (caption: PdfDictionary) =>
    words.find((known) => known === caption.text(key))

const SECTIONS = ['area', 'depth', 'label', 'length', 'perimeter', 'volume', 'wallArea'] as const

function readSections(caption: PdfDictionary): CaptionSectionVisibility | undefined {
  const sections = caption.dictionary('captionSectionVisibility')
  if (!sections) return undefined
  const flags = SECTIONS.map((section) => [section, sections.boolean(section)] as const)
  return Object.fromEntries(flags.filter(([, isShown]) => isShown !== undefined))
}

function readOffset(caption: PdfDictionary): CaptionOffset | undefined {
  const [x, y] = caption.numbers('captionOffset') ?? []
  return x === undefined || y === undefined ? undefined : { x, y }
}

function readSegmentOffsets(caption: PdfDictionary): Record<number, CaptionOffset> | undefined {
  const numbers = caption.numbers('segmentCaptionOffsets')
  if (!numbers) return undefined
  const offsets: Record<number, CaptionOffset> = {}
  for (let i = 0; i + 2 < numbers.length; i += 3) {
    offsets[numbers[i] ?? 0] = { x: numbers[i + 1] ?? 0, y: numbers[i + 2] ?? 0 }
  }
  return offsets
}

const CAPTION_READERS: CaptionReaders = {
  captionColor: color('captionColor'),
  captionOpacity: number('captionOpacity'),
  captionBackground: color('captionBackground'),
  captionBackgroundOpacity: number('captionBackgroundOpacity'),
  captionFontSize: number('captionFontSize'),
  captionDisplay: word('captionDisplay', 'Visible', 'Hide'),
  captionPlacement: word('captionPlacement', 'Inline', 'Above'),
  segmentCaptionDisplay: word('segmentCaptionDisplay', 'Visible', 'Hide', 'Inline', 'Above', 'Upright'),
  segmentCaptionPlacement: word('segmentCaptionPlacement', 'Inline', 'Above', 'Upright'),
  captionLabel: (caption) => caption.text('captionLabel'),
  captionSectionVisibility: readSections,
  captionOffset: readOffset,
  captionAngle: number('captionAngle'),
  segmentCaptionOffsets: readSegmentOffsets,
}

/** What is absent stays absent, so that the caption goes on following its line's colour and width. */
function captionFields(record: CaptionFields): PdfFields {
  const plain = CAPTION_KEYS.flatMap((key): [string, PdfInput][] => {
    const value = record[key]
    return typeof value === 'string' || typeof value === 'number' ? [[key, value]] : []
  })
  const { captionSectionVisibility, captionOffset, segmentCaptionOffsets } = record
  const offsets = Object.entries(segmentCaptionOffsets ?? {}).flatMap(([index, { x, y }]) => [Number(index), x, y])
  return {
    ...Object.fromEntries(plain),
    captionSectionVisibility: captionSectionVisibility && { ...captionSectionVisibility },
    captionOffset: captionOffset ? [captionOffset.x, captionOffset.y] : undefined,
    segmentCaptionOffsets: offsets.length ? offsets : undefined,
  }
}

// ---- measurements ----

const INTENTS: Readonly<Record<MeasurementType, string | undefined>> = {
  length: 'LineDimension',
  polyLength: 'PolyLineDimension',
  area: 'PolygonDimension',
  rectangleArea: undefined,
}

/** Adds scale, depth and caption to the annotation of the measured shape. */
export function writeMeasurementAnnotation(annotation: PdfDictionary, record: MeasurementRecord) {
  const { type, depth, depthUnit, version, lengthOffset = 0, content } = record
  const shownText = getAnnotationGeometry(record).captions().captionLines.join('\n')
  const intent = INTENTS[type]
  annotation.assign({
    IT: intent && name(intent),
    Measure: measureDictionary(record.scale ?? POINT_SCALE),
    // Lists of comments show what was measured.
    Contents: content || shownText,
    [PRIVATE_KEYS.measurement]: {
      type,
      version,
      depth: depth || undefined,
      depthUnit: depth ? depthUnit : undefined,
      shownText: content ? undefined : shownText,
      ...captionFields(record),
    },
  })
  if (type !== 'length') return
  annotation.assign({
    Cap: record.captionDisplay !== 'Hide',
    CP: name(record.captionPlacement === 'Above' ? 'Top' : 'Inline'),
    // The file format counts to the right of the way from start to end.
    LL: lengthOffset ? -lengthOffset : undefined,
  })
}

/** The fields that `writeMeasurementAnnotation` wrote; nothing for the measurements of other programs. */
export function readMeasurementAnnotation(source: AnnotationSource): ReadFields<MeasurementType> | undefined {
  const { annotation } = source
  const measurement = annotation.dictionary(PRIVATE_KEYS.measurement)
  const type = measurement?.text('type')
  if (!measurement || !isMeasurementType(type)) return undefined
  const depthUnit = measurement.text('depthUnit')
  const captions = CAPTION_KEYS.map((key) => [key, CAPTION_READERS[key](measurement)] as const)
  const contents = annotation.text('Contents') ?? ''
  return {
    type,
    scale: readMeasuredScale(source),
    content: contents === measurement.text('shownText') ? '' : contents,
    depth: measurement.number('depth') ?? 0,
    ...(isMeasurementUnit(depthUnit) && { depthUnit }),
    ...(type === 'rectangleArea' && { version: (measurement.number('version') ?? 1) <= 2 ? 2 : 3 }),
    ...Object.fromEntries(captions.filter(([, value]) => value !== undefined)),
  }
}
