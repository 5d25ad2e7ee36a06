/*
 * Draws icons by name and spinners that wait a moment before they show. `render` is the entry for
 * other components: it takes a name, a component or nothing, which lets LegacyLoading stand
 * wherever an icon may. The loading variants share Spinner and differ in how they place it, and
 * LoadingContent also keeps its children on the page behind it.
 */
import { type ComponentProps, createElement, type ElementType, type ReactNode } from 'react'
import { ICONS_BY_NAME } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { Loading } from '../../kit/loading'
import { DelayedRender } from '../../kit/progress'
import { cx } from '../../style/class-names'

/** The names of this set for icons that all share */
const NAMES: Readonly<Record<string, string>> = {
  'new/sync': 'sync',
  'new/error': 'errorSymbol',
  'new/cancel': 'cross',
}

/** Pixels, for those who lay icons out */
const SIZES = { xs: 22, sm: 24, md: 30, lg: 36 } as const

export interface LegacyIconProps extends ComponentProps<'span'> {
  icon?: string | undefined
  /** A second name for `icon` */
  type?: string | undefined
  size?: keyof typeof SIZES | undefined
}

/**
 * The order of the parameters matters: `type` gets its default first, and `icon` then falls back
 * to it. The drawing is half as wide as the size says, so md, which is 30, gives 15.
 */
function Icon({ type = '', icon = type, size = 'md', className, ...rest }: LegacyIconProps) {
  // A name without an entry in NAMES is looked up as it stands. An unknown one leaves an empty
  // span that still carries data-icon.
  const definition = ICONS_BY_NAME[NAMES[icon] ?? icon]
  return (
    <span data-icon={icon} {...rest} className={cx('inline-block align-middle', className)}>
      {definition && <QlIcon icon={definition} width={SIZES[size] / 2} />}
    </span>
  )
}

export type IconSource = string | ElementType | null | undefined

/** An icon by its name, or whatever component stands for one */
function render(icon: IconSource, props: LegacyIconProps = {}): ReactNode {
  // An empty name counts as no icon, so not even the empty span is drawn.
  if (!icon) return null
  return typeof icon === 'string' ? <Icon {...props} icon={icon} /> : createElement(icon, props)
}

/**
 * `sizes` holds the undivided numbers: 30 for md, not the 15 of the drawing.
 */
export const LegacyIcon = Object.assign(Icon, { displayName: 'Icon', render, sizes: SIZES })

/** What is done before anybody looks needs no spinner. */
const SPINNER_DELAY_MS = 80

function Spinner({ delay = SPINNER_DELAY_MS, ...rest }: ComponentProps<typeof Loading> & { delay?: number }) {
  return (
    <DelayedRender delay={delay}>
      <Loading {...rest} />
    </DelayedRender>
  )
}

interface LoadingContentProps extends ComponentProps<'div'> {
  loading?: boolean | undefined
  /** Milliseconds before the spinner shows */
  loadingDelay?: number | undefined
}

/** Content that steps back behind a spinner */
function LoadingContent({ loading = false, loadingDelay = 0, children, ...rest }: LoadingContentProps) {
  // The children keep their place in the tree while loading, so they keep their state. Fading
  // doesn't stop presses; who needs that must disable the content. A loadingDelay can only
  // lengthen the wait: 0 gives 80 ms, 300 gives 300.
  return (
    <div {...rest} aria-busy={loading || undefined} style={{ position: 'relative', ...rest.style }}>
      <div style={{ opacity: loading ? 0.6 : 1, transition: 'opacity 0.2s ease-in-out' }}>{children}</div>
      {loading && (
        <Spinner delay={Math.max(loadingDelay, SPINNER_DELAY_MS)} className="absolute inset-0 m-auto size-fit" />
      )}
    </div>
  )
}

export const LegacyLoading = Object.assign(Spinner, {
  displayName: 'Loading',
  Absolute: ({ id, className, style }: Pick<ComponentProps<typeof Loading>, 'id' | 'className' | 'style'>) => (
    <Spinner {...{ id, style }} className={cx('absolute inset-0 m-auto size-fit', className)} />
  ),
  // Shows its icon and text at once, without the delay of the spinner.
  WithContent: ({ children = 'Loading...', ...rest }: ComponentProps<'div'>) => (
    <div {...rest}>
      <LegacyIcon icon="new/sync" /> {children}
    </div>
  ),
  BaseContent: LoadingContent,
  Content: LoadingContent,
})
