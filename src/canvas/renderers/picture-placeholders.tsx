import { useId } from 'react'
import { useIsLater } from '@/core/hooks/timers'
import { OffScale } from '../viewport/off-scale'

/** They stand where the picture will: its upper left corner is the origin, and y runs down. */
interface PlaceholderProps {
  readonly width: number
  readonly height: number
  /** How much larger the picture is shown than it is, before the view's own zoom */
  readonly scale?: number
}

/** Pixels of the screen */
const ICON_SIZE = 22
/** A frame with a sun above mountains, 24 units wide */
const ICON = 'M3 4.5H21V19.5H3ZM3.5 17L9 11L13 15L16 12.5L20.5 17M15.5 8.5H15.6'

function PictureIcon({ width, height, scale = 1, color }: PlaceholderProps & { readonly color: string }) {
  const size = ICON_SIZE / (scale || 1)
  return (
    <g transform={`translate(${(width - size) / 2} ${(height - size) / 2})`}>
      <OffScale size={size} maxSize={Math.min(width, height) / 2}>
        <path
          d={ICON}
          transform={`scale(${size / 24})`}
          fill="none"
          stroke={color}
          strokeWidth={1.75}
          strokeLinecap="round"
          strokeLinejoin="round"
        />
      </OffScale>
    </g>
  )
}

/** Milliseconds; most pictures are there before anybody could read that they are coming. */
const DELAY = 100

/** A picture is on its way. */
export function WaitingPicture(props: PlaceholderProps) {
  const gradientId = useId()
  if (!useIsLater(DELAY)) return null
  const { width, height } = props
  return (
    <>
      <linearGradient id={gradientId} gradientTransform="rotate(-5)">
        <stop offset="0%" stopColor="oklch(70.4% 0.04 256.788)" />
        <stop offset="30%" stopColor="oklch(60.4% 0.046 257.417)" />
        <stop offset="70%" stopColor="oklch(60.4% 0.046 257.417)" />
        <stop offset="100%" stopColor="oklch(70.4% 0.04 256.788)" />
        <animate attributeName="x1" from="-100%" to="300%" dur="2.5s" repeatCount="indefinite" />
        <animate attributeName="x2" from="0%" to="400%" dur="2.5s" repeatCount="indefinite" />
      </linearGradient>
      <rect width={width} height={height} fill={`url(#${gradientId})`} fillOpacity={0.4} />
      <PictureIcon {...props} color="#626975" />
    </>
  )
}

const DANGER = '#C5221F'

/** Where a picture belongs that can't be shown, so that it can still be found and deleted */
export const MissingPicture = (props: PlaceholderProps) => (
  <>
    <rect
      width={props.width}
      height={props.height}
      fill="#878E97"
      fillOpacity={0.4}
      stroke={DANGER}
      vectorEffect="non-scaling-stroke"
    />
    <PictureIcon {...props} color={DANGER} />
  </>
)
