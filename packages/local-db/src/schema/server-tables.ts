import type { TableDeclaration } from './table-declaration.ts'
import {
  memberInviteOwners,
  memberInvitations,
  memberInviteOccupancy,
  memberAdmissions,
  houseInvitations,
} from './tables/accounts/member-invitations.ts'
import { profiles } from './tables/accounts/profiles.ts'
import { publicCards, publicCardHandles } from './tables/accounts/public-cards.ts'
import { userSettings } from './tables/accounts/user-settings.ts'
import { workspaces, workspaceMembers } from './tables/accounts/workspaces.ts'
import { agentActionReceipts, agentActionReceiptItems } from './tables/assistant/action-receipts.ts'
import { agentRuns, agentToolCalls } from './tables/assistant/agent-runs.ts'
import { asks, askItems, askDevices, askActivities } from './tables/assistant/asks.ts'
import { attention } from './tables/assistant/attention.ts'
import { chatConversations, chatMessages } from './tables/assistant/chat.ts'
import { qiroComputerInstances, qiroComputerErrands, qiroComputerFiles } from './tables/assistant/computer.ts'
import {
  agentDiscoveryMissions,
  agentDiscoveryInvocations,
  agentDiscoveryEvents,
} from './tables/assistant/discovery-missions.ts'
import { discoveryNeeds, discoveryMatches } from './tables/assistant/discovery.ts'
import { intents, intentTargets, intentCommandReceipts } from './tables/assistant/intents.ts'
import { ledgerItems } from './tables/assistant/ledger-items.ts'
import { moments } from './tables/assistant/moments.ts'
import { outboundDrafts } from './tables/assistant/outbound-drafts.ts'
import { signals } from './tables/assistant/signals.ts'
import { channelBindings, channelMessages, textingTold, textingRungs } from './tables/assistant/texting.ts'
import { userMemory } from './tables/assistant/user-memory.ts'
import { calendarEvents, calendarEventAttendees } from './tables/calendar/calendar-events.ts'
import { cityCoordinates } from './tables/calendar/city-coordinates.ts'
import { globalCompanies, companyChanges } from './tables/companies/company-catalog.ts'
import { userCompanies } from './tables/companies/user-companies.ts'
import { linkedinConsent, linkedinSignin } from './tables/connections/linkedin-access.ts'
import { mcpConnections } from './tables/connections/mcp-connections.ts'
import { oauthSessions, providerConfigs } from './tables/connections/oauth.ts'
import { providerConnections } from './tables/connections/provider-connections.ts'
import { providerSecrets, emailSettings, calendarSettings } from './tables/connections/provider-settings.ts'
import { providerSubscriptions, providerSubscriptionAudits, syncRuns } from './tables/connections/provider-sync.ts'
import { webhookEvents, webhookFailures } from './tables/connections/webhooks.ts'
import { deviceJobs, deviceJobOps } from './tables/devices/device-jobs.ts'
import {
  fleetDevices,
  deviceRevocationEpochs,
  captureArmReceipts,
  fleetDeviceOrphanCleanup,
} from './tables/devices/fleet-devices.ts'
import { fleetJobs } from './tables/devices/fleet-jobs.ts'
import { linkedinSearchPages, linkedinAccountUsage } from './tables/devices/linkedin-usage.ts'
import { contactLists, contactListMembers } from './tables/groups/contact-lists.ts'
import { peopleListMembers, peopleListCells, peopleListFields, peopleListNotes } from './tables/groups/people-lists.ts'
import { peopleSets } from './tables/groups/people-sets.ts'
import { feedEvents } from './tables/home/feed-events.ts'
import { homeBoards } from './tables/home/home-boards.ts'
import { emailAttachments } from './tables/mail/email-attachments.ts'
import { emailTemplates } from './tables/mail/email-templates.ts'
import { inboxSplits } from './tables/mail/inbox-splits.ts'
import { mailThreads } from './tables/mail/mail-threads.ts'
import { mailboxMessages } from './tables/mail/mailbox-messages.ts'
import {
  mailboxMessageHeaders,
  mailAddressBounces,
  mailBodies,
  messageRecipients,
} from './tables/mail/message-details.ts'
import { scheduledEmails } from './tables/mail/scheduled-emails.ts'
import { mcpNoteBackfill } from './tables/notes-and-tasks/note-backfill.ts'
import { contactNotes, companyNotes } from './tables/notes-and-tasks/notes.ts'
import { snoozedItems } from './tables/notes-and-tasks/snoozed-items.ts'
import { tasks } from './tables/notes-and-tasks/tasks.ts'
import { contactTouches } from './tables/people/contact-touches.ts'
import { contacts } from './tables/people/contacts.ts'
import { discoveredProfiles } from './tables/people/discovered-profiles.ts'
import {
  contactIdentities,
  identityPeople,
  identityOwnerState,
  identityWork,
  identityCandidateKeys,
  identityEvidence,
  identityClusters,
} from './tables/people/identity-resolution.ts'
import { identityReviewItems } from './tables/people/identity-review-items.ts'
import { linkedinMutualReads, linkedinMutualEdges } from './tables/people/linkedin-mutuals.ts'
import { linkedinProfileChanges } from './tables/people/linkedin-profile-changes.ts'
import { personItemLinks } from './tables/people/person-item-links.ts'
import {
  globalProfiles,
  profileFacts,
  profileFactsIndexed,
  profileFactsControl,
} from './tables/people/profile-catalog.ts'
import { relationshipBriefs } from './tables/people/relationship-briefs.ts'

