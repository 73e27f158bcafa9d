import { callServer, type ServerRequest } from '@zenqo/hooks/server/call-server.ts'
import { isRefusal, ServerError } from '@zenqo/hooks/server/server-error.ts'
import { isRecord } from '@zenqo/contracts/json.ts'

export interface Reply {
  ok: boolean
  /** Of a refusal. */
  status: number | null
  /** Empty when it is not a JSON object. */
  body: Record<string, unknown>
  isReadable: boolean
}

const toReply = (status: number | null, body: unknown): Reply => ({
  ok: status === null,
  status,
  body: isRecord(body) ? body : {},
  isReadable: isRecord(body),
})

/** For routes whose refusals carry data. Throws only when no response arrived. */
export async function requestReply(path: string, request?: ServerRequest): Promise<Reply> {
  try {
    return toReply(null, await callServer(path, request))
  } catch (error) {
    if (isRefusal(error)) return toReply(error.status, error.body)
    throw error
  }
}

/** Also throws for a body that is not JSON: a gateway's error page says nothing about what the server did. */
export async function requestJsonReply(path: string, request?: ServerRequest): Promise<Reply> {
  const reply = await requestReply(path, request)
  if (!reply.isReadable) throw new ServerError('invalid')
  return reply
}

export function textField(body: Reply['body'], field: string): string | null {
  const value = body[field]
  return typeof value === 'string' && value ? value : null
}
