import type { PersonReference, SemanticReference } from '@zenqo/contracts/chat/semantic-references.ts'
import { safeLinkedInProfileUrl } from '@zenqo/contracts/linkedin/addresses.ts'
import {
  FEED_HREF,
  groupHref,
  GROUPS_HREF,
  NETWORK_HREF,
  networkHref,
  profileHref,
  REMINDERS_HREF,
  taskHref,
  withQuery,
} from '../../navigation/addresses.ts'
import { homeConversationHref } from '../../navigation/conversation-address.ts'
import { INBOX_HREF, mailHref, threadHref } from '../../navigation/mail-address.ts'
import type { ContextPanelDispatch } from '../../rail/context-panel.tsx'

const PAGE_PATHS = new Map([
  ['inbox', INBOX_HREF],
  ['feed', FEED_HREF],
  ['calendar', INBOX_HREF],
  ['tasks', REMINDERS_HREF],
  ['people', NETWORK_HREF],
  ['companies', networkHref('companies')],
  ['groups', GROUPS_HREF],
  ['chat', homeConversationHref()],
])

const eventHref = (event: string) => withQuery(INBOX_HREF, { event })

const RECORD_PATHS = new Map<string, (id: string) => string>([
  ['profile', profileHref],
  ['people', profileHref],
  ['email', mailHref],
  ['calendar', eventHref],
  ['groups', groupHref],
  ['tasks', taskHref],
])

/** Where a navigation card leads; nowhere for a page that this version doesn't have. */
export function chatPageHref(page: string, entityId?: string | null): string | undefined {
  const recordHref = RECORD_PATHS.get(page)
  return entityId && recordHref ? recordHref(entityId) : PAGE_PATHS.get(page)
}

export function chatObjectHref(reference: SemanticReference): string | undefined {
  switch (reference.kind) {
    case 'email':
      return mailHref(reference.emailId)
    case 'email_thread':
      return threadHref(reference.threadId)
    case 'event':
      return eventHref(reference.eventId)
    case 'task':
      return taskHref(reference.taskId)
    case 'group':
      return groupHref(reference.groupId)
    default:
      return undefined
  }
}

/** A contact opens in the rail, anybody else on LinkedIn. */
export function openChatPerson(showProfile: ContextPanelDispatch['showProfile'], person: PersonReference): void {
  if (person.kind === 'contact') return showProfile('', person.contactId, 'manual', person.name)
  const url = safeLinkedInProfileUrl(person.profileUrl)
  if (url) window.open(url, '_blank', 'noopener,noreferrer')
}
