import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import { isUuid } from '@zenqo/contracts/fields.ts'
import { record } from '@zenqo/contracts/json.ts'
import { readServer } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { CHAT_ENDPOINT } from '../stream/routes.ts'
import type { TranscriptKeep } from '../transcript-store.ts'

export const LOAD_FAILED_COPY = 'Failed to load conversation.'

/** The server answered, but not with the history. A lost connection is a different error. */
export class ChatHistoryRefusedError extends Error {
  override readonly name = 'ChatHistoryRefusedError'
  readonly status: number

  constructor(status: number) {
    super(LOAD_FAILED_COPY)
    this.status = status
  }
}

/** Whether the conversation is gone, or is not this user's. */
export const conversationRefused = (error: unknown) =>
  error instanceof ChatHistoryRefusedError && (error.status === 404 || error.status === 403)

export const defaultHistoryEndpoint = (id: string) => `${CHAT_ENDPOINT}/${id}`

export interface ChatHistory {
  messages: CanonicalChatMessage[]
  /** The conversation's last change, in milliseconds since the epoch. */
  updatedAt: number | null
}

interface HistoryRequest {
  id: string
  signal: AbortSignal
  keep?: TranscriptKeep | null
}

/** Reads a conversation as the server has saved it, and brings its kept copy up to date. */
export async function readCanonicalHistory({ id, signal, keep }: HistoryRequest): Promise<ChatHistory> {
  const fetchedAt = Date.now()
  const bytes = await fetchHistory(id, signal).catch(async (error: unknown) => {
    if (conversationRefused(error)) await keep?.store.forget(keep.owner, id)
    throw error
  })

  const body = record(JSON.parse(new TextDecoder().decode(bytes)))
  const conversation = record(body?.conversation)
  if (conversation && conversation.id !== id) throw new Error('Conversation identity changed.')
  if (!Array.isArray(body?.messages)) throw new Error('Conversation history is malformed.')
  const updatedAt = Date.parse(String(conversation?.updatedAt))
  const history = { messages: body.messages, updatedAt: Number.isFinite(updatedAt) ? updatedAt : null }

  if (keep && !signal.aborted) {
    if (conversation?.isArchived === true) await keep.store.forget(keep.owner, id)
    else void keep.store.write(keep.owner, id, { ...history, fetchedAt, bytes: bytes.byteLength })
  }
  return history
}

async function fetchHistory(id: string, signal: AbortSignal): Promise<ArrayBuffer> {
  // The id comes from the page's address. As a raw path segment it could reach another route with the user's token.
  if (!isUuid(id)) throw new ChatHistoryRefusedError(404)
  try {
    return await readServer(defaultHistoryEndpoint(id), { signal }, response => response.arrayBuffer())
  } catch (error) {
    const status = errorStatus(error)
    throw status === null ? error : new ChatHistoryRefusedError(status)
  }
}
