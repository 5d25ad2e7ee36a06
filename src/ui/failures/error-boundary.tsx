import { Component, type ComponentType, type ErrorInfo, type ReactNode, Suspense } from 'react'
import {
  isReleaseReplaced,
  lazyPart,
  reloadOldRelease,
  renewOldRelease,
  requestFailedParts,
  untilPartsCanBeFetched,
} from '@/core/async/load-part'
import { isModuleImportError } from '@/core/async/network-failures'
import { addBreadcrumb, reportBoundaryError, reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { isAppleSafari } from '@/core/platform/platform'
import { getLocalStorageItem, setLocalStorageItem } from '@/core/storage/local-storage'
import { ClosingFallback, type FallbackProps, FullFallback, SmallFallback } from './error-fallbacks'

const IMPORT_ERROR_KEY = 'moduleImportError'

/** A missing piece of the program is often a new release or a lost connection: only the second time is it a fault. */
function handleImportError(message: string, error: unknown, componentStack: string) {
  if (getLocalStorageItem(IMPORT_ERROR_KEY) === message && !isAppleSafari()) {
    const failure = new UnexpectedError('Got a module import error twice.').withCause(error)
    reportBoundaryError(failure, componentStack, { captureContext: { level: 'fatal' } })
  }
  addBreadcrumb({ level: 'log', message: `Module import error: ${message}` })
  setLocalStorageItem(IMPORT_ERROR_KEY, message)
}

function isPartMissing(error: unknown): error is { readonly message: string } {
  const message = (error as { message?: unknown } | null)?.message
  return typeof message === 'string' && isModuleImportError(message)
}

export function handleBoundaryError(error: unknown, componentStack: string, place?: string): void {
  reportError(error, { captureContext: { level: 'fatal', tags: { from: 'ErrorBoundary', place } } })
  if (isPartMissing(error)) {
    handleImportError(error.message, error, componentStack)
    return
  }
  const crash = new UnexpectedError('App crashed!  An ErrorBoundary caught an error.').withCause(error)
  reportBoundaryError(crash, componentStack, { captureContext: { level: 'fatal' } })
}

// It brings the icons along, which the first screen shows without.
const IconFallback = lazyPart(async () => (await import('./icon-fallback')).IconFallback)

const FALLBACKS: Record<string, ComponentType<FallbackProps>> = {
  none: () => null,
  closing: ClosingFallback,
  icon: IconFallback,
  small: SmallFallback,
}

export interface ErrorBoundaryProps {
  /** How much of the screen the fallback takes: all of it unless it says less */
  variant?: 'none' | 'closing' | 'icon' | 'small' | 'full'
  withoutRouter?: boolean
  /** Names the place in the report. */
  from?: string
  fallbackProps?: object
  children?: ReactNode
}

interface BoundaryState {
  readonly hasFailed: boolean
  /** Its code could not be fetched. */
  readonly isPartMissing: boolean
}

/** Catches what fails while its children are drawn, reports it and offers to try again. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, BoundaryState> {
  override state: BoundaryState = { hasFailed: false, isPartMissing: false }
  readonly waiting = new AbortController()

  static getDerivedStateFromError(error: unknown): BoundaryState {
    return { hasFailed: true, isPartMissing: isPartMissing(error) }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    handleBoundaryError(error, componentStack ?? '', this.props.from)
    if (!isPartMissing(error)) return
    if (this.props.variant === undefined) void reloadOldRelease()
    // A dialog closes by itself.
    if (this.props.variant !== 'closing') void this.retryLater()
  }

  /** What was lost on its way comes by itself once the connection is back. */
  async retryLater() {
    const { signal } = this.waiting
    await untilPartsCanBeFetched(signal).catch(() => undefined)
    if (signal.aborted || !this.state.hasFailed) return
    await renewOldRelease()
    if (!signal.aborted && this.state.hasFailed) this.resetError()
  }

  override componentWillUnmount() {
    this.waiting.abort()
  }

  resetError = () => {
    if (this.state.isPartMissing) requestFailedParts()
    this.setState({ hasFailed: false })
  }

  tryAgain = async () => {
    if (this.state.isPartMissing && (await isReleaseReplaced())) window.location.reload()
    else this.resetError()
  }

  override render() {
    const { variant = 'full', withoutRouter = false, fallbackProps, children } = this.props
    if (!this.state.hasFailed) return children
    const Fallback = FALLBACKS[variant] ?? FullFallback
    return (
      <Suspense>
        <Fallback
          // A dialog that closes has seen to a new release itself.
          resetError={variant === 'closing' ? this.resetError : this.tryAgain}
          withoutRouter={withoutRouter}
          isPartMissing={this.state.isPartMissing}
          {...fallbackProps}
        />
      </Suspense>
    )
  }
}

interface DialogBoundaryProps {
  /** Closes the dialog. */
  readonly onFail: () => void
  readonly children: ReactNode
}

/** Around a dialog: one that can't be drawn says so, and the screen below it stays. */
export const DialogBoundary = ({ onFail, children }: DialogBoundaryProps) => (
  <ErrorBoundary variant="closing" fallbackProps={{ onFail }}>
    <Suspense>{children}</Suspense>
  </ErrorBoundary>
)
