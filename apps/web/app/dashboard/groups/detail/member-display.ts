import type { GroupMember } from '../data/member-queries.ts'

const FALLBACK_NAMES = {
  company: 'Company member',
  email: 'Email member',
  domain: 'Domain member',
  contact: 'Contact unavailable',
  unavailable_contact: 'Contact unavailable',
}

export const memberName = (member: GroupMember) =>
  member.fullName || member.memberEmail || member.memberDomain || FALLBACK_NAMES[member.memberStatus]

export function memberSubtitle(member: GroupMember): string | null {
  if (member.memberStatus === 'unavailable_contact') return 'Contact not available locally'
  return [member.currentTitle, member.currentCompanyName].filter(Boolean).join(' · ') || member.primaryEmail
}

/** What the rail shows of a member until it has read the person. Null for a member who isn't a known contact. */
export function memberHeader(member: GroupMember) {
  const { memberStatus, contactId, photoUrl, primaryEmail, currentTitle, currentCompanyName } = member
  if (memberStatus !== 'contact' || !contactId) return null
  return { id: contactId, fullName: memberName(member), photoUrl, primaryEmail, currentTitle, currentCompanyName }
}

/** The input that adds a removed member again under the same id. The operation refuses null fields. */
export const restoreInput = (member: GroupMember, listId: string) => ({
  id: member.memberId,
  listId,
  memberType: member.memberType,
  ...(member.contactId && { contactId: member.contactId }),
  ...(member.companyId && { companyId: member.companyId }),
  ...(member.memberEmail && { email: member.memberEmail }),
  ...(member.memberDomain && { domain: member.memberDomain }),
})
