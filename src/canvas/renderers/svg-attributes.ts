import type { CSSProperties, SVGProps } from 'react'
import type { AnnotationColor, AnnotationRecord } from '@/annotations/records'
import { type BlendMode, getStrokeDasharray, type StrokeStyle } from '@/annotations/vocabulary'
import { type Path, pathToString } from '@/core/geometry/path-commands'

/** What may be drawn otherwise than the record says; null and absent leave it to the record. */
export interface StyleOverrides {
  readonly fill?: AnnotationColor
  readonly fillOpacity?: number
  readonly opacity?: number
  readonly stroke?: AnnotationColor
  readonly strokeOpacity?: number
  readonly strokeWidth?: number
  readonly strokeLinecap?: AnnotationRecord['strokeLinecap']
  readonly strokeLinejoin?: AnnotationRecord['strokeLinejoin']
  readonly strokeMiterlimit?: number
  /** Empty for normal painting. */
  readonly blendMode?: BlendMode | ''
  /** False draws a dashed markup solid: its line ends, its leader lines. */
  readonly strokeStyle?: StrokeStyle | false
  readonly style?: CSSProperties
}

const STYLE_KEYS = [
  'fill',
  'fillOpacity',
  'stroke',
  'strokeOpacity',
  'strokeWidth',
  'strokeLinecap',
  'strokeLinejoin',
  'strokeMiterlimit',
] as const

type SvgAttributes = Pick<SVGProps<SVGPathElement>, 'id' | 'opacity' | 'style'> & {
  strokeDasharray?: string | undefined
} & {
  [Key in (typeof STYLE_KEYS)[number]]?: NonNullable<StyleOverrides[Key]>
}

export function annotationSvgAttributes(annotation: AnnotationRecord, overrides: StyleOverrides = {}): SvgAttributes {
  const entries = STYLE_KEYS.map((key) => [key, overrides[key] ?? annotation[key] ?? undefined])
  const attributes: SvgAttributes = Object.fromEntries(entries)
  const blendMode = overrides.blendMode ?? annotation.blendMode
  const dashes =
    overrides.strokeStyle !== false &&
    getStrokeDasharray(overrides.strokeStyle ?? annotation.strokeStyle, attributes.strokeWidth ?? 0)
  return {
    ...attributes,
    id: annotation.id,
    opacity: overrides.opacity ?? annotation.opacity ?? 1,
    style: blendMode ? { ...overrides.style, mixBlendMode: blendMode } : overrides.style,
    strokeDasharray: dashes && dashes.length > 0 ? dashes.join(',') : undefined,
  }
}

const pathTexts = new WeakMap<Path, string>()

/** The geometry hands out the same list for an unchanged markup, so each is written once. */
export function pathData(path: Path): string {
  const known = pathTexts.get(path)
  if (known !== undefined) return known
  const text = pathToString(path)
  pathTexts.set(path, text)
  return text
}
