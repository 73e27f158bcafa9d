import type { Result } from '@zenqo/contracts/result.ts'

/** "invalid_scope" means that something is not of the owner's mailbox: callers take it as a change of account. */
type DmError = 'invalid_page' | 'invalid_scope' | 'page_limit_exceeded'
export type DmResult<Data> = Result<Data, DmError>

export const MAX_PAGE_ELEMENTS = 100
export const MAX_URN_LENGTH = 2048

export interface DmMessagePageInput {
  ownerNativeUrn: string
  conversationUrn: string
  requestedCount: number
  /** Leads to older messages. */
  previousCursor?: string | undefined
}

export const isOwnerUrn = (owner: string) => /^urn:li:fsd_profile:[\w-]+$/.test(owner)

/** Such as `urn:li:msg_conversation:(<owner>,<thread id>)`. */
export function isOwnerScopedDmUrn(value: unknown, kind: 'conversation' | 'message', owner: string): boolean {
  const prefix = `urn:li:msg_${kind}:(${owner},`
  if (!isOwnerUrn(owner) || typeof value !== 'string' || value.length > MAX_URN_LENGTH) return false
  return value.startsWith(prefix) && /^[\w+/=-]+\)$/.test(value.slice(prefix.length))
}

export function messagePageInputError({ conversationUrn, ownerNativeUrn, requestedCount }: DmMessagePageInput) {
  if (!isOwnerScopedDmUrn(conversationUrn, 'conversation', ownerNativeUrn)) return 'invalid_scope'
  const isBounded = Number.isInteger(requestedCount) && requestedCount >= 1 && requestedCount <= MAX_PAGE_ELEMENTS
  return isBounded ? null : 'page_limit_exceeded'
}
