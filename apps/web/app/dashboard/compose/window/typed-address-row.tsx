import { sleep, systemTime } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { useRef } from 'react'
import { addContactEmail } from '../../people/add-contact-email.ts'
import { isEmailShaped } from '../recipients/addresses.ts'
import type { ComposeCore } from '../core/use-compose-core.ts'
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
  /** The last address that was stored on the contact from here. */
  const stored = useRef<string | null>(null)
  /** The last request. The next waits for it, or the removal of an address would find none there yet. */
  const storing = useRef<Promise<unknown>>(Promise.resolve())

  async function commitTyped(input: HTMLInputElement) {
    const readTyped = () => input.value.trim().toLowerCase()
    const typed = readTyped()
    if (typed === (core.to[0]?.email ?? '')) return
    // Also what is no address, so that no mail goes to the one before.
    core.setTo(typed ? [{ email: typed, name: person.name }] : [])
    const email = isEmailShaped(typed) ? typed : null
    const replacing = stored.current
    if (!email && !replacing) return
    stored.current = email ?? replacing
    core.setLinkedInRecipient({ contactId, name: person.name, email, linkedinHandle: person.linkedinHandle })
    if (!scope) return

    // A failure is not reported: the message goes to the typed address either way.
    const store = () => addContactEmail({ ...scope, contactId, email, replacing })
    const first = storing.current.then(store)
    storing.current = first
    if ((await first).ok) return
    await sleep(systemTime, RETRY_DELAY_MS)
    if (readTyped() === typed) await store()
  }

  return (
    <label hidden={core.isLinkedIn} className={FIELD_ROW}>
      <span className={FIELD_LABEL}>To</span>
      <input
        type="email"
        defaultValue={core.to[0]?.email}
        placeholder={`${person.shortName}’s email address`}
        // Escape closes the window without a blur, and would leave the removed address on the contact.
        onChange={event => event.currentTarget.value === '' && void commitTyped(event.currentTarget)}
        onBlur={event => void commitTyped(event.currentTarget)}
        onKeyDown={event => event.key === 'Enter' && void commitTyped(event.currentTarget)}
        className={FIELD_INPUT}
      />
    </label>
  )
}
