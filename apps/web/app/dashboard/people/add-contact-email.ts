import { isMailAddress } from '@zenqo/contracts/fields.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { readContact, updateContact } from './editor/contact-requests.ts'

export interface AddContactEmailInput extends AccountScope {
  contactId: string
  /** Null removes the address that it replaces. */
  email: string | null
  /** The address that this one replaces, or null for none. When given, any other stored address stays. */
  replacing?: string | null
}

const normalize = (email: string | null) => email?.trim().toLowerCase() ?? ''

/** Sets a contact's primary address, and returns the one that the contact holds afterwards. */
export async function addContactEmail({
  contactId,
  email: typed,
  replacing,
  ...scope
}: AddContactEmailInput): Promise<{ ok: true; email: string } | { ok: false; message: string }> {
  const email = normalize(typed)
  if (typed !== null && !isMailAddress(email)) return { ok: false, message: 'Enter a full email address.' }
  try {
    const record = await readContact(scope, contactId)
    const held = normalize(record.primaryEmail)
    if (replacing !== undefined && held && held !== normalize(replacing)) return { ok: true, email: held }
    if (held !== email) await updateContact(scope, record, { primaryEmail: email || null })
    return { ok: true, email }
  } catch {
    return { ok: false, message: 'Couldn’t save the address. Try again.' }
  }
}
