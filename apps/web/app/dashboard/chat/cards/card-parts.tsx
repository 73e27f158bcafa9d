/*
 * Shared markup and styling for chat cards, without any state of its own. `ChatActionCard` is the
 * frame: it puts a hidden status, the ruled body and an optional row of controls into one labelled
 * section. The callers fill the body with the line, error and button parts.
 */
import { Button, type ButtonProps } from '@zenqo/ui/buttons/button.tsx'
import { settle } from '@zenqo/ui/buttons/settle.ts'
import type { ReactNode } from 'react'

/** The rule along a card's leading edge. */
export const CARD_RULE_CLASS = 'flex flex-col gap-2 border-l-2 border-hairline-strong py-0.5 pl-3.5'

interface ChatActionCardProps {
  eyebrow: string
  title: string
  status: string
  /**
   * A falsy value leaves out the whole row with its margin, so a caller can pass the result of an
   * `&&` expression.
   */
  footer?: ReactNode
  children: ReactNode
}

/** Eyebrow, title and status are for assistive technology alone. */
export const ChatActionCard = ({ eyebrow, title, status, footer, children }: ChatActionCardProps) => (
  <section ref={settle} aria-label={`${eyebrow}: ${title}`} className="py-1">
    <HiddenStatus>{status}</HiddenStatus>
    <div className={CARD_RULE_CLASS}>{children}</div>
    {footer && <CardControls>{footer}</CardControls>}
  </section>
)

export const CardControls = ({ children }: { children: ReactNode }) => (
  <div className="mt-2.5 flex flex-wrap items-center gap-1.5">{children}</div>
)

/**
 * `sr-only` hides the text from view but leaves it readable for screen readers, which `display:
 * none` would not.
 */
export const HiddenStatus = ({ children }: { children: string }) => (
  <span data-action-status="" className="sr-only">
    {children}
  </span>
)

/** A sentence, followed by the control that acts on it. */
export const CardLine = ({ action, children }: { action?: ReactNode; children: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-x-2.5 gap-y-1">
    <p className="min-w-0">{children}</p>
    {action}
  </div>
)

export const MutedLine = ({ children }: { children: ReactNode }) => (
  <p className="mt-0.5 text-[0.9em] text-ink-3">{children}</p>
)

/** Renders nothing without a text. */
export const CardError = ({ role = 'status', children }: { role?: 'status' | 'alert'; children: string | null }) =>
  children && (
    <p role={role} className="mt-1 text-sm text-danger">
      {children}
    </p>
  )

/**
 * The props are spread last, so a caller's `className` replaces `px-3` rather than adding to it,
 * and a caller's `size` wins too.
 */
export const PrimaryButton = (props: ButtonProps) => <Button size="sm" className="px-3" {...props} />
export const QuietButton = (props: ButtonProps) => <Button size="sm" variant="tertiary" {...props} />

/** The small button at the end of a `CardLine`. */
export const LineButton = (props: ButtonProps) => (
  <Button size="sm" variant="secondary" className="h-6 text-xs font-medium" {...props} />
)
