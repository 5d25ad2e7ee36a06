import type { SVGProps } from 'react'

export interface OneDriveIconProps extends SVGProps<SVGSVGElement> {
  isDarkMode?: boolean
  /** "active" for what is selected, "inactive" for what can't be used now; anything else shows the brand's colours. */
  status?: string
}

// Back to front: top arch, left lobe, right lobe, bottom band.
const SHAPES = [
  'M9.3 5.2 6.2 7 3.8 4.9A4.4 4.4 0 0 1 10.3 4z',
  'M6.2 7.3 4 4.9A3.8 3.8 0 0 0 .9 10.8l3 .6 4.8-2.9z',
  'M10 4.6A3.6 3.6 0 0 1 13.1 6.9L15 9.3 13.6 12 8 9.2 6.2 7.2z',
  'm8.3 8.5 4.8 3.8a3 3 0 0 1-1 .2H3.8a3.8 3.8 0 0 1-2.8-1.5z',
]

const FILLS = {
  brand: ['#0364B8', '#0F78D4', '#1490DF', '#28A8EA'],
  active: ['#DEDEE1', '#F1F1F1', '#F9F9F9', '#ffffff'],
  inactive: ['#D4D4D8', '#DEDEDE', 'rgb(219,219,219)', '#E8E8E8'],
  inactiveDark: ['#333A47', '#434B5B', '#343A46', '#4C5467'],
}

function fillsFor(status: string, isDarkMode: boolean) {
  if (status === 'active') return FILLS.active
  if (status === 'inactive') return isDarkMode ? FILLS.inactiveDark : FILLS.inactive
  return FILLS.brand
}

export function OneDriveIcon({ isDarkMode = false, status = 'default', ...rest }: OneDriveIconProps) {
  const fills = fillsFor(status, isDarkMode)
  return (
    <svg width={16} viewBox="0 0 16 16" fill="none" aria-hidden {...rest}>
      {SHAPES.map((path, index) => (
        <path key={path} d={path} fill={fills[index]} />
      ))}
    </svg>
  )
}
