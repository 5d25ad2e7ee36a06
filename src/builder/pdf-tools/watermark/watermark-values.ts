import type { WatermarkRotation } from '@/core/geometry/stamp-placement'
import type { FontVariant } from '@/pdf-worker/contract'
import { ALL_PAGES, type PageRange } from '../form-fields/page-range'

export interface WatermarkValues {
  readonly mode: 'text' | 'image'
  readonly text: string
  readonly imageFile: File | null
  readonly fontFamily: string
  readonly fontSize: number
  readonly bold: boolean
  readonly italic: boolean
  readonly underline: boolean
  readonly color: string
  /** From 0.1 to 1 */
  readonly opacity: number
  readonly position: string
  readonly rotation: WatermarkRotation
  /** Degrees */
  readonly customRotation: number
  readonly placement: 'above' | 'below'
  readonly scaleToPage: boolean
  /** Of the page's width */
  readonly scalePercent: number
  readonly mosaic: boolean
  readonly pageRange: PageRange
}

export const WATERMARK_DEFAULTS: WatermarkValues = {
  mode: 'text',
  text: '',
  imageFile: null,
  fontFamily: 'Noto Sans',
  fontSize: 32,
  bold: false,
  italic: false,
  underline: false,
  color: '#FF0000',
  opacity: 0.5,
  position: 'center-center',
  rotation: 'none',
  customRotation: 45,
  placement: 'above',
  scaleToPage: false,
  scalePercent: 50,
  mosaic: false,
  pageRange: ALL_PAGES,
}

export function variantOf({ bold, italic }: Pick<WatermarkValues, 'bold' | 'italic'>): FontVariant {
  if (bold) return italic ? 'boldItalic' : 'bold'
  return italic ? 'italic' : 'regular'
}
