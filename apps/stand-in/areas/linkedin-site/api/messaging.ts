/*
 * Serves two mailbox queries, one for a page of conversations and one for a page of a
 * conversation's messages, told apart by the part of queryId before its first dot. Both rebuild
 * the mailbox and page back in time: positionOf turns a cursor or a plain time into an exclusive
 * upper bound, and cursorAt writes the bound for a further page. The data lists urns, and the
 * entities they name go beside it.
 */
import type { Member } from '../network.ts'
import { apiError, normalized, type Visit, type VisitRoutes } from '../site.ts'
import { type Conversation, mailboxOf, type Message } from './mailbox.ts'
import { distinctEntities, type Entity } from './profile-entities.ts'

type Variable = (name: string) => string | undefined

export const messagingRoutes: VisitRoutes = {
  'GET /voyager/api/voyagerMessagingGraphQL/graphql': visit => {
    // Values are percent-encoded and the syntax around them is not, so the query must be read undecoded.
    const variables = /[?&]variables=([^&]*)/.exec(visit.url.search)?.[1] ?? ''
    // Takes the value up to the next comma or parenthesis: in (count:20,mailboxUrn:urn%3Ali%3Ax)
    // count is '20' and mailboxUrn is 'urn:li:x'. Decoding has to come after the match, or an
    // encoded comma would end a value early.
    const variable: Variable = name => {
      const value = new RegExp(`[(,]${name}:([^,()]*)`).exec(variables)?.[1]
      return value === undefined ? undefined : decodeURIComponent(value)
    }
    const query = visit.url.searchParams.get('queryId')?.split('.')[0]
    if (query === 'messengerConversations') return conversationPage(variable, visit)
    return query === 'messengerMessages' ? messagePage(variable, visit) : apiError(400)
  },
}

/** Always the viewer's own mailbox, whichever one was asked for. */
function conversationPage(variable: Variable, { viewer, network, now }: Visit): Response {
  const before = positionOf(variable('nextCursor'), variable('lastUpdatedBefore'))
  if (before === null || !variable('mailboxUrn')) return apiError(400)
  const older = mailboxOf(viewer, network, now).filter(conversation => lastOf(conversation).deliveredAt < before)
  const page = older.slice(0, Number(variable('count')))
  const last = page.at(-1)
  // The bound is exclusive, so the next page starts right after this page's last conversation.
  // With 25 conversations and a count of 20, the first page has a cursor, and the second has 5
  // conversations and null.
  const nextCursor = last && older.length > page.length ? cursorAt(lastOf(last).deliveredAt) : null
  const collection = { '*elements': page.map(({ urn }) => urn), metadata: { nextCursor } }
  // The viewer takes part in every conversation, so the same participant comes up once for each
  // one on the page.
  return normalized(
    { data: { messengerConversationsByCategoryQuery: collection } },
    distinctEntities(page.flatMap(conversationEntities)),
  )
}

function messagePage(variable: Variable, { viewer, network, now }: Visit): Response {
  const conversation = mailboxOf(viewer, network, now).find(({ urn }) => urn === variable('conversationUrn'))
  if (!conversation) return apiError(404)
  const cursor = variable('prevCursor')
  const before = positionOf(cursor, variable('deliveredAt'))
  if (before === null) return apiError(400)
  const older = conversation.messages.filter(message => message.deliveredAt < before)
  // Messages lie oldest first, so the negative start takes the newest ones before the bound: with
  // 25 older messages and a count of 20, those at index 5 to 24.
  const page = older.slice(-Number(variable('count') ?? variable('countBefore')))
  const metadata = {
    prevCursor: older.length > page.length ? cursorAt(page[0]!.deliveredAt) : null,
    nextCursor: older.length < conversation.messages.length ? cursorAt(before) : null,
  }
  // The key in the answer depends on whether the page was asked for by cursor or by time.
  const name = cursor ? 'messengerMessagesByConversation' : 'messengerMessagesByAnchorTimestamp'
  return normalized({ data: { [name]: { '*elements': page.map(({ urn }) => urn), metadata } } }, [
    ...page.map(message => messageEntity(message, conversation)),
    ...conversation.participants.map(participantEntity),
  ])
}

/**
 * Carries only the last message; the others come through messagePage.
 */
function conversationEntities(conversation: Conversation): Entity[] {
  const last = lastOf(conversation)
  const entity = {
    $type: 'com.linkedin.messenger.Conversation',
    entityUrn: conversation.urn,
    title: conversation.title,
    groupChat: conversation.participants.length > 2,
    lastActivityAt: last.deliveredAt,
    '*conversationParticipants': conversation.participants.map(participantUrnOf),
    messages: { '*elements': [last.urn] },
  }
  return [entity, messageEntity(last, conversation), ...conversation.participants.map(participantEntity)]
}

const messageEntity = (message: Message, conversation: Conversation): Entity => ({
  $type: 'com.linkedin.messenger.Message',
  entityUrn: message.urn,
  '*conversation': conversation.urn,
  '*sender': participantUrnOf(message.sender),
  '*actor': participantUrnOf(message.sender),
  deliveredAt: message.deliveredAt,
  body: { text: message.text },
  messageBodyRenderFormat: 'DEFAULT',
  subject: null,
  renderContent: [],
  renderContentFallbackText: null,
})

const participantEntity = (member: Member): Entity => ({
  $type: 'com.linkedin.messenger.MessagingParticipant',
  entityUrn: participantUrnOf(member),
  hostIdentityUrn: member.urn,
  participantType: {
    member: { firstName: { text: member.firstName }, lastName: { text: member.lastName } },
    organization: null,
    agent: null,
    custom: null,
  },
})

const participantUrnOf = (member: Member) => `urn:li:msg_messagingParticipant:${member.urn}`
const lastOf = (conversation: Conversation) => conversation.messages.at(-1)!

/** Holds parentheses and a comma, so that a client which doesn't encode them is refused. */
const cursorAt = (time: number) => `(before,${time})`

/**
 * A cursor wins over a time, so a malformed cursor gives null even beside a valid time.
 * '(before,1700)' gives 1700. Sent unencoded, the cursor is cut to an empty text at its first
 * parenthesis, which gives null and so a 400.
 */
function positionOf(cursor: string | undefined, time: string | undefined): number | null {
  const digits = cursor === undefined ? time : /^\(before,(\d+)\)$/.exec(cursor)?.[1]
  return digits && /^\d+$/.test(digits) ? Number(digits) : null
}
