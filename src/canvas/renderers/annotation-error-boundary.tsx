import { Component, type ErrorInfo, type ReactNode } from 'react'
import { reportBoundaryError } from '@/core/diagnostics/crash-reporting'

interface Props {
  fallback?: ReactNode
  children?: ReactNode
}

/** One markup that can't be drawn must not take the page with it. */
export class AnnotationErrorBoundary extends Component<Props, { failed: boolean }> {
  override state = { failed: false }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    reportBoundaryError(error, componentStack ?? '')
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children
  }
}
