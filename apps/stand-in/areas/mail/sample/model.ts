import type { NewRowOf } from '@zenqo/local-db/schema/table-row.ts'
import type { mailThreads } from '@zenqo/local-db/schema/tables/mail/mail-threads.ts'
import type { MailAccount, Owner } from '../../../sample/world/owner.ts'
import type { Person } from '../../../sample/world/people.ts'

export interface Party {
  email: string
  name: string
  contactId?: string
  companyId?: string
}

export interface SampleMail {
  id: string
  providerId: string
  headerId: string
  from: Party
  to: readonly Party[]
  cc?: readonly Party[]
  bcc?: readonly Party[]
  replyTo?: string
  sentAt: number
  folder: 'inbox' | 'archive' | 'trash' | 'spam' | 'sent' | 'drafts'
  /** The sender's own words, of which the snippet is made. */
  words: string
  text: string
  html: string | null
  files: readonly { id: string; name: string; contentId?: string }[]
  isUnread?: boolean
  isStarred?: boolean
  draftOrigin?: 'qiro'
  /** The mail comes from a list, which can be left in this way. */
  unsubscribe?: 'oneClick' | 'browser' | 'mailto'
}

export interface SampleConversation {
  /** Null for mails that only their headers hold together, and for a draft that answers nothing. */
  ids: { id: string; providerId: string } | null
  account: MailAccount
  subject: string
  companyId?: string | undefined
  /** Oldest first. */
  mails: readonly SampleMail[]
  /** What the classifier made of it. */
  verdict: Partial<NewRowOf<typeof mailThreads>>
}

const JUDGED = { needs_you: false, waiting: false, classified_revision: 1, classifier_version: 'sample' }
export const PERSONAL = { ...JUDGED, category: 'conversation', important: true, provider_pile: 'main' }
export const automated = (category: string) => ({
  ...JUDGED,
  category,
  has_calendar: category === 'calendar',
  important: false,
  provider_pile: 'rest',
})

export const partyOf = ({ email, name, id, company }: Person): Party => ({
  email,
  name,
  contactId: id,
  companyId: company.id,
})
export const ownParty = ({ name, contactId }: Owner, { email }: MailAccount): Party => ({ email, name, contactId })
