/*
 * Lays out a full-window alert with a headline, a text, optional extra content, the error's
 * message behind a disclosure, and the caller's action last. It keeps no state: the caller decides
 * when it is mounted and what the action does.
 */
import type { ReactNode } from 'react'
import { WindowDragBar } from '../window/window-drag-bar.tsx'
import { Disclosure } from './disclosure.tsx'

const DETAILS = 'Technical details'

/** The start-up's veil lies at 9999. */
export const ABOVE_THE_VEIL = 10_000

export interface CoveringAlertProps {
  headline: string
  body: string
  /**
   * Its message appears word for word under the details.
   */
  error: Error
  /** What to do about it. */
  action: ReactNode
  /**
   * Stands between the body and the technical details, as the reset panel's checkbox does.
   */
  children?: ReactNode
}

/** Covers the window when nothing else in it can work. */
export const CoveringAlert = ({ headline, body, error, action, children }: CoveringAlertProps) => (
  <div
    role="alert"
    className="fixed inset-0 grid place-content-center overflow-y-auto bg-canvas p-(--inset-page)"
    style={{ zIndex: ABOVE_THE_VEIL }}
  >
    <WindowDragBar />
    <div className="flex max-w-md flex-col items-start gap-4">
      <h1 className="type-title-2 text-ink-1">{headline}</h1>
      <p className="type-body text-ink-2">{body}</p>
      {children}
      <Disclosure summary={DETAILS}>
        <pre className="type-caption wrap-anywhere whitespace-pre-wrap">{error.message}</pre>
      </Disclosure>
      {action}
    </div>
  </div>
)
