import { z } from 'zod'

const Answer = z.object({ ok: z.literal(true), data: z.object({ bodyText: z.string().nullable() }) })

/** Bodies aren't mirrored, since few mails are ever opened. */
export async function fetchMailText(messageId: string, signal: AbortSignal): Promise<string> {
  const response = await fetch('/api/effects/mail.bodyFetch', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ payload: { messageId } }),
    signal,
  })
  return Answer.parse(await response.json()).data.bodyText ?? ''
}
