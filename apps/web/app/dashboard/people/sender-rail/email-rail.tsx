import type { HandleOutcome } from '@zenqo/contracts/identity-handles.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { Section } from '@zenqo/ui/panels/section.tsx'
import { InteractiveRow } from '@zenqo/ui/rows/interactive-row.tsx'
import { Time } from '@zenqo/ui/time/time.tsx'
import { type EmailRailThread, useSenderThreads } from '../../mailbox/use-sender-threads.ts'
import { mailHref } from '../../navigation/mail-address.ts'
import { useLocalRouter } from '../../navigation/router.ts'
import { PanelColumn } from '../../rail/panel-column.tsx'
import type { HandleIdentity } from '../use-handle-identity.ts'
import { Proposal } from './proposal.tsx'
import { type EmailRailSender, SenderHeader, type SenderHeaderProps } from './sender-header.tsx'
import { useEmailRailData } from './use-email-rail-data.ts'

const TILES: Partial<Record<HandleOutcome, EmailRailSender['tile']>> = { self: 'self', not_person: 'company' }

export interface EmailRailProps extends Pick<SenderHeaderProps, 'onShowCompany'> {
  name: string
  /** Trimmed and lower-cased. */
  email: string
  /** Null while the address stands for a saved contact that is still loading: there is nothing to decide then. */
  identity: HandleIdentity | null
  onAdd: () => void
}

/** An address that belongs to no saved contact. */
export function EmailRail({ name, email, identity, onShowCompany, onAdd }: EmailRailProps) {
  const outcome = identity?.view?.outcome ?? 'unknown'
  const isStranger = identity !== null && outcome !== 'self'
  const { company } = useEmailRailData(isStranger ? email : '')
  const { threads } = useSenderThreads(isStranger ? email : null)
  const candidate = outcome === 'probable' ? identity?.view?.candidates[0] : undefined
  // While the server is being asked, the sender may yet turn out to be a contact.
  const canAdd = isStranger && !candidate && identity.status !== 'loading'
  return (
    <PanelColumn className="gap-5">
      <SenderHeader
        sender={{ name, email, tile: TILES[outcome] ?? 'person' }}
        company={company}
        onShowCompany={onShowCompany}
      />
      {identity && candidate && <Proposal candidate={candidate} identity={identity} />}
      {canAdd && (
        <Button variant="secondary" size="sm" className="self-start" onClick={onAdd}>
          Add to Contacts
        </Button>
      )}
      {threads.length > 0 && <Threads threads={threads} />}
    </PanelColumn>
  )
}

function Threads({ threads }: { threads: readonly EmailRailThread[] }) {
  const { push } = useLocalRouter()
  return (
    <Section title="Emails" className="gap-2 border-t border-hairline pt-5">
      <ul className="-mx-2">
        {threads.map(({ key, messageId, subject, count, at }) => (
          <li key={key}>
            <InteractiveRow
              as="button"
              className="flex items-baseline gap-2 rounded-md p-2"
              onActivate={() => push(mailHref(messageId))}
            >
              <span className="type-secondary truncate text-ink-1">{subject}</span>
              {count > 1 && <span className="type-meta text-ink-4">{count}</span>}
              <Time iso={at} mode="relative" className="type-meta ml-auto shrink-0 text-ink-4" />
            </InteractiveRow>
          </li>
        ))}
      </ul>
    </Section>
  )
}
