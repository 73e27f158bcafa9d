import type { InviteResponse } from '@zenqo/contracts/mail/effects.ts'
import { defineRecords } from '../../records/records.ts'

/** The mails that carry an invitation, by mail id. */
export const invitations = defineRecords<{ kind: 'outlook'; response: InviteResponse | null }>('mail.invitations')

/** Drafts of the assistant that wait in Needs you, by draft id. The area that keeps chat drafts writes them. */
export const recoveryDrafts = defineRecords<{
  instructionId: string
  itemId: string
  draftId: string
  draft: object
  title: string
  needsReview: string[]
  createdAt: string
}>('mail.recovery-drafts')
