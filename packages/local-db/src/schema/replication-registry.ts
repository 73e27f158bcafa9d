/*
 * Gathers the policies that the table files export and thereby fixes which tables a mirror has.
 * The workspace list alone feeds the table names and the filter lookup, while the record that
 * joins both lists is what the mirror's SQL generator takes by default. The order of the lists
 * carries through to the generated tables and indexes. A table whose policy is in neither list
 * gets no CREATE TABLE from that default, even if its own file exports one.
 */
import type { ReplicationPolicy } from './replication-policy.ts'
import { memberInviteOccupancyReplication } from './tables/accounts/member-invitations.ts'
import { workspaceMembersReplication, workspacesReplication } from './tables/accounts/workspaces.ts'
import { attentionReplication } from './tables/assistant/attention.ts'
import { chatConversationsReplication } from './tables/assistant/chat.ts'
import { discoveryMatchesReplication, discoveryNeedsReplication } from './tables/assistant/discovery.ts'
import { intentsReplication, intentTargetsReplication } from './tables/assistant/intents.ts'
import { ledgerItemsReplication } from './tables/assistant/ledger-items.ts'
import { calendarEventAttendeesReplication, calendarEventsReplication } from './tables/calendar/calendar-events.ts'
import { userCompaniesReplication } from './tables/companies/user-companies.ts'
import { mcpConnectionsReplication } from './tables/connections/mcp-connections.ts'
import { providerConnectionsReplication } from './tables/connections/provider-connections.ts'
import { fleetJobsReplication } from './tables/devices/fleet-jobs.ts'
import { contactListMembersReplication, contactListsReplication } from './tables/groups/contact-lists.ts'
import { feedEventsReplication } from './tables/home/feed-events.ts'
import { homeBoardsReplication } from './tables/home/home-boards.ts'
import { emailAttachmentsReplication } from './tables/mail/email-attachments.ts'
import { emailTemplatesReplication } from './tables/mail/email-templates.ts'
import { inboxSplitsReplication } from './tables/mail/inbox-splits.ts'
import { mailThreadsReplication } from './tables/mail/mail-threads.ts'
import { mailboxMessagesReplication } from './tables/mail/mailbox-messages.ts'
import { scheduledEmailsReplication } from './tables/mail/scheduled-emails.ts'
import { companyNotesReplication, contactNotesReplication } from './tables/notes-and-tasks/notes.ts'
import { snoozedItemsReplication } from './tables/notes-and-tasks/snoozed-items.ts'
import { tasksReplication } from './tables/notes-and-tasks/tasks.ts'
import { contactTouchesReplication } from './tables/people/contact-touches.ts'
import { contactsReplication } from './tables/people/contacts.ts'
import { identityReviewItemsReplication } from './tables/people/identity-review-items.ts'
import { linkedinProfileChangesReplication } from './tables/people/linkedin-profile-changes.ts'

/** What a workspace's mirror holds. Every other table stays on the server. */
export const REGISTRY: readonly ReplicationPolicy[] = [
  contactsReplication,
  contactTouchesReplication,
  userCompaniesReplication,
  linkedinProfileChangesReplication,
  identityReviewItemsReplication,
  discoveryNeedsReplication,
  discoveryMatchesReplication,
  ledgerItemsReplication,
  homeBoardsReplication,
  contactNotesReplication,
  companyNotesReplication,
  tasksReplication,
  snoozedItemsReplication,
  feedEventsReplication,
  calendarEventsReplication,
  calendarEventAttendeesReplication,
  mailboxMessagesReplication,
  mailThreadsReplication,
  attentionReplication,
  emailAttachmentsReplication,
  emailTemplatesReplication,
  inboxSplitsReplication,
  scheduledEmailsReplication,
  providerConnectionsReplication,
  mcpConnectionsReplication,
  chatConversationsReplication,
  intentsReplication,
  intentTargetsReplication,
  fleetJobsReplication,
  workspacesReplication,
  workspaceMembersReplication,
  contactListsReplication,
  contactListMembersReplication,
]

/** Delivered to the account, in every workspace. */
export const ACCOUNT_DELIVERY_REGISTRY: readonly ReplicationPolicy[] = [memberInviteOccupancyReplication]

/**
 * These are the SQL names from the declarations, not the names of the exports. The account's table
 * is missing here, so code that needs every table of the mirror has to take the keys of
 * `DELIVERY_REPLICATION_POLICIES` instead.
 */
export const REPLICATED_TABLE_NAMES = REGISTRY.map(policy => policy.table.name)

/** By table name, in the order of the mirror's tables. */
export const DELIVERY_REPLICATION_POLICIES: Readonly<Record<string, ReplicationPolicy>> = Object.fromEntries(
  [...REGISTRY, ...ACCOUNT_DELIVERY_REGISTRY].map(policy => [policy.table.name, policy]),
)

/** For the diagnostics: by what the server picks a workspace's rows of a table. Null when it is not in the registry. */
export function replicationFilterFor(table: string): 'self' | 'workspace' | 'pending' | null {
  // Only the workspace list is searched, so the account's table yields null although the mirror
  // holds it. The name must match the declared one exactly, including its case.
  const policy = REGISTRY.find(({ table: { name } }) => name === table)
  if (!policy) return null
  // Decided before the columns are looked at, so the answer for this table stays the same whether
  // or not it declares a `workspace_id`.
  if (table === 'workspaces') return 'self'
  // Looks for the column among the declared names and ignores the policy's visibility: a table
  // that only its owner may see still counts as 'workspace' when it has a `workspace_id`. A
  // registered table without that column is 'pending', which keeps it distinct from the null of an
  // unregistered one.
  return 'workspace_id' in policy.table.columns ? 'workspace' : 'pending'
}

/** Tells the server which schema the client's changes are written for. */
export const REPLICATION_SCHEMA_EPOCH = 3
