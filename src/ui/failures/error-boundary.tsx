import { Component, type ComponentType, type ErrorInfo, lazy, type ReactNode, Suspense } from 'react'
import { isModuleImportError } from '@/core/async/network-failures'
import { addBreadcrumb, reportBoundaryError, reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { isAppleSafari } from '@/core/platform/platform'
import { getLocalStorageItem, setLocalStorageItem } from '@/core/storage/local-storage'
import { type FallbackProps, FullFallback, SmallFallback } from './error-fallbacks'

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

export function handleBoundaryError(error: unknown, componentStack: string, place?: string): void {
  reportError(error, { captureContext: { level: 'fatal', tags: { from: 'ErrorBoundary', place } } })
  const message = (error as { message?: unknown } | null)?.message
  if (typeof message === 'string' && isModuleImportError(message)) {
    handleImportError(message, error, componentStack)
    return
  }
  const crash = new UnexpectedError('App crashed!  An ErrorBoundary caught an error.').withCause(error)
  reportBoundaryError(crash, componentStack, { captureContext: { level: 'fatal' } })
}

// It brings the icons along, which the first screen shows without.
const IconFallback = lazy(async () => ({ default: (await import('./icon-fallback')).IconFallback }))

const FALLBACKS: Record<string, ComponentType<FallbackProps>> = { icon: IconFallback, small: SmallFallback }

export interface ErrorBoundaryProps {
  /** How much of the screen the fallback takes: all of it unless "small" or "icon" */
  variant?: 'icon' | 'small' | 'full'
  withoutRouter?: boolean
  /** Names the place in the report. */
  from?: string
  fallbackProps?: object
  children?: ReactNode
}

/** Catches what fails while its children are drawn, reports it and offers to try again. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    handleBoundaryError(error, componentStack ?? '', this.props.from)
  }

  resetError = () => this.setState({ hasFailed: false })

  override render() {
    const { variant = 'full', withoutRouter = false, fallbackProps, children } = this.props
    if (!this.state.hasFailed) return children
    const Fallback = FALLBACKS[variant] ?? FullFallback
    return (
      <Suspense>
        <Fallback resetError={this.resetError} withoutRouter={withoutRouter} {...fallbackProps} />
      </Suspense>
    )
  }
}
