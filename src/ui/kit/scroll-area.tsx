/*
 * Dresses Radix's scroll area and adds two ways to show that more content lies beyond an edge.
 * `GradientViewport` measures itself on scroll and resize and writes the result into CSS
 * variables, from which a mask or a coloured overlay takes its stops, so scrolling renders nothing
 * again. `Navigable` puts such a viewport between two arrows; the overflow hook watches the
 * viewport and tells each arrow whether there is anything left on its side.
 */
import { ScrollArea as Primitive } from 'radix-ui'
import { type ComponentProps, type CSSProperties, type ReactNode, type RefObject, type UIEvent, useRef } from 'react'
import { useResizeObserverRef, useScrollOverflow } from '@/core/hooks/elements'
import { useMergedRefs } from '@/core/hooks/refs'
import { cx } from '../style/class-names'

function Viewport({ className, ...rest }: ComponentProps<typeof Primitive.Viewport>) {
  return <Primitive.Viewport data-scroll-area-viewport className={cx('size-full', className)} {...rest} />
}
Viewport.displayName = 'Viewport'

/** The grip is larger than what is drawn, so that a thin bar can be caught. */
const GRIP =
  "before:absolute before:top-1/2 before:left-1/2 before:size-full before:min-h-6 before:min-w-6 before:-translate-1/2 before:content-['']"

/**
 * A given `className` replaces the whole default look, colour and rounding included. `relative`
 * stays in any case, as the grip is placed against the thumb.
 */
function ScrollbarThumb({
  className = 'rounded-full bg-shade-400 transition-colors hover:bg-shade-500',
  ...rest
}: ComponentProps<typeof Primitive.Thumb>) {
  return (
    <Primitive.Thumb data-scroll-area-scrollbar-thumb className={cx('relative flex-1', GRIP, className)} {...rest} />
  )
}
ScrollbarThumb.displayName = 'ScrollbarThumb'

function Scrollbar({
  orientation = 'vertical',
  className,
  children = <ScrollbarThumb />,
  ...rest
}: ComponentProps<typeof Primitive.Scrollbar>) {
  // The flex direction runs across the bar, so the thumb's `flex-1` fills the thickness and leaves
  // the length to Radix. At a root font of 16px, a bar of 8px less 1px padding on both sides gives
  // a thumb of 6px.
  return (
    <Primitive.Scrollbar
      data-scroll-area-scrollbar
      orientation={orientation}
      className={cx('flex touch-none select-none p-px', orientation === 'vertical' ? 'w-2' : 'h-2 flex-col', className)}
      {...rest}
    >
      {children}
    </Primitive.Scrollbar>
  )
}
Scrollbar.displayName = 'Scrollbar'

const GRADIENT_VARIABLES = ['--gradient-top-percent', '--gradient-bottom-percent'] as const

/** How far the edges fade: not at all where the content ends, fully where `sizePx` or more of it lies beyond. */
function gradientPercents(
  { scrollTop, clientHeight, scrollHeight }: Pick<Element, 'scrollTop' | 'clientHeight' | 'scrollHeight'>,
  sizePx: number,
): readonly [top: string, bottom: string] {
  const percentOf = (distance: number) => (Math.min(distance, sizePx) / clientHeight) * 100
  // With 200px in view of 500px, scrolled by 10px and a `sizePx` of 20, the top fade ends at 10 /
  // 200 = 5.0%. Below lie 500 - 200 - 10 = 290px, capped to 20px, so the bottom fade starts at 100
  // - 10 = 90.0%.
  const below = scrollHeight - clientHeight - scrollTop
  return [`${percentOf(scrollTop).toFixed(1)}%`, `${(100 - percentOf(below)).toFixed(1)}%`]
}

/**
 * The fallbacks of 0% and 100% leave no room for a fade, so nothing is shaded until the first
 * measurement. Stops run from top to bottom only; content that overflows just sideways gets no
 * fade.
 */
const edges = (outside: string, inside: string) =>
  `linear-gradient(to bottom, ${outside}, ${inside} var(--gradient-top-percent, 0%), ${inside} var(--gradient-bottom-percent, 100%), ${outside})`

