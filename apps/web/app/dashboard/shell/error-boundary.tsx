import { Component, type ErrorInfo, type ReactNode } from 'react'
import { type FallbackProps, readAppErrorFields } from './errors/app-error-fields.ts'
import { DefaultFallback } from './errors/default-fallback.tsx'

export interface ErrorBoundaryProps {
  onError?: (error: unknown, info: ErrorInfo) => void
  /** Default: says what went wrong, and offers to try again. */
  fallback?: (props: FallbackProps) => ReactNode
  /** With another value, failed views render again by themselves. */
  resetKey?: string
  children: ReactNode
}

interface State {
  /** `at`: the reset key with which the views failed, once it is known. */
  failure: { error: unknown; at?: string } | null
}

/** Shows a fallback in place of views that fail while they render, so that the rest of the window stays usable. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, State> {
  override state: State = { failure: null }

  static getDerivedStateFromError = (error: unknown): State => ({ failure: { error } })

  static getDerivedStateFromProps({ resetKey }: ErrorBoundaryProps, { failure }: State): State | null {
    if (!failure || resetKey === undefined || failure.at === resetKey) return null
    return { failure: failure.at === undefined ? { ...failure, at: resetKey } : null }
  }

  override componentDidCatch(error: unknown, info: ErrorInfo) {
    this.props.onError?.(error, info)
  }

  reset = () => this.setState({ failure: null })

  override render() {
    const { failure } = this.state
    if (!failure) return this.props.children
    const { fallback: Fallback = DefaultFallback } = this.props
    return <Fallback {...readAppErrorFields(failure.error)} error={failure.error} reset={this.reset} />
  }
}
