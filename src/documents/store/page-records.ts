import type { MeasurementScale, PageDrawings } from '@/annotations/measurement/scales'
import { type CropBounds, computePageDimensions, type PageDimensions } from '@/annotations/page-dimensions'
import { UnexpectedError } from '@/core/errors'
import { degreesToQuarterTurns, type QuarterTurns, quarterTurnsToDegrees } from '@/core/geometry/angles'
import { argbAlpha, argbToRgbHex, toArgbHex } from '@/core/values/colors'
import type { DocumentKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { isStandardTemplate } from './page-templates'

export interface PageBackground {
  readonly turns?: QuarterTurns
  readonly color?: string
  readonly opacity?: number
  readonly standardTemplate?: string | null
}

/** Names the file that holds a page, and the page's number there, from 1. */
export interface PageResourceReference {
  readonly id: string
  readonly pageNumber: number
  /** Set when the file belongs to another document. */
  readonly ownerDocumentId?: string
}

/** The file that a page came from, in the document builder. */
export interface DocumentBuilderData {
  readonly title: string
  readonly createdAt: number
  readonly color: string
  /** In that file, from 1; copies lie in a file of their own, and still say where they come from. */
  readonly pageNumber?: number | undefined
}

export interface PageRecord {
  readonly id: string
  /** Position in the document, from 0. */
  readonly index: number
  /** Sorts the pages; 1024 × `index` unless it was set otherwise. */
  readonly order?: number
  /** The server's revision of the page. */
  readonly revision?: number
  readonly documentKey?: DocumentKey
  readonly background?: PageBackground
  readonly extendedBackground?: PageBackground
  readonly dimensions?: PageDimensions
  /**
   * Where some have scales of their own; an empty list once the page was seen to have none. Who measures right after opening
   * the document needs them at once. The `drawings` that earlier versions stored can't be told apart.
   */
  readonly scaledDrawings?: PageDrawings | undefined
  /** In degrees: 0, 90, 180 or 270. */
  readonly rotation?: number
  /** In PDF points. */
  readonly cropBounds?: CropBounds
  readonly extendedCropBounds?: CropBounds
  /** Absent: the page lies in the document's own file, at its index. */
  readonly resourceReference?: PageResourceReference
  /** How far the server's markups of the page were fetched. */
  readonly cloudAnnotationsStatus?: string
  /** While and after the file's own markups are read. */
  readonly documentAnnotationsStatus?: 'inProgress' | 'done'
  readonly documentBuilderData?: DocumentBuilderData
  /** Shown below the page in a combined view. */
  readonly label?: string
}

/** A page as the document's own file describes it. */
export interface FilePage {
  readonly dimensions: PageDimensions
  readonly calibrations?: MeasurementScale | null
  readonly drawings?: PageDrawings
}

/** Leaves room between two pages for others, so that inserting one changes no other. */
export const PAGE_ORDER_STEP = 1024

export const getPageOrder = ({ order, index }: Pick<PageRecord, 'order' | 'index'>): number =>
  order ?? index * PAGE_ORDER_STEP

type Placed = Pick<PageRecord, 'id' | 'order' | 'index'>

/** Everybody, and the server, sees pages that share a place in the same order. */
export const byPageOrder = (a: Placed, b: Placed): number => getPageOrder(a) - getPageOrder(b) || (a.id < b.id ? -1 : 1)

/** The pages in this very order: where they say another one, all get new places. */
export function withRisingOrders(pages: readonly PageRecord[]): readonly PageRecord[] {
  const isRising = pages.every((page, index) => byPageOrder(pages[index - 1] ?? page, page) < 0 || index === 0)
  return isRising ? pages : pages.map((page, index) => ({ ...page, order: index * PAGE_ORDER_STEP }))
}

/** A new page that looks like the given one; what it shows must still be said, and its markups are still to be read. */
export function copyPageRecord(page: Omit<PageRecord, 'id'>, overrides: Partial<PageRecord>): PageRecord {
  const { resourceReference, cloudAnnotationsStatus, documentAnnotationsStatus, ...rest } = page
  return { ...rest, id: newId(), revision: 1, ...overrides }
}

/** The neighbours of a place; none before the first page and behind the last. */
export interface PageGap {
  readonly previous?: PageRecord | null | undefined
  readonly next?: PageRecord | null | undefined
}

/** So many pages between two others, evenly spread; beyond the first and the last at the usual distance. */
export function ordersBetween({ previous, next }: PageGap, count = 1): number[] {
  const step = previous && next ? (getPageOrder(next) - getPageOrder(previous)) / (count + 1) : PAGE_ORDER_STEP
  const start = previous ? getPageOrder(previous) : next ? getPageOrder(next) - step * (count + 1) : -step
  return Array.from({ length: count }, (_, index) => start + step * (index + 1))
}

/** Each half of a half is smaller, until there is nothing left between two pages. */
export function isRoomBetween({ previous, next }: PageGap, orders: readonly number[]): boolean {
  const all = [...(previous ? [getPageOrder(previous)] : []), ...orders, ...(next ? [getPageOrder(next)] : [])]
  return all.every((order, index) => index === 0 || order > (all[index - 1] ?? order))
}

// ---- the server's form ----

interface PageBackgroundApiRecord {
  /** Eight digits, alpha first. */
  readonly color?: string | null
  /** In degrees. */
  readonly rotation?: number | null
  readonly standardTemplate?: string | null
}

export interface PageApiRecord {
  readonly id: string
  readonly pageId?: string
  /** The page's order, not its position. */
  readonly index?: number | null
  readonly resourceId?: string | null
  readonly resourcePageNo?: number | null
  readonly cropBounds: CropBounds
  readonly rotation: number
  readonly background?: PageBackgroundApiRecord | null | undefined
  readonly extendedBackground?: PageBackgroundApiRecord | null | undefined
  readonly extendedCropBounds?: CropBounds | null | undefined
  /** Absent where the page's units are points. */
  readonly pointsPerUnit?: number | null | undefined
  readonly revision?: number
}

function checkResourcePageNumber(pageNumber: unknown, isSending = false): number {
  if (typeof pageNumber === 'number' && pageNumber > 0) return pageNumber
  console.error(`${isSending ? 'sending' : 'received'} invalid resource reference page number ${pageNumber}`)
  return 1
}

export function backgroundFromApi(background: PageBackgroundApiRecord | null | undefined): PageBackground | undefined {
  if (!background) return undefined
  const { color, rotation, standardTemplate } = background
  return {
    turns: degreesToQuarterTurns(rotation ?? 0),
    color: argbToRgbHex(color ?? '') ?? '#ffffff',
    opacity: argbAlpha(color ?? ''),
    standardTemplate: isStandardTemplate(standardTemplate) ? standardTemplate : null,
  }
}

export function backgroundToApi(background: PageBackground | null | undefined): PageBackgroundApiRecord | undefined {
  if (!background) return undefined
  const { color = 'none', opacity = 1, turns = 0, standardTemplate } = background
  return {
    color: toArgbHex(color, opacity),
    rotation: quarterTurnsToDegrees(turns),
    standardTemplate: standardTemplate === 'Blank' ? null : (standardTemplate ?? null),
  }
}

export const pageFromApi =
  (documentKey: DocumentKey) =>
  (apiPage: PageApiRecord, position: number): PageRecord => {
    const { id, index, revision, rotation, cropBounds, pointsPerUnit, resourceId } = apiPage
    const extendedCropBounds = apiPage.extendedCropBounds ?? undefined
    return {
      id,
      index: position,
      order: index ?? position * PAGE_ORDER_STEP,
      revision,
      documentKey,
      background: backgroundFromApi(apiPage.background),
      extendedBackground: backgroundFromApi(apiPage.extendedBackground),
      dimensions: computePageDimensions({ rotation, cropBounds, extendedCropBounds, pointsPerUnit }),
      rotation,
      cropBounds,
      extendedCropBounds,
      resourceReference: {
        id: resourceId ?? documentKey.documentId,
        pageNumber: checkResourcePageNumber(apiPage.resourcePageNo),
      },
    }
  }

/** How a page lies, for the pages whose record says more of it than their file. */
export const pageGeometryFields = (dimensions: PageDimensions) => ({
  dimensions,
  rotation: quarterTurnsToDegrees(dimensions.turns),
  cropBounds: cropBoundsOf(dimensions),
  extendedCropBounds: undefined,
  extendedBackground: undefined,
})

function cropBoundsOf({ crop, turns, width, height }: PageDimensions): CropBounds {
  if (crop) return [crop.left, crop.top, crop.right, crop.bottom]
  // Pages that earlier versions stored know their size only.
  return turns % 2 === 0 ? [0, height, width, 0] : [0, width, height, 0]
}

export function pageToApi(page: PageRecord, documentId: string): PageApiRecord {
  const { id, index, dimensions, resourceReference } = page
  UnexpectedError.assert(dimensions, 'page dimensions not found', { id, documentId })
  return {
    id,
    pageId: id,
    index: getPageOrder(page),
    resourceId: resourceReference?.id ?? documentId,
    resourcePageNo: checkResourcePageNumber(resourceReference?.pageNumber ?? index + 1, true),
    cropBounds: page.cropBounds ?? cropBoundsOf(dimensions),
    rotation: page.rotation ?? quarterTurnsToDegrees(dimensions.turns),
    background: backgroundToApi(page.background),
    extendedBackground: backgroundToApi(page.extendedBackground),
    extendedCropBounds: page.extendedCropBounds,
    pointsPerUnit: dimensions.pointsPerUnit,
  }
}
