import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useRef } from 'react'
import { addContactEmail } from '../../people/add-contact-email.ts'
import { isEmailShaped } from '../recipients/addresses.ts'
import type { ComposeCore } from '../use-compose-core.ts'
import type { ComposePerson } from './person.ts'
import { FIELD_INPUT, FIELD_LABEL, FIELD_ROW } from './window-frame.tsx'

const RETRY_DELAY_MS = 4000

interface TypedAddressRowProps {
  core: ComposeCore
  person: ComposePerson
  contactId: string
  scope: AccountScope | null
}

/** Asks for the address of a contact who has none, and stores it on the contact. */
export function TypedAddressRow({ core, person, contactId, scope }: TypedAddressRowProps) {
  const committed = useRef(core.to[0]?.email ?? null)

  async function commitTyped(input: HTMLInputElement) {
    const email = input.value.trim().toLowerCase()
    const replacing = committed.current
    // Also what is no address, so that no mail goes to the one before.
    if (email !== (core.to[0]?.email ?? '')) core.setTo(email ? [{ email, name: person.name }] : [])
    if (!isEmailShaped(email) || email === replacing) return
    committed.current = email
    core.setLinkedInRecipient({ contactId, name: person.name, email, linkedinHandle: person.linkedinHandle })
    if (!scope) return

    // A failure is not reported: the message goes to the typed address either way.
    const store = () => addContactEmail({ ...scope, contactId, email, replacing })
    if ((await store()).ok) return
    await sleep(systemTime, RETRY_DELAY_MS)
    if (committed.current === email) await store()
  }

  return (
    <label hidden={core.isLinkedIn} className={FIELD_ROW}>
      <span className={FIELD_LABEL}>To</span>
      <input
        type="email"
        defaultValue={core.to[0]?.email}
        placeholder={`${person.shortName}’s email address`}
        onBlur={event => void commitTyped(event.currentTarget)}
        onKeyDown={event => event.key === 'Enter' && void commitTyped(event.currentTarget)}
        className={FIELD_INPUT}
      />
    </label>
  )
}
