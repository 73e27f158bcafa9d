import { BackPill, type BackPillProps } from '@zenqo/ui/buttons/back-pill.tsx'
import { previousEntryUrl } from './previous-entry.ts'
import { useLocalRouter } from './router.ts'
import { backLabel } from './routing/back-label.ts'
import { readLocalHistoryEntry } from './routing/history-entry.ts'
import { isShellPath } from './location.ts'

export interface PageBackProps extends Pick<BackPillProps, 'variant' | 'className'> {
  /** The page that this one belongs to. */
  parentHref: string
  parentLabel: string
  /** Asked first; when it returns true, the click does nothing more. */
  intercept?: () => boolean
}

/** The way back from a page: to the page that the user came from, or else to the parent. */
export function PageBack({ parentHref, parentLabel, intercept, ...attributes }: PageBackProps) {
  const { label, back } = usePageBack(parentHref, parentLabel)
  return (
    <BackPill
      {...attributes}
      aria-label={label === 'Back' ? label : `Back to ${label}`}
      onClick={() => intercept?.() || back()}
    >
      {label}
    </BackPill>
  )
}

export function usePageBack(parentHref: string, parentLabel: string) {
  const router = useLocalRouter()
  const previous = previousDashboardEntry()
  return {
    label: backLabel(previous, { href: parentHref, label: parentLabel }),
    back: () => (previousDashboardEntry() ? router.back() : router.replace(parentHref)),
  }
}

/** Null when a step back would leave the dashboard, or lead to wherever the user was before they asked for a section. */
function previousDashboardEntry(): URL | null {
  if (readLocalHistoryEntry(history.state)?.restored) return null
  const url = previousEntryUrl()
  return url && isShellPath(url.pathname) ? url : null
}
