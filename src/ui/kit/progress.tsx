import { type ComponentProps, type ReactNode, type SVGProps, useEffect, useState } from 'react'
import { cx } from '../style/class-names'
import './progress.css'

export interface ProgressBarProps extends ComponentProps<'div'> {
  /** Percent */
  progress: number
}

export function ProgressBar({ progress, className, ...rest }: ProgressBarProps) {
  const percent = Math.min(100, Math.max(0, progress))
  return (
    <div
      role="progressbar"
      aria-label="Progress"
      aria-valuenow={Math.round(percent)}
      aria-valuemin={0}
      aria-valuemax={100}
      className={cx(
        'h-1 w-full overflow-hidden rounded-full bg-white forced-color-adjust-none dark:bg-shade-300',
        percent === 0 && 'opacity-0',
        className,
      )}
      {...rest}
    >
      <div
        className="h-full rounded-full bg-linear-to-r from-[#C647E6] to-[#4473F0] transition-transform duration-300 ease-out"
        style={{ transform: `translateX(${percent - 100}%)` }}
      />
    </div>
  )
}
ProgressBar.displayName = 'ProgressBar'

/** For work of unknown length. */
export function ProgressBarSkeleton({ className, ...rest }: ComponentProps<'div'>) {
  return (
    <div
      role="progressbar"
      aria-label="Progress"
      className={cx('h-1 min-w-8 overflow-hidden rounded-full bg-back-100 forced-color-adjust-none', className)}
      {...rest}
    >
      <div className="progress-slide h-full w-1/3 rounded-full bg-secondary-500" />
    </div>
  )
}
ProgressBarSkeleton.displayName = 'ProgressBarSkeleton'

interface ProgressRingProps extends SVGProps<SVGSVGElement> {
  /** From 0 to 1 */
  readonly progress: number
  /** Percent of the ring's size */
  readonly thickness: number
}

/** Fills with the work that is done. */
export const ProgressRing = ({ progress, thickness, className, ...rest }: ProgressRingProps) => (
  <svg viewBox="0 0 100 100" aria-hidden className={cx('-rotate-90 fill-none stroke-current', className)} {...rest}>
    <circle
      cx={50}
      cy={50}
      r={50 - thickness / 2}
      strokeWidth={thickness}
      pathLength={1}
      strokeDasharray={1}
      strokeDashoffset={1 - progress}
      className="transition-[stroke-dashoffset] duration-500"
    />
  </svg>
)

const RADIUS = 40
const CIRCUMFERENCE = 2 * Math.PI * RADIUS

export interface CountdownCircleProps extends SVGProps<SVGSVGElement> {
  maximumValue: number
  currentValue: number
}

/** Shows how much is left of a time that its owner counts down. */
export function CountdownCircle({ maximumValue, currentValue, className, ...rest }: CountdownCircleProps) {
  const ratio = maximumValue > 0 ? currentValue / maximumValue : 0
  const circle = { cx: 50, cy: 50, r: RADIUS, fill: 'none', stroke: 'currentColor', strokeWidth: 8 }
  return (
    <svg
      viewBox="0 0 100 100"
      role="img"
      aria-label={String(currentValue)}
      className={cx('size-[1.5em] shrink-0', className)}
      {...rest}
    >
      <circle {...circle} strokeOpacity={0.25} />
      <circle
        {...circle}
        strokeLinecap="round"
        strokeDasharray={CIRCUMFERENCE}
        strokeDashoffset={CIRCUMFERENCE * (1 - ratio)}
        // Round ends would leave a dot when nothing is left.
        visibility={ratio > 0 ? undefined : 'hidden'}
        transform="rotate(-90 50 50)"
      />
      <text
        x={50}
        y={50}
        textAnchor="middle"
        dominantBaseline="central"
        fill="currentColor"
        fontSize={36}
        fontWeight={600}
      >
        {currentValue}
      </text>
    </svg>
  )
}
CountdownCircle.displayName = 'CountdownCircle'

/** Keeps placeholders from flashing up for work that is quickly done. */
export function DelayedRender({ delay = 300, children }: { delay?: number; children?: ReactNode }) {
  const [isDue, setIsDue] = useState(false)
  useEffect(() => {
    if (isDue) return
    const timer = setTimeout(() => setIsDue(true), delay)
    return () => clearTimeout(timer)
  }, [delay, isDue])
  return isDue ? children : null
}
