import { getUserSetting } from '@/account/settings'
import type { RootState } from '@/core/store/root-state'
import {
  findPageSizeByDimensions,
  getPageSize,
  type PageOrientation,
  type PageSize,
} from '@/documents/store/page-sizes'

/** The papers by their names, as the settings keep them */
export const PAPER_COLORS = {
  white: '#FFFFFF',
  lightGrey: '#F1F1F1',
  darkGrey: '#CACBCE',
  charcoal: '#212730',
  black: '#000000',
  beige: '#FFFCEE',
  vintagePaper: '#FFF6E4',
  butterPaper: '#F9E6C2',
  brownBag: '#C2A578',
} as const
export type PaperColor = keyof typeof PAPER_COLORS

export const isPaperColor = (color: string): color is PaperColor => Object.hasOwn(PAPER_COLORS, color)
/** A user's own colour is its number already. */
export const paperColorHex = (color: string): string => (isPaperColor(color) ? PAPER_COLORS[color] : color)

/** What a new document is going to be */
export interface DocumentDraft {
  readonly title: string
  /** The name of a size, or "500x700" in points */
  readonly pageSize: string
  /** As typed */
  readonly pagesCount: string
  readonly orientation: PageOrientation
  /** A paper's name, or a colour of the user's own */
  readonly color: string
  /** The name of a page background, or "blank" */
  readonly grid: string
  /** The id of a template of the user's own, which has its own size and paper */
  readonly customTemplate: string | null
}

/** What the user can keep for the next document */
type DraftDefaults = Omit<DocumentDraft, 'title'>

export const defaultsOf = ({ title: _title, ...defaults }: DocumentDraft): DraftDefaults => defaults

/** Whoever measures in inches or feet has other paper. */
export const usualPageSize = (state: RootState): 'A4' | 'US Letter' =>
  ['mm', 'cm', 'm'].includes(getUserSetting('measurementUnit')(state)) ? 'A4' : 'US Letter'

export function startDraft(state: RootState): DocumentDraft {
  const { pageSize, orientation, ...defaults } = getUserSetting('documentSettings')(state)
  return {
    ...defaults,
    title: 'New document',
    pageSize: pageSize && toPageSize(pageSize) ? pageSize : usualPageSize(state),
    orientation: orientation === 'landscape' ? 'landscape' : 'portrait',
  }
}

export function toPageSize(size: string): PageSize | undefined {
  const [, width, height] = /^(\d+)x(\d+)$/.exec(size) ?? []
  return width && height ? { width: Number(width), height: Number(height) } : getPageSize(size)
}

/** As the form shows a page of this size: "842x595" is a lying A4. */
export function describePageSize(size: string): Pick<DocumentDraft, 'pageSize' | 'orientation'> {
  const { width = 0, height = 0 } = toPageSize(size) ?? {}
  const name = findPageSizeByDimensions(height, width) ?? findPageSizeByDimensions(width, height)
  return { pageSize: name ?? size, orientation: width > height ? 'landscape' : 'portrait' }
}

export const MOST_PAGES = 1000

export function validatePageCount(text: string): string | undefined {
  const count = Number(text)
  const isWhole = /^[1-9]\d*$/.test(text.trim())
  return isWhole && count <= MOST_PAGES ? undefined : `Between 1 and ${MOST_PAGES}`
}
