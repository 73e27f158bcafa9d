import { err, ok } from '@zenqo/contracts/result.ts'
import { asRecord, type JsonRecord, member } from '../parsing/json-values.ts'
import { type DmParticipant, participant } from './participant.ts'
import {
  booleanOrNull,
  type Entities,
  referenceAt,
  referenceIndex,
  references,
  rowOf,
  textOrNull,
  urnOf,
} from './references.ts'
import { type DmMessagePageInput, type DmResult, isOwnerScopedDmUrn, messagePageInputError } from './scope.ts'

export type DmEventTime = { at: string; status: 'known' } | { at: null; status: 'missing' | 'invalid' }

export interface DmMessage {
  messageUrn: string
  conversationUrn: string
  backendUrn: string | null
  sender: DmParticipant
  actor: DmParticipant
  direction: 'inbound' | 'outbound' | 'unknown'
  deliveredAt: DmEventTime
  bodyText: string | null
  bodyFormat: string | null
  subject: string | null
  renderContent: unknown[] | null
  renderFallbackText: string | null
  incompleteRetriableData: boolean | null
}

export interface DmPageCoverage {
  kind: 'bounded_page'
  requestedCount: number
  returnedCount: number
  missingMessageUrns: string[]
  /** Leads to older messages. */
  previousCursor: string | null
  nextCursor: string | null
  /** LinkedIn said with an explicit null that nothing older exists. A missing cursor says nothing. */
  olderBoundaryKnown: boolean
  newerBoundaryKnown: boolean
}

type ConversationScope = Pick<DmMessagePageInput, 'ownerNativeUrn' | 'conversationUrn'>

export interface DmMessagePage extends ConversationScope {
  messages: DmMessage[]
  coverage: DmPageCoverage
}

export function dmEventTime(value: unknown): DmEventTime {
  if (value === undefined || value === null) return { at: null, status: 'missing' }
  const date = new Date(typeof value === 'number' && Number.isInteger(value) && value >= 0 ? value : NaN)
  return Number.isNaN(date.getTime()) ? { at: null, status: 'invalid' } : { at: date.toISOString(), status: 'known' }
}

export function parseDmMessagePage(response: unknown, input: DmMessagePageInput): DmResult<DmMessagePage> {
  const inputError = messagePageInputError(input)
  if (inputError) return err(inputError)
  const byAnchor = referenceIndex(response, 'messengerMessagesByAnchorTimestamp')
  const index = byAnchor.ok ? byAnchor : referenceIndex(response, 'messengerMessagesByConversation')
  if (!index.ok) return index
  const list = readMessages(index.data.collection, index.data.entities, input)
  if (!list.ok) return list

  const { ownerNativeUrn, conversationUrn, requestedCount } = input
  const { messages, missingMessageUrns } = list.data
  const returnedCount = messages.length + missingMessageUrns.length
  if (returnedCount > requestedCount) return err('page_limit_exceeded')
  const { prevCursor, nextCursor } = asRecord(index.data.collection.metadata)
  const coverage: DmPageCoverage = {
    kind: 'bounded_page',
    requestedCount,
    returnedCount,
    missingMessageUrns,
    previousCursor: textOrNull(prevCursor),
    nextCursor: textOrNull(nextCursor),
    olderBoundaryKnown: prevCursor === null,
    newerBoundaryKnown: nextCursor === null,
  }
  return ok({ ownerNativeUrn, conversationUrn, messages, coverage })
}

/** One message of another mailbox or conversation fails the whole collection. */
export function readMessages(
  collection: unknown,
  entities: Entities,
  scope: ConversationScope,
): DmResult<{ messages: DmMessage[]; missingMessageUrns: string[] }> {
  const elements = references(collection)
  if (!elements.ok) return elements
  const messages: DmMessage[] = []
  const missingMessageUrns: string[] = []
  for (const [urn, reference] of elements.data) {
    if (!isOwnerScopedDmUrn(urn, 'message', scope.ownerNativeUrn)) return err('invalid_scope')
    const row = rowOf(reference, entities)
    if (row && urnOf(referenceAt(row, 'conversation')) !== scope.conversationUrn) return err('invalid_scope')
    if (row) messages.push(messageOf(urn, row, entities, scope))
    else missingMessageUrns.push(urn)
  }
  return ok({ messages, missingMessageUrns })
}

function messageOf(messageUrn: string, row: JsonRecord, entities: Entities, scope: ConversationScope): DmMessage {
  const sender = participant(referenceAt(row, 'sender'), entities)
  const knownDirection = sender.nativeUrn === scope.ownerNativeUrn ? 'outbound' : 'inbound'
  return {
    messageUrn,
    conversationUrn: scope.conversationUrn,
    backendUrn: textOrNull(row.backendUrn),
    sender,
    actor: participant(referenceAt(row, 'actor'), entities),
    direction: sender.nativeUrn === null ? 'unknown' : knownDirection,
    deliveredAt: dmEventTime(row.deliveredAt),
    bodyText: textOrNull(member(row.body, 'text')),
    bodyFormat: textOrNull(row.messageBodyRenderFormat),
    subject: textOrNull(row.subject),
    renderContent: Array.isArray(row.renderContent) ? row.renderContent : null,
    renderFallbackText: textOrNull(row.renderContentFallbackText),
    incompleteRetriableData: booleanOrNull(row.incompleteRetriableData),
  }
}
