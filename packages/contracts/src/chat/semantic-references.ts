// The records that an answer names. The transcript turns their names into chips and links.

interface PersonFields {
  name: string
  headline?: string
  /** Why the person fits the question. */
  evidence?: string
  photoUrl?: string
  profileUrl?: string
}

export interface ContactReference extends PersonFields {
  kind: 'contact'
  contactId: string
}

/** A person who is not among the user's contacts. */
export interface ExternalReference extends PersonFields {
  kind: 'external'
  profileUrl: string
  personRef?: string
}

export type PersonReference = ContactReference | ExternalReference

export interface CompanyReference {
  kind: 'company'
  companyId: string
  name: string
  industry?: string
}

export type ObjectReference = { name: string; detail?: string } & (
  | { kind: 'email'; emailId: string }
  | { kind: 'email_thread'; threadId: string }
  | { kind: 'event'; eventId: string }
  | { kind: 'task'; taskId: string }
  | { kind: 'group'; groupId: string }
)

export type SemanticReference = PersonReference | CompanyReference | ObjectReference

export interface SemanticReferences {
  references: SemanticReference[]
  /** How many records matched, when the answer names only some. */
  totalMatched?: number
}

export const isPersonReference = (reference: SemanticReference): reference is PersonReference =>
  reference.kind === 'contact' || reference.kind === 'external'

/** Two references with the same identity name the same record. */
export function referenceIdentity(reference: SemanticReference): string {
  switch (reference.kind) {
    case 'contact':
      return `contact:${reference.contactId}`
    case 'external':
      return `external:${reference.personRef ?? reference.profileUrl}`
    case 'company':
      return `company:${reference.companyId}`
    case 'email':
      return `email:${reference.emailId}`
    case 'email_thread':
      return `email_thread:${reference.threadId}`
    case 'event':
      return `event:${reference.eventId}`
    case 'task':
      return `task:${reference.taskId}`
    case 'group':
      return `group:${reference.groupId}`
  }
}
