import type { InviteResponse } from '@zenqo/contracts/mail/effects.ts'
import { defineRecords } from '../../records/records.ts'

/** The mails that carry an invitation, by mail id. */
export const invitations = defineRecords<{ kind: 'outlook'; response: InviteResponse | null }>('mail.invitations')