interface GradientViewportProps extends ComponentProps<typeof Primitive.Viewport> {
  gradientSizePx?: number
  /** With both colours, the edges are shaded; without them, the content fades out. */
  gradientColorFrom?: string
  gradientColorTo?: string
}

function GradientViewport({
  gradientSizePx = 20,
  gradientColorFrom,
  gradientColorTo,
  className,
  style,
  onScroll,
  ref,
  ...rest
}: GradientViewportProps) {
  const viewport = useRef<HTMLDivElement>(null)
  const overlay = useRef<HTMLDivElement>(null)
  const hasColors = Boolean(gradientColorFrom && gradientColorTo)

  // The overlay is a sibling of the viewport and can't inherit its variables, so both get them;
  // without colours there is no overlay to write to. React leaves the variables in place on later
  // renders, as they aren't part of the `style` it was given.
  function updateEdges() {
    if (!viewport.current) return
    const percents = gradientPercents(viewport.current, gradientSizePx)
    for (const element of [viewport.current, overlay.current]) {
      GRADIENT_VARIABLES.forEach((name, index) => {
        element?.style.setProperty(name, percents[index] ?? '')
      })
    }
  }
  const mask = hasColors ? undefined : edges('transparent', 'black')
  const colors = { '--gradient-color-from': gradientColorFrom, '--gradient-color-to': gradientColorTo }
  // The overlay stands beside the viewport, since inside it would scroll away with the content,
  // and it lets the pointer through. A `maskImage` in the caller's `style` replaces the fade.
  return (
    <>
      <Primitive.Viewport
        data-scroll-area-gradient-viewport
        data-gradient-viewport
        ref={useMergedRefs(viewport, useResizeObserverRef<HTMLDivElement>(updateEdges), ref)}
        className={cx('size-full', className)}
        style={{ maskImage: mask, ...style }}
        onScroll={(event: UIEvent<HTMLDivElement>) => {
          // The caller's `onScroll` is taken out of the props and called here; left in `rest`, it
          // would replace this handler and the edges would stand still.
          updateEdges()
          onScroll?.(event)
        }}
        {...rest}
      />
      {hasColors && (
        <div
          ref={overlay}
          className="pointer-events-none absolute inset-0"
          style={{
            ...(colors as CSSProperties),
            backgroundImage: edges('var(--gradient-color-from)', 'var(--gradient-color-to)'),
          }}
        />
      )}
    </>
  )
}
GradientViewport.displayName = 'GradientViewport'

const SCROLL_STEP = 58

interface ScrollControlProps {
  size?: number | undefined
  isActive: boolean
  scrollBy: (options: ScrollToOptions) => void
  horizontal?: boolean
  /** The control at the start: it leads back. */
  scrollBefore?: boolean
  /** Shows a line where there is nothing to scroll to, outside the area. */
  forceScrollIndicators?: boolean
  muted?: boolean
}

/** Turns of the drawing, which points up. */
const turnOf = (horizontal: boolean, scrollBefore: boolean) =>
  horizontal ? (scrollBefore ? 270 : 90) : scrollBefore ? 0 : 180

