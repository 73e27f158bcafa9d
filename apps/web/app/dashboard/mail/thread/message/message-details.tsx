import type { MailboxMessage, Recipient } from '@zenqo/local-db/display/mail.ts'
import { cn } from '@zenqo/ui/styles/class-names.ts'
import { focusRing } from '@zenqo/ui/styles/focus-ring.ts'
import { Time } from '@zenqo/ui/time/time.tsx'
import { useState } from 'react'
import type { LookChoice, MailLook } from '../../../mail-body/mail-look.ts'
import { senderOf } from '../people-lines.ts'

const RECIPIENT_PREVIEW_MAX = 8
const LINK = cn('cursor-pointer rounded-sm text-brand hover:underline', focusRing)
/** By the look that is shown. A mail with its own dark styles offers no other. */
const OTHER_LOOK: Partial<Record<MailLook, { label: string; choice: LookChoice }>> = {
  text: { label: 'Show on white', choice: 'light' },
  light: { label: 'Show as plain text', choice: 'text' },
}

function PeopleDetail({ label, people }: { label: string; people: readonly Recipient[] }) {
  const [isWidened, setWidened] = useState(false)
  const known = people
    .map(({ email, name }) => ({ email: email.trim(), name: name?.trim() }))
    .filter(({ email, name }) => email || name)
  if (known.length === 0) return null
  const shown = isWidened ? known : known.slice(0, RECIPIENT_PREVIEW_MAX)
  return (
    <>
      {/* Copied with the people, it would look like one of them. */}
      <dt className="select-none">{label}</dt>
      <dd className="wrap-anywhere select-text">
        {shown.map(({ email, name }, index) => (
          <div key={index}>
            {name && name !== email && <span className="text-ink-1">{name} </span>}
            {email}
          </div>
        ))}
        {shown.length < known.length && (
          <button type="button" className={LINK} onClick={() => setWidened(true)}>
            +{known.length - shown.length} more
          </button>
        )}
      </dd>
    </>
  )
}

export interface MessageDetailsProps {
  id: string
  row: MailboxMessage
  dateIso: string | null
  look: MailLook | null
  onChooseLook: (choice: LookChoice) => void
}

export function MessageDetails({ id, row, dateIso, look, onChooseLook }: MessageDetailsProps) {
  const other = look && OTHER_LOOK[look]
  return (
    <div id={id} className="type-secondary mb-4 border-b border-hairline pb-3 text-ink-3">
      <dl className="grid grid-cols-[auto_1fr] gap-x-4 gap-y-1">
        <PeopleDetail label="From" people={[senderOf(row)]} />
        <PeopleDetail label="To" people={row.toRecipients} />
        <PeopleDetail label="Cc" people={row.ccRecipients} />
        <PeopleDetail label="Bcc" people={row.bccRecipients} />
        <dt>Date</dt>
        <dd className="text-ink-1">
          <Time iso={dateIso} mode="messageLong" tooltip="off" />
        </dd>
      </dl>
      {other && (
        <button type="button" className={cn(LINK, 'mt-2')} onClick={() => onChooseLook(other.choice)}>
          {other.label}
        </button>
      )}
    </div>
  )
}
