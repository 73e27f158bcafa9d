import type { ComposeInitial } from '../core/compose-initial.ts'
import type { ComposeRequest } from '../compose-sessions.ts'
import type { ComposePerson } from './person.ts'

export function linkedinHandle(publicId: string | null, profileUrl: string | null): string | null {
  if (publicId) return publicId
  const segment = /\/in\/([^/?#]+)/i.exec(profileUrl ?? '')?.[1]
  try {
    return segment ? decodeURIComponent(segment) : null
  } catch {
    // A malformed escape names no profile.
    return null
  }
}

/** What a message to a contact, or to a seed's address, opens with. */
export function contactValues({ seed, channel }: ComposeRequest, contact: ComposePerson | null, hasExtension: boolean) {
  const email = seed?.toEmail || contact?.email || null
  const usualChannel = !email && contact?.linkedinHandle && hasExtension ? 'linkedin' : 'email'
  const initial: ComposeInitial = { mode: 'new', channel: seed ? 'email' : (channel ?? usualChannel) }
  if (contact?.contactId) {
    initial.linkedInRecipient = {
      contactId: contact.contactId,
      name: contact.name,
      email,
      linkedinHandle: contact.linkedinHandle,
    }
  }
  if (email) initial.to = [contact ? { email, name: contact.name } : { email }]
  if (seed) {
    initial.subject = seed.subject
    initial.bodyText = seed.body
  }
  return { initial, person: contact && { ...contact, email } }
}
