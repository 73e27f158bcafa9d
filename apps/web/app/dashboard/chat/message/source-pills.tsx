import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { NEW_WINDOW } from '../markdown/external-link.tsx'
import type { SourceLink } from '../markdown/source-links.ts'

export const SourcePills = ({ links }: { links: readonly SourceLink[] }) => (
  <div role="group" aria-label="Sources" className="flex flex-wrap gap-1.5">
    {links.map(({ url, label, host }) => (
      <a
        key={url}
        href={url}
        title={host}
        {...NEW_WINDOW}
        className={`max-w-56 truncate rounded-pill border border-hairline-strong px-2.5 py-0.5 text-xs font-medium text-ink-2 transition-colors hover:bg-ink-1/6 hover:text-ink-1 ${focusRing}`}
      >
        {label}
      </a>
    ))}
  </div>
)
