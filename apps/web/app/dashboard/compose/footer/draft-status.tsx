import { useOnline } from '@zenqo/hooks/use-online.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { SEMANTIC_ICONS } from '@zenqo/ui/icons/semantic-icons.ts'
import { useProviderIdentities } from '../../connections/provider-status.ts'
import { providerKindOf } from '../../mailbox/mail-connections.ts'
import { TOO_MANY_RECIPIENTS } from '../core/draft-values.ts'
import type { ComposeCore } from '../core/use-compose-core.ts'
import { sendFailureLine } from './failure-reason.ts'

const AlertGlyph = SEMANTIC_ICONS['status.error']
const OfflineGlyph = SEMANTIC_ICONS['status.offline']

const Alert = ({ text, detail }: { text: string; detail?: string | null }) => (
  <span title={detail ?? undefined} className="flex items-center gap-1.5 text-danger">
    <AlertGlyph size={14} className="shrink-0" />
    {text}
  </span>
)

/** The one thing about saving or sending that matters most now. */
export function DraftStatus({ core }: { core: ComposeCore }) {
  const online = useOnline()
  const account = useProviderIdentities().find(({ connectionId }) => connectionId === core.selectedAccountId)
  const { issueKind, sendError, syncState, channel } = core
  // Not "Not sent": it may have been.
  if (core.blockedMessage) return <Alert text={core.blockedMessage} />
  if (core.sentElsewhere) return null
  if (issueKind === 'send') {
    const provider = account && providerKindOf(account.provider)
    const needsSignIn = account?.accountState === 'needs_sign_in'
    const failure = { message: sendError ?? '', channel, provider, needsSignIn, online }
    return <Alert text={sendFailureLine(failure)} detail={sendError} />
  }
  if (issueKind === 'over') return <Alert text={sendError ?? ''} />
  // Without an account no save is attempted, so neither "Saving…" nor a retry would be true.
  if (!core.isLinkedIn && !core.selectedAccountId && core.isDirty && !core.isEmpty) {
    return <Alert text={online ? 'Not saved. Connect Gmail or Outlook first.' : 'Not saved. You’re offline.'} />
  }
  const notSaved = core.isDirty ? 'Not saved. ' : ''
  if (core.hasTooManyRecipients) return <Alert text={notSaved + TOO_MANY_RECIPIENTS} />
  if (core.hasUnsavableFile) return <Alert text={`${notSaved}Remove the files over the limit first.`} />
  if (issueKind === 'save' || syncState === 'rejected') {
    return (
      <>
        <Alert text="Couldn’t sync this draft" detail={sendError} />
        <Button variant="link" size="sm" className="ml-1 text-xs" onClick={core.retrySave}>
          Retry
        </Button>
      </>
    )
  }
  if (syncState === 'unsynced') {
    return (
      <>
        <OfflineGlyph size={14} />
        Saved on this device
      </>
    )
  }
  if (core.isLinkedIn || issueKind === 'account') return null
  if (core.isDirty && !core.isEmpty) return 'Saving…'
  // Beside "Sends Wed 8:00", "Saved" or nothing would look as if that were done.
  if (core.scheduledFor) return core.sending ? null : 'Not scheduled yet'
  return core.savedAt === null ? null : 'Saved'
}
