/*
 * Provides the frame that directory cards share: an article that goes to its page through the
 * local router when activated, a footer row, and an action for links that open in a new tab.
 */
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { HoverActionButton } from '@zenqo/ui/rows/hover-action-button.tsx'
import type { ReactNode } from 'react'
import { useLocalRouter } from '../../navigation/router.ts'

export function Card({ name, href, children }: { name: string; href: string; children: ReactNode }) {
  const { push } = useLocalRouter()
  return (
    <InteractiveRow
      as="article"
      aria-label={`Open ${name}`}
      className="flex h-full min-w-0 flex-col justify-between rounded-lg border border-hairline-strong bg-surface-0 px-4 pt-4 pb-2"
      onActivate={() => push(href)}
    >
      {children}
    </InteractiveRow>
  )
}

/**
 * The fixed height keeps the card from changing its size when CardActions renders its content
 * after a scroll.
 */
export const CardFooter = ({ children }: { children: ReactNode }) => (
  <div className="type-caption flex h-8 shrink-0 items-center justify-between gap-2 text-ink-3">{children}</div>
)

/** An action that opens another site. */
export const CardLink = ({
  href,
  label,
  title,
  children,
}: {
  href: string
  /**
   * The accessible name, as the content may be just an icon.
   */
  label: string
  title: string
  children: ReactNode
}) => (
  <HoverActionButton asChild aria-label={label} title={title}>
    <a href={href} target="_blank" rel="noopener noreferrer">
      {children}
    </a>
  </HoverActionButton>
)
