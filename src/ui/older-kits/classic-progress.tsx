/*
 * Draws progress as a bar, as a slice for use inside an svg, or as a pie that wraps such a slice.
 * The bar is scaled by a CSS transform, whereas the slice is a path worked out anew for each step.
 * `useSmoothValue` supplies those steps: an effect moves the shown value towards the given one,
 * frame by frame, and each new state draws the path again.
 */
import {
  type ComponentProps,
  type CSSProperties,
  createElement,
  type ElementType,
  type SVGProps,
  useEffect,
  useState,
} from 'react'
import { useLatestRef } from '@/core/hooks/values'
import { cx } from '../style/class-names'
import './classic-progress.css'

interface Range {
  min?: number | undefined
  max?: number | undefined
  value?: number | undefined
}

interface ClassicProgressBarProps extends Omit<ComponentProps<'div'>, keyof Range>, Range {
  thin?: boolean | undefined
  light?: boolean | undefined
  success?: boolean | undefined
  error?: boolean | undefined
  barStyle?: CSSProperties | undefined
  barClassName?: string | undefined
}

export function ClassicProgressBar({
  min = 0,
  max = 1,
  value = 0,
  thin = false,
  light = false,
  success = false,
  error = false,
  barStyle,
  barClassName,
  className,
  ...rest
}: ClassicProgressBarProps) {
  const looks = [light && 'light', success && 'success', error && 'error']
  const isComplete = value === max && !error
  return (
    <div
      role="progressbar"
      aria-label="Progress"
      aria-valuemin={min}
      aria-valuemax={max}
      aria-valuenow={value}
      className={cx('classic-progress', looks, thin && 'thin', className)}
      {...rest}
    >
      <div
        className={cx('classic-progress-bar', looks, isComplete && 'complete', barClassName)}
        style={{ transform: `scaleX(${value / (max - min)})`, ...barStyle }}
      />
    </div>
  )
}

interface SmoothOptions {
  /** The value between two others; a number by default */
  mapValue?: (from: number, to: number, progress: number) => number
  /**
   * Where the first drawing starts; by default at the value itself, so that nothing moves until it
   * changes.
   */
  initialValue?: number | undefined
  duration?: number | undefined
  easing?: (progress: number) => number
}

const between = (from: number, to: number, progress: number) => from + (to - from) * progress

/** Follows a value in small steps, one a frame. */
function useSmoothValue(value: number, options: SmoothOptions = {}): number {
  const { duration = 200, initialValue = value } = options
  const [shown, setShown] = useState(initialValue)
  // Read through a ref, because as dependencies the options, new at each render, and `shown`, new
  // at each frame, would restart the animation over and over.
  const latest = useLatestRef({ options, shown })
  useEffect(() => {
    const { mapValue = between, easing = (progress: number) => progress } = latest.current.options
    // Starts from what is shown now, so a change in mid-course goes on without a jump.
    const from = latest.current.shown
    if (from === value) return
    if (duration <= 0) return setShown(value)
    let start: number | undefined
    let frame = requestAnimationFrame(function step(now) {
      start ??= now
      const progress = Math.min(1, (now - start) / duration)
      // The last step sets the value itself, so neither easing nor rounding can leave it slightly
      // off.
      setShown(progress < 1 ? mapValue(from, value, easing(progress)) : value)
      if (progress < 1) frame = requestAnimationFrame(step)
    })
    // `frame` is replaced at each step, so this cancels the one that is pending.
    return () => cancelAnimationFrame(frame)
  }, [value, duration, latest])
  return shown
}

/** A whole circle would begin where it ends, and so draw nothing. */
const NEARLY_ALL = 0.9999

function slicePath(size: number, ratio: number): string {
  const angle = Math.min(ratio, NEARLY_ALL) * 2 * Math.PI
  // The y axis points down, so the top is at -size. At size 1 a quarter gives about (1, 0) and
  // three quarters about (-1, 0). A negative x means more than half a turn, for which the arc
  // needs its large flag.
  const [x, y] = [size * Math.sin(angle), -size * Math.cos(angle)]
  return `M0,-${size} A${size},${size} 0 ${x < 0 ? 1 : 0},1 ${x},${y} L0,0 Z`
}

interface ArcProps extends Omit<SVGProps<SVGPathElement>, 'ref'> {
  /** Radius */
  size: number
  /** From 0 to 1, clockwise from the top */
  ratio: number
  animationDuration?: number | undefined
}

/**
 * Fast at first: half the time gives 0.875 of the way.
 */
const easeOut = (progress: number) => (progress - 1) ** 3 + 1

export function ClassicProgressArc({ size, ratio, animationDuration = 200, ...rest }: ArcProps) {
  // With no duration the ratio is used as it is, since the smoothed value would follow only after
  // an effect, one drawing late. The hook is called all the same, as hooks must be.
  const isAnimated = animationDuration !== 0
  // Starting near zero makes the slice grow when it first appears.
  const options = { duration: animationDuration, easing: easeOut, ...(isAnimated && { initialValue: 0.001 }) }
  const smooth = useSmoothValue(ratio, options)
  return <path d={slicePath(size, isAnimated ? smooth : ratio)} {...rest} />
}

interface ClassicProgressPieProps extends Omit<SVGProps<SVGSVGElement>, 'min' | 'max' | 'width' | 'ref'>, Range {
  /**
   * Left out, it is worked out from the range: 15 between 10 and 20 gives 0.5.
   */
  ratio?: number | undefined
  width?: number | undefined
  size?: number | undefined
  progressColor?: string | undefined
  strokeWidth?: number | undefined
  strokeClassName?: string | undefined
  progressStyle?: CSSProperties | undefined
  progressClassName?: string | undefined
  animationDuration?: number | undefined
  component?: ElementType | undefined
  success?: boolean | undefined
  error?: boolean | undefined
}

const TONES = { success: '#23a868', error: '#e6563d' }

/** A slice of a circle that grows. */
export function ClassicProgressPie({
  min = 0,
  max = 1,
  value = 0,
  ratio = (value - min) / (max - min),
  size = 16,
  width = size,
  color,
  progressColor,
  stroke,
  strokeWidth = 0,
  strokeClassName,
  progressStyle,
  progressClassName,
  animationDuration,
  component = 'svg',
  success = false,
  error = false,
  ...rest
}: ClassicProgressPieProps) {
  // In units of the view box, whose radius is 1. A stroke of 2 at width 16 gives 0.125: the ring
  // runs from 0.875 to 1, and the slice has size 0.875, so they meet without overlapping.
  const edge = strokeWidth / width
  const tone = error ? TONES.error : success ? TONES.success : undefined
  const props = { viewBox: '-1 -1 2 2', width, role: 'img', 'aria-label': `${Math.round(ratio * 100)} %`, ...rest }
  return createElement(
    component,
    props,
    strokeWidth > 0 && (
      <circle r={1 - edge / 2} strokeWidth={edge} stroke={stroke} fill="transparent" className={strokeClassName} />
    ),
    <ClassicProgressArc
      size={1 - edge}
      ratio={ratio}
      animationDuration={animationDuration}
      fill={color ?? progressColor ?? tone ?? 'white'}
      style={progressStyle}
      className={progressClassName}
    />,
  )
}
