import { type ComponentType, type SVGProps, useId } from 'react'
import { ICON_DEFINITIONS, type IconDefinition } from './icon-definitions'

type LogoProps = SVGProps<SVGSVGElement>

const WIDTH = 16

const drawing =
  ({ path, viewBox }: IconDefinition) =>
  (props: LogoProps) => (
    <svg aria-hidden viewBox={viewBox} width={WIDTH} fill="currentColor" fillRule="evenodd" {...props}>
      <path d={path} />
    </svg>
  )

/** A ring in four colours that opens to the right, where a bar leads in */
function Google({ fill, ...rest }: LogoProps) {
  return (
    <svg aria-hidden viewBox="0 0 48 48" width={WIDTH} fill="none" strokeWidth={9} {...rest}>
      <path d="M36.4 13.2A16.5 16.5 0 0 0 9.7 15.7" stroke={fill ?? '#EA4335'} />
      <path d="M9.7 15.7a16.5 16.5 0 0 0 0 16.6" stroke={fill ?? '#FBBC05'} />
      <path d="M9.7 32.3a16.5 16.5 0 0 0 25.1 4" stroke={fill ?? '#34A853'} />
      <path d="M34.8 36.3A16.5 16.5 0 0 0 40.5 24H24" stroke={fill ?? '#4285F4'} />
    </svg>
  )
}

const PANES = ['M3 3h20v20H3z', 'M25 3h20v20H25z', 'M3 25h20v20H3z', 'M25 25h20v20H25z'].join('')

const Windows = (props: LogoProps) => (
  <svg aria-hidden viewBox="0 0 48 48" width={WIDTH} fill="#0F78D4" {...props}>
    <path d={PANES} />
  </svg>
)

/** Three blades around a disc */
function Chrome(props: LogoProps) {
  const id = useId()
  return (
    <svg aria-hidden viewBox="0 0 48 48" width={WIDTH} {...props}>
      <linearGradient id={id} x1="0" y1="0" x2="1" y2="1">
        <stop stopColor="#F14F43" />
        <stop offset="1" stopColor="#D93025" />
      </linearGradient>
      <path fill={`url(#${id})`} d="M24 24 4.9 13A22 22 0 0 1 43.1 13z" />
      <path fill="#FCC934" d="M24 24 43.1 13A22 22 0 0 1 24 46z" />
      <path fill="#1E8E3E" d="M24 24v22A22 22 0 0 1 4.9 13z" />
      <circle cx="24" cy="24" r="10.5" fill="#fff" />
      <circle cx="24" cy="24" r="8" fill="#1A73E8" />
    </svg>
  )
}

/** A wave that curls into itself */
function Edge(props: LogoProps) {
  const id = useId()
  return (
    <svg aria-hidden viewBox="0 0 48 48" width={WIDTH} {...props}>
      <linearGradient id={id} x1="0" y1="1" x2="1" y2="0">
        <stop stopColor="#0C59A4" />
        <stop offset="0.6" stopColor="#1B9DE2" />
        <stop offset="1" stopColor="#66D764" />
      </linearGradient>
      <path
        fill={`url(#${id})`}
        d="M2 23C3 11 13 2 25 2c12 0 21 8 21 18 0 7-6 11-12 11-4 0-6-1-6-3 0-1 2-2 2-6 0-4-4-7-9-7-6 0-10 4-10 10 0 9 8 17 19 20-2 1-4 1-6 1C11 46 1 36 2 23z"
      />
    </svg>
  )
}

/** The marks of platforms and browsers, each 16 pixels wide unless it is told otherwise */
export const PlatformIconSet = {
  Web: drawing(ICON_DEFINITIONS.web),
  Apple: drawing(ICON_DEFINITIONS.appleInc),
  Google,
  Windows,
  Android: drawing(ICON_DEFINITIONS.android),
  Microsoft: Windows,
  Chrome,
  Edge,
} as const satisfies Record<string, ComponentType<LogoProps>>

export const PLATFORM_ICON_BY_PLATFORM = {
  ios: PlatformIconSet.Apple,
  windows: PlatformIconSet.Windows,
  web: PlatformIconSet.Web,
  android: PlatformIconSet.Android,
} as const
