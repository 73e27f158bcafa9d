import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import type { ReactNode } from 'react'

/** The host opens such a link in the system's browser. */
export const NEW_WINDOW = { target: '_blank', rel: 'noopener noreferrer' }

const LINK_CLASS = `rounded-xs underline decoration-ink-4 underline-offset-3 transition-colors hover:decoration-ink-1 ${focusRing}`

/** `href` must have been checked. Without one, the label is plain text. */
export function ExternalLink({ href, children }: { href: string | null; children: ReactNode }) {
  if (!href) return children
  return (
    <a href={href} {...NEW_WINDOW} className={LINK_CLASS}>
      {children}
    </a>
  )
}