/** An arrow beside a scrolling area, there while more lies beyond. */
function ScrollControl({
  size,
  isActive,
  scrollBy,
  horizontal = false,
  scrollBefore = false,
  forceScrollIndicators = false,
  muted = false,
}: ScrollControlProps) {
  const edge = horizontal ? (scrollBefore ? 'left' : 'right') : scrollBefore ? 'top' : 'bottom'
  // Without a size the control is stretched between both sides of the area; with one, it sits at
  // the left or top.
  const across = horizontal ? { top: 0, bottom: size ? undefined : 0 } : { left: 0, right: size ? undefined : 0 }
  const distance = scrollBefore ? -SCROLL_STEP : SCROLL_STEP
  const isVisible = isActive || forceScrollIndicators
  // Only the drawing of an active control takes the pointer, so a line that is merely forced into
  // view can't be pressed. The transparent `rect` makes the space around the thin arrow part of
  // the target. Each press scrolls one step, at pointer down.
  return (
    <div
      className={cx(
        'pointer-events-none absolute flex items-center justify-center transition-opacity',
        isActive ? 'z-10 text-fore-100 opacity-100' : 'z-0 text-fore-200',
        !isVisible && 'opacity-0',
      )}
      style={{ width: size, height: size, ...across, [edge]: forceScrollIndicators ? -16 : 0 }}
    >
      <svg
        viewBox="0 -20 52 10"
        fill="none"
        stroke="currentColor"
        strokeLinecap="round"
        strokeLinejoin="round"
        strokeWidth={isActive ? 1 : 1.5}
        aria-hidden
        className={cx('w-full', isActive && 'pointer-events-auto cursor-pointer', muted && 'opacity-50')}
        style={{ transform: `rotate(${turnOf(horizontal, scrollBefore)}deg)` }}
        onPointerDown={() => scrollBy({ behavior: 'smooth', [horizontal ? 'left' : 'top']: distance })}
      >
        <rect x={0} y={-20} width={52} height={10} fill="transparent" stroke="none" />
        <path
          className="transition-[d] duration-200"
          style={{ d: `path('${isActive ? 'M20 -14 L26 -19 L32 -14' : 'M14 -19 L26 -19 L38 -19'}')` } as CSSProperties}
        />
      </svg>
    </div>
  )
}
ScrollControl.displayName = 'ScrollControl'

interface NavigableProps extends Omit<ComponentProps<'div'>, 'ref'> {
  horizontal?: boolean
  /** Size of the controls in pixels */
  size?: number
  forceScrollIndicators?: boolean
  muted?: boolean
  children?: ReactNode
  ref?: RefObject<HTMLDivElement | null>
}

/** Without a bar, the area would keep still under a finger and the wheel. */
const ALONG_ROW: CSSProperties = { overflowX: 'scroll', overflowY: 'hidden' }
/** As high as the room that is left: a share of a height that follows from the content would be all of the content's. */
const ALONG_COLUMN: CSSProperties = { overflowX: 'hidden', overflowY: 'scroll', height: 'auto' }

/** Scrolls by arrows at both ends, for toolbars without room for a bar. */
function Navigable({
  horizontal = false,
  size,
  forceScrollIndicators = false,
  muted = false,
  className,
  children,
  ref,
  ...rest
}: NavigableProps) {
  const [overflowRef, { state, scrollBy }] = useScrollOverflow<HTMLDivElement>(horizontal ? 'horizontal' : 'vertical')
  const control = { size, scrollBy, horizontal, forceScrollIndicators, muted }
  // `rest` goes to this outer frame, but `ref` to the viewport that scrolls. The arrows stand
  // outside the Radix root, whose `overflow-hidden` would cut off lines placed 16px beyond the
  // edge. Radix sets `display: table` inline on the viewport's inner div, which only an important
  // class can override.
  return (
    <div className={cx('relative flex', horizontal ? 'min-w-0' : 'flex-col', className)} {...rest}>
      <ScrollControl {...control} scrollBefore isActive={state.before} />
      <Primitive.Root className={cx('flex flex-1 overflow-hidden', horizontal ? 'min-w-0' : 'min-h-0')}>
        <GradientViewport
          ref={useMergedRefs(overflowRef, ref)}
          data-scroll-sensor="true"
          className="[&>div]:!block"
          style={horizontal ? ALONG_ROW : ALONG_COLUMN}
        >
          {children}
        </GradientViewport>
      </Primitive.Root>
      <ScrollControl {...control} isActive={state.after} />
    </div>
  )
}
Navigable.displayName = 'ScrollArea.Navigable'

/**
 * `Navigable` brings its own Radix root. The other parts read Radix's context and have to stand
 * inside `Root`, a thumb also inside a `Scrollbar`.
 */
export const ScrollArea = {
  Root: Primitive.Root,
  Viewport,
  Scrollbar,
  ScrollbarThumb,
  Corner: Primitive.Corner,
  GradientViewport,
  Navigable,
}
