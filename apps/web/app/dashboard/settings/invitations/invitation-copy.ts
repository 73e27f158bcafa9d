/*
 * Turns invitation data into the texts of the invitations view, without any state.
 */
import type { MemberInvitation, MemberInvitationSnapshot } from '@zenqo/contracts/member-invitations.ts'

function invitationsLeft(remaining: number): string {
  if (remaining === 0) return 'No invitations left'
  return `${remaining} ${remaining === 1 ? 'invitation' : 'invitations'} left`
}

export const invitationsLede = ({ capacity, remaining }: MemberInvitationSnapshot) =>
  `Zenqo is invite only at the moment. You can invite up to ${capacity} people. ${invitationsLeft(remaining)}. Whoever you invite is approved the moment they sign up.`

export const linkReach = (remaining: number) =>
  remaining === 1
    ? 'Works for the next person who signs up with it'
    : `Works for the next ${remaining} people who sign up with it`

const localDate = (instant: string) => new Date(instant).toLocaleDateString()

/**
 * The order matters: a join date wins over whatever `state` says. A sent invitation may lack its
 * date and then reads just "Sent".
 */
function deliveryState({ state, invitedAt, joinedAt }: MemberInvitation): string {
  if (joinedAt) return `Joined ${localDate(joinedAt)}`
  if (state !== 'sent') return 'Delivery pending'
  return invitedAt ? `Sent ${localDate(invitedAt)}` : 'Sent'
}

export function describeInvitation(invitation: MemberInvitation) {
  const { name, email } = invitation
  // The address appears once. With a name, the name is the label and the address opens the
  // description; without one, the address is the label and `filter` drops the empty part, which
  // leaves for example "Sent".
  return {
    label: name || email || 'Invitation',
    description: [name && email, deliveryState(invitation)].filter(Boolean).join(' · '),
  }
}
