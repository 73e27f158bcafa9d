/** The slices in which a table's rows are loaded. The conditions are sent, echoed and stored, so their text must not change. */
export type LoadingPolicy =
  /** Page by page, to the end. */
  | { kind: 'directory' }
  /** Small settings, read whole. */
  | { kind: 'configuration' }
  /** Only rows that something else points to. */
  | { kind: 'references' }
  /** Rows that match `where`. The rest is loaded on request, as history. */
  | { kind: 'current'; where: string }
  /** The days around today. A row with an end counts when it overlaps them. */
  | {
      kind: 'window'
      column: string
      endColumn?: string
      /** Rows that count however old they are. */
      currentWhere?: string
      pastDays: number
      futureDays: number
    }
  /** By folder and by thread. */
  | { kind: 'mailbox' }

export const loadingPolicies: Readonly<Record<string, LoadingPolicy>> = {
  contacts: { kind: 'directory' },
  contact_touches: { kind: 'references' },
  user_companies: { kind: 'directory' },
  linkedin_profile_changes: { kind: 'references' },
  identity_review_items: { kind: 'current', where: "status = 'open'" },
  discovery_needs: { kind: 'directory' },
  discovery_matches: { kind: 'directory' },
  ledger_items: { kind: 'current', where: "status = 'open'" },
  home_boards: { kind: 'configuration' },
  contact_notes: { kind: 'references' },
  company_notes: { kind: 'references' },
  tasks: { kind: 'current', where: 'completed = false' },
  snoozed_items: { kind: 'current', where: "status = 'pending'" },
  feed_events: {
    kind: 'window',
    column: 'created_at',
    currentWhere: 'is_pinned = true',
    pastDays: 30,
    futureDays: 1,
  },
  calendar_events: { kind: 'window', column: 'start_time', endColumn: 'end_time', pastDays: 30, futureDays: 90 },
  calendar_event_attendees: { kind: 'references' },
  mailbox_messages: { kind: 'mailbox' },
  mail_threads: { kind: 'directory' },
  attention: { kind: 'directory' },
  email_attachments: { kind: 'references' },
  email_templates: { kind: 'configuration' },
  inbox_splits: { kind: 'configuration' },
  scheduled_emails: { kind: 'current', where: "status NOT IN ('sent', 'cancelled')" },
  provider_connections: { kind: 'configuration' },
  mcp_connections: { kind: 'configuration' },
  chat_conversations: { kind: 'window', column: 'updated_at', pastDays: 90, futureDays: 1 },
  intents: { kind: 'current', where: "status IN ('proposed', 'active', 'paused')" },
  intent_targets: { kind: 'references' },
  fleet_jobs: { kind: 'window', column: 'created_at', pastDays: 7, futureDays: 1 },
  workspaces: { kind: 'configuration' },
  workspace_members: { kind: 'configuration' },
  contact_lists: { kind: 'directory' },
  contact_list_members: { kind: 'directory' },
  member_invite_occupancy: { kind: 'current', where: "state <> 'revoked'" },
}

/** Columns by which a table's rows can be asked for: all that hold a given id. */
export const relatedColumns: Readonly<Record<string, readonly string[]>> = {
  contacts: ['current_company_gid'],
  contact_touches: ['contact_id'],
  user_companies: ['global_company_id'],
  linkedin_profile_changes: ['contact_id'],
  contact_notes: ['contact_id'],
  company_notes: ['company_id'],
  tasks: ['unified_contact_id', 'company_id'],
  feed_events: ['contact_id', 'company_id'],
  calendar_event_attendees: ['event_id', 'contact_id'],
  mailbox_messages: ['from_contact_id'],
  attention: ['contact_id'],
  email_attachments: ['message_id'],
  intent_targets: ['intent_id'],
  contact_list_members: ['list_id', 'contact_id', 'company_id'],
}

/** Named searches with one parameter. For LIKE it is a pattern in lower case. */
export const lookupPredicates: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  contacts: {
    self_owner_id: 'is_self = true AND is_archived = false AND user_id = $1',
    email: '(lower(primary_email) LIKE $1 OR lower(work_email) LIKE $1 OR lower(personal_email) LIKE $1)',
    linkedin_public_id: 'lower(linkedin_public_id) = $1',
  },
  user_companies: { website_domain: 'lower(website) LIKE $1' },
  contact_notes: { tagged_id: '$1::uuid = ANY(tagged_ids)' },
  company_notes: { tagged_id: '$1::uuid = ANY(tagged_ids)' },
}

/** The folders that can be asked for. */
export const mailFolders = ['inbox', 'sent', 'archive', 'spam', 'trash', 'starred', 'drafts', 'all'] as const
export const MAIL_ORDER = 'received_at DESC NULLS LAST, id DESC'
/** Finds a thread by an id that can be either of the two. The parameters are the id as uuid and as text. */
export const THREAD_IDENTITY = '(conversation_id = $1::uuid OR thread_id = $2)'

/** How much is asked for or held at once. */
export const limits = {
  /** Rows of a page of mail. */
  mailboxPage: 60,
  /** Ids in one request for rows. */
  referenceIds: 60,
  /** Rows of any other page, and the most that one answer may bring. */
  registryPage: 500,
  /** Requests under way, and units of one local transaction. */
  subsetConcurrency: 4,
  /** Changes that wait for their commit. */
  bufferedChangeBytes: 64 * 1024 * 1024,
  bufferedChangeRows: 65_536,
}
