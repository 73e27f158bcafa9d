import type { OutboundDraft } from '@zenqo/contracts/chat/outbound-draft.ts'
import { RecoveryDrafts } from '@zenqo/contracts/mail/recovery-drafts.ts'
import { useEffect, useEffectEvent, useRef } from 'react'
import { toast } from 'sonner'
import { useChatComposer } from '../../compose/use-chat-composer.tsx'
import { fetchServerSummary, useServerSummary } from '../../mailbox/server-summary.ts'

const DRAFTS_PATH = '/api/inbox/recovery-drafts'
const REFRESH_MS = 5000
const OPEN_FAILED = 'This draft could not open.'

export type NeedsYouDrafts = ReturnType<typeof useNeedsYouDrafts>

/** The drafts that Qiro has left for the user to review. */
export function useNeedsYouDrafts(enabled: boolean) {
  const { data, status, hasFailed, retry } = useServerSummary({
    name: 'inbox-recovery-drafts',
    enabled,
    load: (scope, signal) => fetchServerSummary(DRAFTS_PATH, scope, signal, RecoveryDrafts),
    refreshIntervalMs: REFRESH_MS,
  })
  const { openComposer, composer } = useChatComposer()

  // A closed window's draft was probably sent or changed.
  const hasWindow = composer !== null
  const hadWindow = useRef(false)
  const refresh = useEffectEvent(retry)
  useEffect(() => {
    if (hadWindow.current && !hasWindow) refresh()
    hadWindow.current = hasWindow
  }, [hasWindow])

  return {
    /** Null until they are loaded. */
    drafts: enabled ? data : null,
    status,
    /** Whether the list can be trusted to be complete. Every poll passes through "stale". */
    isKnown: status === 'fresh' || (status === 'stale' && !hasFailed),
    retry,
    openDraft: (draft: OutboundDraft) =>
      void openComposer(draft).catch((error: unknown) => {
        toast.error((error instanceof Error && error.message) || OPEN_FAILED)
        retry()
      }),
  }
}
