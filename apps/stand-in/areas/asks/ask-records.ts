import type { AskProof, AskState, InviteEvent, WireAsk } from '@zenqo/contracts/chat/ask.ts'
import { defineRecords } from '../../records/records.ts'

export interface Ask {
  id: string
  kind: string
  origin: string
  state: AskState
  face: WireAsk['face']
  accepts: AskProof[]
  conversationId: string | null
  openedAt: number
  islandUntil: number
  expiresAt: number
  /** The messages that an approval sends. */
  draftIds: string[]
  /** The event that an approval creates. */
  event?: InviteEvent
  /** Rises when the ask itself is edited. */
  version: number
  /** For scenes: it fails once it is approved, or it changes just before the first answer arrives. */
  twist?: 'fails' | 'changes'
}

export const askRecords = defineRecords<Ask>('asks')

export const stateOf = ({ state, expiresAt }: Ask, now: number): AskState =>
  state === 'open' && expiresAt <= now ? 'expired' : state
