import { formatDecimal, pspToUnit, type UnitId } from '@/annotations/measurement/units'

export interface PageSize {
  readonly width: number
  readonly height: number
}

export type PageOrientation = 'portrait' | 'landscape'

/** In PDF points, upright, in the order in which the pickers list them. */
export const PAGE_SIZES = {
  A0: { width: 2384, height: 3370 },
  A1: { width: 1684, height: 2384 },
  A2: { width: 1191, height: 1684 },
  A3: { width: 842, height: 1191 },
  A4: { width: 595, height: 842 },
  A5: { width: 420, height: 595 },
  B0: { width: 2835, height: 4008 },
  B1: { width: 2004, height: 2835 },
  B2: { width: 1417, height: 2004 },
  B3: { width: 1001, height: 1417 },
  B4: { width: 709, height: 1001 },
  B5: { width: 499, height: 709 },
  'US Letter': { width: 612, height: 792 },
  'US Legal': { width: 612, height: 1008 },
} as const satisfies Record<string, PageSize>

type PageSizeName = keyof typeof PAGE_SIZES

/** Forms give the lengths of a size of one's own as texts. */
type AnyPageSize = PageSizeName | { readonly width: number | string; readonly height: number | string }

const isPageSizeName = (name: unknown): name is PageSizeName =>
  typeof name === 'string' && Object.hasOwn(PAGE_SIZES, name)

export function getPageSize(size: AnyPageSize): PageSize
export function getPageSize(size: AnyPageSize | string): PageSize | undefined
export function getPageSize(size: AnyPageSize | string): PageSize | undefined {
  if (typeof size === 'string') return isPageSizeName(size) ? PAGE_SIZES[size] : undefined
  return { width: Number(size.width), height: Number(size.height) }
}

export function getOrientedPageSize(size: AnyPageSize, orientation?: PageOrientation): PageSize {
  const { width, height } = getPageSize(size)
  return orientation === 'landscape' ? { width: height, height: width } : { width, height }
}

const formatLength = (points: number, unit: UnitId): string =>
  formatDecimal({ unit, precision: unit === 'in' ? 1 : 0 }, pspToUnit(points, unit))

/** "A4 - 210 mm x 297 mm" */
export const formatPageSizeLabel =
  ({ orientation, unit }: { readonly orientation?: PageOrientation; readonly unit: UnitId }) =>
  (size: AnyPageSize): string => {
    const { width, height } = getOrientedPageSize(size, orientation)
    const lengths = `${formatLength(width, unit)} x ${formatLength(height, unit)}`
    return typeof size === 'string' ? `${size} - ${lengths}` : lengths
  }

export const findPageSizeByDimensions = (width: number, height: number): PageSizeName | undefined =>
  (Object.keys(PAGE_SIZES) as PageSizeName[]).find(
    (name) => PAGE_SIZES[name].width === width && PAGE_SIZES[name].height === height,
  )

/** With the name of the size, if the page has one, lying or upright. */
export function formatPageDimensionsLabel(width: number, height: number, unit: UnitId): string {
  const lying = findPageSizeByDimensions(height, width)
  if (lying) return formatPageSizeLabel({ orientation: 'landscape', unit })(lying)
  return formatPageSizeLabel({ unit })(findPageSizeByDimensions(width, height) ?? { width, height })
}
