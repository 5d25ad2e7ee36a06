import type { CaptionPlacement, CaptionSectionVisibility } from '../records'

export const DEFAULT_MEASURE_STROKE_WIDTH = 1
export const DEFAULT_CAPTION_OPACITY = 1
/** Size of the letters at the width that measurements are drawn with by default. */
export const DEFAULT_CAPTION_FONT_SIZE = 9
export const DEFAULT_SEGMENT_CAPTION_DISPLAY = 'Visible'
export const DEFAULT_SEGMENT_CAPTION_PLACEMENT = 'Inline'
export const CAPTION_PLACEMENT_ABOVE = 'Above' satisfies CaptionPlacement

/** Which values a caption shows, as the server's records say it: the length is "totalLength" there. */
export interface CaptionComponentDisplay {
  readonly label?: boolean
  readonly totalLength?: boolean
  readonly area?: boolean
  readonly perimeter?: boolean
  readonly depth?: boolean
  readonly wallArea?: boolean
  readonly volume?: boolean
}

export const LENGTH_CAPTION_SECTIONS: CaptionComponentDisplay = {
  label: true,
  totalLength: true,
  area: false,
  volume: false,
  depth: false,
  wallArea: false,
}

export const AREA_CAPTION_SECTIONS: CaptionComponentDisplay = {
  label: true,
  area: true,
  perimeter: false,
  depth: false,
  wallArea: false,
  volume: false,
}

const VOLUME_CAPTION_SECTIONS: CaptionComponentDisplay = {
  label: true,
  volume: true,
  perimeter: false,
  area: false,
  wallArea: false,
  depth: false,
}

// Sections that are absent stay absent: captions read "absent" otherwise than "off".
export function toCaptionSectionVisibility({
  totalLength,
  ...sections
}: CaptionComponentDisplay): CaptionSectionVisibility {
  return totalLength === undefined ? sections : { ...sections, length: totalLength }
}

export function fromCaptionSectionVisibility({
  length,
  ...sections
}: CaptionSectionVisibility): CaptionComponentDisplay {
  return length === undefined ? sections : { ...sections, totalLength: length }
}

export const LENGTH_SECTION_VISIBILITY = toCaptionSectionVisibility(LENGTH_CAPTION_SECTIONS)
export const AREA_SECTION_VISIBILITY = toCaptionSectionVisibility(AREA_CAPTION_SECTIONS)
export const VOLUME_SECTION_VISIBILITY = toCaptionSectionVisibility(VOLUME_CAPTION_SECTIONS)
