import { type DeskAsk, deskAskSchema } from '@zenqo/contracts/chat/ask.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus, ServerError } from '@zenqo/hooks/server/server-error.ts'
import { askPath } from '../server/paths.ts'
import { requestJsonReply, requestReply, textField } from '../server/reply.ts'

export type AskDecision = 'approve' | 'not_now'
export type AskVersion = Pick<DeskAsk, 'id' | 'actionHash' | 'nonce'>

export type AskOutcome =
  | { status: 'working' | 'done' | 'dismissed'; ask: DeskAsk | null }
  | { status: 'failed'; ask: DeskAsk | null; code: string | null }

export const parseDeskAsk = (value: unknown): DeskAsk | null => deskAskSchema.safeParse(value).data ?? null

/** Null when the server refuses, so that the caller keeps the list it has. */
export async function readOpenDeskAsks(signal?: AbortSignal): Promise<DeskAsk[] | null> {
  const { ok, body } = await requestReply('/api/asks/open', { signal })
  const asks = body['asks']
  return ok && Array.isArray(asks) ? asks.flatMap(ask => parseDeskAsk(ask) ?? []) : null
}

/** "gone": the server no longer knows the ask. Null: it could not be read. */
export async function readDeskAsk(id: string): Promise<DeskAsk | 'gone' | null> {
  try {
    return parseDeskAsk((await callServer<{ ask?: unknown } | null>(`${askPath(id)}?messages=none`))?.ask)
  } catch (error) {
    return errorStatus(error) === 404 ? 'gone' : null
  }
}

/** Throws only when the server gave no verdict; the decision may have been taken all the same. */
export async function answerDeskAsk({ id, actionHash, nonce }: AskVersion, decision: AskDecision): Promise<AskOutcome> {
  const expected = actionHash && nonce ? { actionHash, nonce } : undefined
  const request = { body: { decision, proof: 'session', expected } } as const
  const { ok, status: httpStatus, body } = await requestJsonReply(`${askPath(id)}/answer`, request)
  if (httpStatus && httpStatus >= 500) throw new ServerError('refused', { status: httpStatus, body })
  const ask = parseDeskAsk(body['ask'])
  const status = body['status']
  if (ok && (status === 'accepted' || status === 'working')) return { status: 'working', ask }
  if (ok && (status === 'done' || status === 'dismissed')) return { status, ask }
  return { status: 'failed', ask, code: textField(body, 'code') }
}