/** Every table of the product server. The mirror has those that `replication-registry.ts` names. */
export const SERVER_TABLES: readonly TableDeclaration[] = [
  memberInviteOwners,
  memberInvitations,
  memberInviteOccupancy,
  memberAdmissions,
  houseInvitations,
  profiles,
  publicCards,
  publicCardHandles,
  userSettings,
  workspaces,
  workspaceMembers,
  contactTouches,
  contacts,
  discoveredProfiles,
  contactIdentities,
  identityPeople,
  identityOwnerState,
  identityWork,
  identityCandidateKeys,
  identityEvidence,
  identityClusters,
  identityReviewItems,
  linkedinMutualReads,
  linkedinMutualEdges,
  linkedinProfileChanges,
  personItemLinks,
  globalProfiles,
  profileFacts,
  profileFactsIndexed,
  profileFactsControl,
  relationshipBriefs,
  globalCompanies,
  companyChanges,
  userCompanies,
  contactLists,
  contactListMembers,
  peopleListMembers,
  peopleListCells,
  peopleListFields,
  peopleListNotes,
  peopleSets,
  mcpNoteBackfill,
  contactNotes,
  companyNotes,
  snoozedItems,
  tasks,
  feedEvents,
  homeBoards,
  emailAttachments,
  emailTemplates,
  inboxSplits,
  mailThreads,
  mailboxMessages,
  mailboxMessageHeaders,
  mailAddressBounces,
  mailBodies,
  messageRecipients,
  scheduledEmails,
  calendarEvents,
  calendarEventAttendees,
  cityCoordinates,
  linkedinConsent,
  linkedinSignin,
  mcpConnections,
  oauthSessions,
  providerConfigs,
  providerConnections,
  providerSecrets,
  emailSettings,
  calendarSettings,
  providerSubscriptions,
  providerSubscriptionAudits,
  syncRuns,
  webhookEvents,
  webhookFailures,
  agentActionReceipts,
  agentActionReceiptItems,
  agentRuns,
  agentToolCalls,
  asks,
  askItems,
  askDevices,
  askActivities,
  attention,
  chatConversations,
  chatMessages,
  qiroComputerInstances,
  qiroComputerErrands,
  qiroComputerFiles,
  agentDiscoveryMissions,
  agentDiscoveryInvocations,
  agentDiscoveryEvents,
  discoveryNeeds,
  discoveryMatches,
  intents,
  intentTargets,
  intentCommandReceipts,
  ledgerItems,
  moments,
  outboundDrafts,
  signals,
  channelBindings,
  channelMessages,
  textingTold,
  textingRungs,
  userMemory,
  deviceJobs,
  deviceJobOps,
  fleetDevices,
  deviceRevocationEpochs,
  captureArmReceipts,
  fleetDeviceOrphanCleanup,
  fleetJobs,
  linkedinSearchPages,
  linkedinAccountUsage,
]
