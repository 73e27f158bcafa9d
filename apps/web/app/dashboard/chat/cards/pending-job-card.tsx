/*
 * Shows a job that finishes outside the current turn, from waiting to its outcome. Failed and done
 * return early, so the markup at the end serves only pending and running jobs. The phrase tables
 * are keyed by the job's `landing` and `expected`, and a new value there needs an entry here.
 */
import type { PendingJob } from '@zenqo/contracts/chat/tool-results.ts'
import { CardLine, LineButton, MutedLine } from './card-parts.tsx'

export type JobStatus = 'pending' | 'running' | 'done' | 'failed'

const LANDING_PHRASE = { inbox: 'Landing in Inbox', chat: 'Landing in this chat' }
const LATENCY_PHRASE = {
  seconds: 'in a few seconds',
  minutes: 'in a few minutes',
  when_a_device_wakes: 'when one of your devices next wakes',
}
const DONE_HINT = { inbox: 'The result is ready in Inbox.', chat: 'The result is ready in this chat.' }
const COPY = {
  done: 'Qiro finished.',
  openInbox: 'See the result in Inbox',
  failed: 'The update didn’t finish. You can ask Qiro to try again.',
  enriching: 'Updating this profile…',
}

interface PendingJobCardProps extends Pick<PendingJob, 'jobKind' | 'summary' | 'landing' | 'expected'> {
  status?: JobStatus | undefined
  landedSummary?: string | null | undefined
  onOpenInbox?: (() => void) | undefined
}

/** Work that one of the user's devices does later. */
export function PendingJobCard(props: PendingJobCardProps) {
  const { jobKind, summary, landing, expected, status = 'pending', landedSummary, onOpenInbox } = props
  if (status === 'failed') return <p className="text-ink-2">{COPY.failed}</p>
  if (status === 'done') {
    // The button needs both the inbox as landing place and a handler. Otherwise `open` is falsy
    // and the hint below says in words where the result is. A blank summary counts as none.
    const open = landing === 'inbox' && onOpenInbox && <LineButton onClick={onOpenInbox}>{COPY.openInbox}</LineButton>
    return (
      <div>
        <CardLine action={open}>{landedSummary?.trim() || COPY.done}</CardLine>
        {!open && <MutedLine>{DONE_HINT[landing]}</MutedLine>}
      </div>
    )
  }
  // Only a running job of this kind gets the animated line. Others keep their summary, even while
  // running.
  const isEnriching = status === 'running' && jobKind === 'linkedin.enrich_contact'
  return (
    <div>
      {isEnriching ? <LitEnrichmentLine>{COPY.enriching}</LitEnrichmentLine> : <p>{summary}</p>}
      <MutedLine>{`${LANDING_PHRASE[landing]} · ${LATENCY_PHRASE[expected]}.`}</MutedLine>
    </div>
  )
}

/**
 * `role="status"` has screen readers announce the text politely, while the dot is mere decoration
 * and hidden from them.
 */
export const LitEnrichmentLine = ({ children }: { children: string }) => (
  <p role="status" className="flex items-center gap-2">
    <span aria-hidden="true" className="size-1.5 animate-breathe rounded-pill bg-brand" />
    <span className="text-sweep">{children}</span>
  </p>
)
