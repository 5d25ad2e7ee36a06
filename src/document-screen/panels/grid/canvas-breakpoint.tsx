import { createContext, type ReactNode, useContext } from 'react'
import { UnexpectedError } from '@/core/errors'
import { BREAKPOINTS, type BreakpointName } from '@/core/platform/screen-breakpoints'

const NAMES = Object.keys(BREAKPOINTS) as BreakpointName[]

/** How many of the breakpoints are reached: whoever asks for one is drawn anew only when that changes. */
const ReachedContext = createContext<number | null>(null)

interface CanvasWidthProps {
  readonly width: number
  readonly children?: ReactNode
}

export const CanvasWidthProvider = ({ width, children }: CanvasWidthProps) => (
  <ReachedContext value={NAMES.filter((name) => width >= BREAKPOINTS[name]).length}>{children}</ReachedContext>
)

/** As for a window, but of the room that the panels leave for the pages */
export function useCanvasBreakpoint() {
  const reached = useContext(ReachedContext)
  if (reached === null) throw new UnexpectedError('useCanvasBreakpoint must be used within a <CanvasGrid> tree')
  const isCanvasBreakpointOrAbove = (name: BreakpointName) => NAMES.indexOf(name) < reached
  return { isCanvasBreakpointOrAbove, isCompact: !isCanvasBreakpointOrAbove('lg') }
}
