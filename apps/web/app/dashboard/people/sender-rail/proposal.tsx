import type { IdentityCandidate } from '@zenqo/contracts/identity-handles.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { PersonAvatar } from '@zenqo/ui/people/person-avatar.tsx'
import { toast } from 'sonner'
import { parkFocus } from '../../navigation/keep-focus.ts'
import { candidateName, candidateSubtitle, correctionFailureMessage } from '../identity-handles.ts'
import type { HandleIdentity } from '../use-handle-identity.ts'

/** Asks whether the address belongs to a saved contact. The handle is read again after the answer. */
export function Proposal({ candidate, identity }: { candidate: IdentityCandidate; identity: HandleIdentity }) {
  const name = candidateName(candidate)
  const subtitle = candidateSubtitle(candidate)
  const isPending = identity.busy || identity.refreshing
  async function answer(...correction: Parameters<HandleIdentity['correct']>) {
    parkFocus()
    const outcome = await identity.correct(...correction)
    if (outcome === 'conflict') toast(correctionFailureMessage(outcome))
    else if (outcome !== 'ok') toast.error(correctionFailureMessage(outcome))
  }
  return (
    <section
      aria-label={`Possibly ${name}`}
      className="flex flex-col gap-3 rounded-lg border border-hairline bg-surface-1 p-3.5"
    >
      <p className="type-eyebrow text-ink-3 uppercase">Possibly</p>
      <div className="flex items-center gap-3">
        <PersonAvatar name={name} seed={candidate.contactId} src={candidate.photoUrl} />
        <div className="min-w-0">
          <p className="type-row-dense truncate">{name}</p>
          {subtitle && <p className="type-caption truncate text-ink-3">{subtitle}</p>}
        </div>
      </div>
      <div className="flex gap-1.5">
        <Button
          variant="secondary"
          size="sm"
          className="px-4"
          aria-label={`Yes, this is ${name}`}
          disabled={isPending}
          onClick={() => void answer('confirm', candidate.contactId)}
        >
          Yes
        </Button>
        <Button
          variant="tertiary"
          size="sm"
          className="px-4"
          aria-label={`No, not ${name}`}
          disabled={isPending}
          onClick={() => void answer('different')}
        >
          No
        </Button>
      </div>
    </section>
  )
}
