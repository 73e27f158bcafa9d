import { err, ok } from '@zenqo/contracts/result.ts'
import { validatePinValue } from '../pins/pin-rules.ts'
import type { PinKey, VoyagerPins } from '../pins/pins.ts'
import { type DmMessagePageInput, type DmResult, isOwnerUrn, messagePageInputError } from './scope.ts'

const CONVERSATIONS_PER_PAGE = 20
const MAX_CURSOR_LENGTH = 4096
const INBOX_QUERY = 'query:(predicateUnions:List((conversationCategoryPredicate:(category:INBOX))))'

interface DmConversationPageInput {
  ownerNativeUrn: string
  /** Milliseconds since the epoch. A cursor overrides it. */
  before?: number | undefined
  cursor?: string | undefined
}

/** Without a cursor, the page ends at `now`. */
export function dmMessagePageUrl(pins: VoyagerPins, input: DmMessagePageInput, now: number): DmResult<string> {
  if (!hasValidPins(pins, 'dmMessagesQueryId', 'dmMessagesAnchorQueryId')) return err('invalid_page')
  const inputError = messagePageInputError(input)
  if (inputError) return err(inputError)
  const { requestedCount: count, previousCursor: cursor } = input
  if (!isValidCursor(cursor)) return err('invalid_page')

  const conversation = `conversationUrn:${restliValue(input.conversationUrn)}`
  return cursor === undefined
    ? urlOf(pins, 'dmMessagesAnchorQueryId', `deliveredAt:${now},${conversation},countBefore:${count},countAfter:0`)
    : urlOf(pins, 'dmMessagesQueryId', `${conversation},count:${count},prevCursor:${restliValue(cursor)}`)
}

export function dmConversationPageUrl(
  pins: VoyagerPins,
  input: DmConversationPageInput,
  now: number,
): DmResult<string> {
  const { ownerNativeUrn, before = now, cursor } = input
  if (!hasValidPins(pins, 'dmConversationsQueryId')) return err('invalid_page')
  if (!isOwnerUrn(ownerNativeUrn)) return err('invalid_scope')
  if (!Number.isSafeInteger(before) || before <= 0 || !isValidCursor(cursor)) return err('invalid_page')

  const mailbox = `${INBOX_QUERY},count:${CONVERSATIONS_PER_PAGE},mailboxUrn:${restliValue(ownerNativeUrn)}`
  const position = cursor === undefined ? `lastUpdatedBefore:${before}` : `nextCursor:${restliValue(cursor)}`
  return urlOf(pins, 'dmConversationsQueryId', `${mailbox},${position}`)
}

const urlOf = (pins: VoyagerPins, queryId: PinKey, variables: string) =>
  ok(`${pins.dmReadPath}?queryId=${pins[queryId]}&variables=(${variables})`)

const hasValidPins = (pins: VoyagerPins, ...queryIds: PinKey[]) =>
  ['dmReadPath' as const, ...queryIds].every(key => validatePinValue(key, pins[key]))

const isValidCursor = (cursor: string | undefined) =>
  cursor === undefined || (cursor.length > 0 && cursor.length <= MAX_CURSOR_LENGTH)

/** Stricter than `encodeURIComponent`: parentheses are syntax in Rest.li variables. */
const restliValue = (value: string) =>
  value.replace(/[^\w.~-]+/g, run => Buffer.from(run).toString('hex').toUpperCase().replace(/../g, '%$&'))
