import type { ComposerHandoff } from '@zenqo/contracts/chat/composer-handoff.ts'
import type { AttachmentRef } from '../../mailbox/attachment-ref.ts'

/** The address, compared in lower case, is a chip's identity. */
export interface RecipientChip {
  email: string
  name?: string
}

export type ComposeChannel = 'email' | 'linkedin'

export interface LinkedInRecipient {
  contactId: string
  name: string
  shortName?: string
  photoUrl?: string | null
  email?: string | null
  linkedinHandle?: string | null
}

/** Chips, or addresses separated by commas. */
type Recipients = string | readonly RecipientChip[]

/** The values that a composer opens with. */
export interface ComposeInitial {
  mode?: 'new' | 'edit-draft' | 'reply' | 'forward'
  /** Of a draft that exists; otherwise the composer makes an id. */
  draftId?: string
  /** The mail connection to send from. */
  accountId?: string
  /** Default: "email". */
  channel?: ComposeChannel
  to?: Recipients
  cc?: Recipients
  bcc?: Recipients
  subject?: string
  bodyText?: string
  bodyHtml?: string
  threadId?: string
  inReplyTo?: string
  references?: string
  attachments?: readonly AttachmentRef[]
  linkedInRecipient?: LinkedInRecipient
  /** A single addressee, for the window's header. */
  header?: { name: string; email: string }
  /** With it, the composer edits a draft of the chat. */
  chatHandoff?: ComposerHandoff
}
