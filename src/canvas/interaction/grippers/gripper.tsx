import { type CSSProperties, type ReactNode, type PointerEvent as ReactPointerEvent, useRef } from 'react'
import { vectorAngle } from '@/core/geometry/angles'
import type { ClientPoint } from '@/core/geometry/points'
import { rectCenter } from '@/core/geometry/rectangles'
import { isWebKit } from '@/core/platform/platform'
import { cx } from '@/ui/style/class-names'
import type { DisplayPoint } from './frame-layout'

/** Screen pixels: fingers need more room than the mark takes. Mice often press what lies beside it. */
export const targetSize = () => (matchMedia('(pointer: coarse)').matches ? 34 : 20)

const ORIGIN: DisplayPoint = { x: 0, y: 0 }

const SHADOW = { filter: 'drop-shadow(0 0.5px 2px rgb(0 0 0 / 0.67))' }
/** WebKit draws no shadow inside an SVG element. */
const WEBKIT_EDGE = { stroke: 'rgb(0 0 0 / 0.4)', strokeWidth: 1 }

export interface GripperProps {
  readonly label: string
  /** Where it belongs on the displayed page */
  readonly point: DisplayPoint
  /** Screen pixels for a unit of the page */
  readonly scale: number
  /** In screen pixels from there */
  readonly offset?: DisplayPoint | undefined
  /** The direction of its width */
  readonly along?: DisplayPoint | undefined
  readonly width: number
  readonly height?: number | undefined
  /** Of the corners; by default they are as round as they can be. */
  readonly radius?: number | undefined
  readonly touchSize?: number | undefined
  /** Moves what can be touched away from the mark, in screen pixels. */
  readonly touchOffset?: DisplayPoint | undefined
  /** Without a line, a shadow sets it off from the page. */
  readonly stroke?: string | undefined
  readonly fill?: string | undefined
  /** An unused gripper stays, unseen: it fades out, and keeps the pointer that has pressed it. */
  readonly isInactive?: boolean | undefined
  readonly isFading?: boolean | undefined
  readonly cursor?: CSSProperties['cursor']
  readonly onPress?: ((event: PointerEvent, center: ClientPoint) => void) | undefined
  readonly onRelease?: ((event: PointerEvent) => void) | undefined
  /** An icon, drawn around the middle */
  readonly children?: ReactNode
}

const degrees = (direction: DisplayPoint) => (vectorAngle(direction) * 180) / Math.PI

/**
 * Browsers click once more where a finger was lifted, at whatever lies there by then: "Confirm" would press the bar of the
 * selection that it makes. The handle itself is gone by that time, so only its own listener still hears the finger.
 */
function keepFromClicking({ pointerType, currentTarget }: ReactPointerEvent<SVGGElement>): void {
  if (pointerType !== 'touch') return
  currentTarget.addEventListener('touchend', (event) => event.preventDefault(), { once: true, passive: false })
}

/** A handle of the same size at every zoom */
export function Gripper({
  label,
  point,
  scale,
  offset = ORIGIN,
  along,
  width,
  height = width,
  radius = Math.min(width, height) / 2,
  touchSize = targetSize(),
  touchOffset = ORIGIN,
  stroke,
  fill = 'white',
  isInactive = false,
  isFading = false,
  cursor = 'pointer',
  onPress,
  onRelease,
  children,
}: GripperProps) {
  const isPressed = useRef(false)
  const [hitWidth, hitHeight] = [Math.max(width, touchSize), Math.max(height, touchSize)]
  const press = (event: ReactPointerEvent<SVGGElement>) => {
    // Neither the frame below nor the tool may begin anything with it.
    event.stopPropagation()
    keepFromClicking(event)
    // With a second finger, the hand zooms.
    const isSecondFinger = event.pointerType === 'touch' && !event.isPrimary
    if (event.button !== 0 || isSecondFinger) return
    event.currentTarget.setPointerCapture(event.pointerId)
    isPressed.current = true
    window.addEventListener('pointerdown', () => (isPressed.current = false), { capture: true, once: true })
    // What fingers may touch reaches further out than what is seen.
    const shown = event.pointerType === 'mouse' && event.currentTarget.querySelector('rect')
    onPress?.(event.nativeEvent, rectCenter((shown || event.currentTarget).getBoundingClientRect()))
  }
  return (
    <g transform={`translate(${point.x} ${point.y}) scale(${1 / scale})`}>
      {/* biome-ignore lint/a11y/useSemanticElements: SVG has no buttons. */}
      <g
        data-gripper
        role="button"
        aria-label={label}
        aria-hidden={isInactive}
        className={cx(
          'group/gripper',
          isFading &&
            (isInactive
              ? 'transition-[opacity,transform] delay-100 duration-150'
              : 'transition-[opacity,transform] duration-150'),
        )}
        style={{
          cursor,
          opacity: isInactive ? 0 : 1,
          pointerEvents: isInactive ? 'none' : undefined,
          transform: `translate(${offset.x}px, ${offset.y}px)`,
        }}
        onPointerDown={press}
        // The text that is being written keeps the keys: a button beside it decides what becomes of the words.
        onMouseDown={(event) => event.preventDefault()}
        onPointerUp={(event) => {
          if (isPressed.current) onRelease?.(event.nativeEvent)
          isPressed.current = false
        }}
      >
        <g className="transition-transform duration-100 group-hover/gripper:scale-110">
          <rect
            x={-width / 2}
            y={-height / 2}
            width={width}
            height={height}
            rx={radius}
            fill={fill}
            stroke={stroke}
            strokeWidth={1.5}
            transform={along && `rotate(${degrees(along)})`}
            style={stroke ? undefined : isWebKit() ? WEBKIT_EDGE : SHADOW}
          />
          {children}
        </g>
        <rect
          x={-hitWidth / 2}
          y={-hitHeight / 2}
          width={hitWidth}
          height={hitHeight}
          fill="transparent"
          className="pointer-fine:in-data-drawing:pointer-events-none"
          transform={`translate(${touchOffset.x} ${touchOffset.y}) rotate(${along ? degrees(along) : 0})`}
        />
      </g>
    </g>
  )
}
