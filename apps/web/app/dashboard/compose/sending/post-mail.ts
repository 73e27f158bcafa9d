import { requestReply, textField } from '../server/reply.ts'
import { refused, type SendResult, SERVER_UNREACHABLE } from './send-result.ts'

/** The server sends each draft id once, so every failure is safe to retry. */
export async function postMail(effect: 'mail.send' | 'mail.sendDraft', payload: object): Promise<SendResult> {
  const request = { body: { payload }, keepalive: effect === 'mail.sendDraft' }
  const reply = await requestReply(`/api/effects/${effect}`, request).catch(() => null)
  if (!reply) return refused(SERVER_UNREACHABLE)
  if (reply.ok && reply.body['ok'] !== false) return { ok: true }
  return refused(textField(reply.body, 'message') ?? `Send failed (${reply.status ?? 200})`)
}
