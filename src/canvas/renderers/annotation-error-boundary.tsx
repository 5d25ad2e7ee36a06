import { Component, type ErrorInfo, type ReactNode } from 'react'
import { reportBoundaryError } from '@/core/diagnostics/crash-reporting'

interface Props {
  /** What is drawn: a new version of it gets another chance. */
  readonly subject?: unknown
  readonly fallback?: ReactNode
  readonly children?: ReactNode
}

interface State {
  readonly failed: boolean
  readonly subject: unknown
}

/** One markup that can't be drawn must not take the page with it. */
export class AnnotationErrorBoundary extends Component<Props, State> {
  override state: State = { failed: false, subject: this.props.subject }

  static getDerivedStateFromError() {
    return { failed: true }
  }

  static getDerivedStateFromProps({ subject }: Props, state: State): State | null {
    return subject === state.subject ? null : { failed: false, subject }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    reportBoundaryError(error, componentStack ?? '')
  }

  override render() {
    return this.state.failed ? this.props.fallback : this.props.children
  }
}
