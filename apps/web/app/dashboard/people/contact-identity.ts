/*
 * Shapes a stored contact for the person rail and picks the mark beside the name. The relationship
 * worked out in the first step is what the mark falls back on when no group decides it.
 */
import { resolveContactLinkedinUrl } from '@zenqo/contracts/linkedin/addresses.ts'
import { isOutsideNetwork } from '@zenqo/hooks/records/network.ts'
import { type Contact, getPreferredContactEmail } from '@zenqo/local-db/display/contact.ts'
import type { ContactRailGroup } from '../groups/contact-groups.ts'
import type { GroupIdentityKind } from '../groups/group-identity-mark.tsx'

export type Relationship = 'lead' | 'connection' | null

export type ContactRailContact = ReturnType<typeof toContactRailContact>

export function toContactRailContact(contact: Contact) {
  // The preferred address replaces the stored primary one, and stands in for an empty name before
  // "Unknown" does.
  const primaryEmail = getPreferredContactEmail(contact)
  return {
    ...contact,
    primaryEmail,
    fullName: contact.fullName || primaryEmail || 'Unknown',
    linkedinUrl: resolveContactLinkedinUrl(contact.linkedinUrl, contact.linkedinPublicId),
    relationshipType: relationshipOf(contact),
  }
}

/** A lead that the user has taken up counts as a connection. */
function relationshipOf(contact: Contact): Relationship {
  // Must come first: a contact of type "lead" outside the network stays a lead, while the same
  // type inside it counts as a connection below.
  if (isOutsideNetwork(contact) || contact.relationshipType === 'intro') return 'lead'
  return ['connection', 'contact', 'lead'].includes(contact.relationshipType ?? '') ? 'connection' : null
}

/** The mark beside a person's name. */
export function contactRailIdentity(
  groups: readonly Pick<ContactRailGroup, 'identity'>[],
  relationship: Relationship,
): GroupIdentityKind | null {
  // The order sets the rank: a person in both groups gets "top_20".
  if (groups.some(({ identity }) => identity === 'top_20')) return 'top_20'
  if (groups.some(({ identity }) => identity === 'nurture')) return 'nurture'
  // A lead gives "intro", a connection gives "contact", and null stays null.
  return relationship && (relationship === 'lead' ? 'intro' : 'contact')
}
