import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { after } from '@zenqo/ui/loading/after.ts'
import { PlaceholderGroup } from '@zenqo/ui/loading/placeholder-group.tsx'
import { PlaceholderBar, PlaceholderTile } from '@zenqo/ui/loading/placeholder-shapes.tsx'
import { placeholderWidth } from '@zenqo/ui/loading/placeholder-widths.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { useTimezone } from '@zenqo/ui/time/timezone-provider.tsx'
import { formatInTz } from '@zenqo/ui/time/zones.ts'
import { type ReactNode, useEffect, useEffectEvent, useState } from 'react'
import { type MailConnection, useMailConnections } from '../../mailbox/mail-connections.ts'
import { CONTENT_CELL, END_CELL, ROW_GRID } from '../rows/inbox-row.tsx'

const MAIL_SLOW_MS = 6000
const MAIL_FIRST_ROWS = 5
const PROVIDER_NAMES = { gmail: 'Gmail', outlook: 'Outlook' }
const LoadingGlyph = SEMANTIC_ICONS['status.loading']
const OfflineGlyph = SEMANTIC_ICONS['status.offline']
const COPY = {
  loading: 'Loading mail',
  getting: (source: string | null) => (source ? `Getting your mail from ${source}…` : 'Getting your mail…'),
  unreachable: (source: string | null) => `Couldn’t reach ${source ?? 'your mail'}.`,
  showing: (time: string) => ` Showing mail from ${time}.`,
  retry: 'Retry',
}

/** "Gmail", "Outlook" or both; null without an account. */
const mailSourceName = (connections: readonly MailConnection[]): string | null =>
  [...new Set(connections.map(({ provider }) => PROVIDER_NAMES[provider]))].sort().join(' and ') || null

export function MailStatusLine({ leading, text, retry }: { leading?: ReactNode; text: string; retry?: () => void }) {
  return (
    <div role="status" className="flex h-11 shrink-0 items-center gap-2.5 pr-5 pl-4 text-ink-3">
      <span aria-hidden="true" className="flex w-4 shrink-0 justify-center">
        {leading}
      </span>
      <span className="type-secondary truncate">{text}</span>
      {retry && (
        <Button variant="tertiary" size="sm" onClick={() => retry()}>
          {COPY.retry}
        </Button>
      )}
    </div>
  )
}

/** Says that mail can't be loaded, and retries by itself when the network returns. */
export function MailReachLine({ loadedAt = null, retry }: { loadedAt?: number | null; retry: () => void }) {
  const source = mailSourceName(useMailConnections())
  const { timezone } = useTimezone()
  const retryLatest = useEffectEvent(retry)
  useEffect(() => {
    const controller = new AbortController()
    window.addEventListener('online', () => retryLatest(), controller)
    return () => controller.abort()
  }, [])
  const since = loadedAt === null ? '' : COPY.showing(formatInTz(new Date(loadedAt), timezone, 'HH:mm'))
  return <MailStatusLine leading={<OfflineGlyph size={14} />} text={COPY.unreachable(source) + since} retry={retry} />
}

export function MailFirstLoad() {
  const source = mailSourceName(useMailConnections())
  const [isSlow, setSlow] = useState(false)
  useEffect(() => after(MAIL_SLOW_MS, () => setSlow(true)), [])
  const spinner = <LoadingGlyph size={14} className="animate-spin reduced-motion:animate-none" />
  return (
    <div className="pt-1.5">
      {isSlow && <MailStatusLine leading={spinner} text={COPY.getting(source)} />}
      <MailPlaceholderRows count={MAIL_FIRST_ROWS} label={COPY.loading} />
    </div>
  )
}

export function MailPlaceholderRows({ count, label }: { count: number; label: string }) {
  const rows = Array.from({ length: count }, (_, index) => <MailPlaceholderRow key={index} index={index} />)
  return (
    <div role="status" aria-label={label}>
      <PlaceholderGroup loading placeholder={rows} />
    </div>
  )
}

const MailPlaceholderRow = ({ index }: { index: number }) => (
  <div className={ROW_GRID}>
    <span />
    <div className="flex items-center gap-2.5">
      <PlaceholderTile size={28} />
      <PlaceholderBar width={placeholderWidth('inboxSender', index)} />
    </div>
    <div className={cn(CONTENT_CELL, 'gap-3 overflow-hidden')}>
      <PlaceholderBar width={placeholderWidth('inboxSubject', index)} />
      <PlaceholderBar width={placeholderWidth('inboxPreview', index)} tone="secondary" />
    </div>
    <PlaceholderBar width={placeholderWidth('inboxTime', index)} tone="secondary" size="meta" className={END_CELL} />
  </div>
)
