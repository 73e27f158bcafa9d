import { Component, type ReactNode } from 'react'

interface PlainTextBoundaryProps {
  text: string
  children: ReactNode
}

/** Shows the text as it is where its markdown can't be rendered, such as that of thousands of nested quotes. */
export class PlainTextBoundary extends Component<PlainTextBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError = () => ({ hasFailed: true })

  override render() {
    if (!this.state.hasFailed) return this.props.children
    return (
      <div data-role="assistant" className="wrap-anywhere whitespace-pre-wrap">
        {this.props.text}
      </div>
    )
  }
}
