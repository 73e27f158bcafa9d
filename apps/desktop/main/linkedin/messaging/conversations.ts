import { err, ok } from '@zenqo/contracts/result.ts'
import { asList, type JsonRecord, member } from '../parsing/json-values.ts'
import { dmEventTime, type DmEventTime, type DmMessage, readMessages } from './messages.ts'
import { type DmParticipant, participant } from './participant.ts'
import {
  booleanOrNull,
  type Entities,
  referenceAt,
  referenceIndex,
  references,
  rowOf,
  textOrNull,
} from './references.ts'
import { type DmResult, isOwnerScopedDmUrn, isOwnerUrn, MAX_PAGE_ELEMENTS } from './scope.ts'

export interface DmConversation {
  conversationUrn: string
  groupChat: boolean | null
  title: string | null
  /** The owner included. */
  participants: DmParticipant[]
  participantsComplete: boolean
  lastActivityAt: DmEventTime
  messages: DmMessage[]
  missingMessageUrns: string[]
  incompleteRetriableData: boolean | null
}

export interface DmConversationPage {
  ownerNativeUrn: string
  conversations: DmConversation[]
  missingConversationUrns: string[]
  returnedCount: number
  /** Leads to older conversations. */
  nextCursor: string | null
  /** LinkedIn said with an explicit null that the list ends here. */
  olderBoundaryKnown: boolean
  coverage: 'bounded_page'
}

export function parseDmConversationPage(response: unknown, ownerNativeUrn: string): DmResult<DmConversationPage> {
  if (!isOwnerUrn(ownerNativeUrn)) return err('invalid_scope')
  const index = referenceIndex(response, 'messengerConversationsByCategoryQuery')
  if (!index.ok) return index
  const { collection, entities } = index.data
  const elements = references(collection)
  if (!elements.ok) return elements

  const conversations: DmConversation[] = []
  const missingConversationUrns: string[] = []
  for (const [urn, reference] of elements.data) {
    if (!isOwnerScopedDmUrn(urn, 'conversation', ownerNativeUrn)) return err('invalid_scope')
    const row = rowOf(reference, entities)
    const conversation = row && readConversation(urn, row, entities, ownerNativeUrn)
    if (!conversation) missingConversationUrns.push(urn)
    else if (conversation.ok) conversations.push(conversation.data)
    else return conversation
  }
  const nextCursor = member(collection.metadata, 'nextCursor')
  return ok({
    ownerNativeUrn,
    conversations,
    missingConversationUrns,
    returnedCount: elements.data.size,
    nextCursor: textOrNull(nextCursor),
    olderBoundaryKnown: nextCursor === null,
    coverage: 'bounded_page',
  })
}

function readConversation(
  conversationUrn: string,
  row: JsonRecord,
  entities: Entities,
  ownerNativeUrn: string,
): DmResult<DmConversation> {
  const messages = readMessages(row.messages, entities, { ownerNativeUrn, conversationUrn })
  if (!messages.ok) return messages
  const members = asList(referenceAt(row, 'conversationParticipants'))
  if (members.length > MAX_PAGE_ELEMENTS) return err('page_limit_exceeded')
  const participants = members.map(reference => participant(reference, entities))
  return ok({
    conversationUrn,
    groupChat: booleanOrNull(row.groupChat),
    title: textOrNull(row.title),
    participants,
    participantsComplete: participants.length > 0 && participants.every(({ kind }) => kind !== 'unknown'),
    lastActivityAt: dmEventTime(row.lastActivityAt),
    ...messages.data,
    incompleteRetriableData: booleanOrNull(row.incompleteRetriableData),
  })
}
