import { TELEMETRY_AUDIENCE_PATH } from '@zenqo/contracts/telemetry-audience.ts'
import { callServer, type ServerRequest } from '@zenqo/hooks/server/call-server.ts'

/** Returns the body unchecked. A failure throws a `ServerError`, with status 401 when there is no session. */
export type RequestAudience = (
  surface: string,
  options?: Pick<ServerRequest, 'signal' | 'timeoutMs'>,
) => Promise<unknown>

export const requestAudience: RequestAudience = (surface, options) =>
  callServer(`${TELEMETRY_AUDIENCE_PATH}?surface=${surface}`, { ...options, headers: { accept: 'application/json' } })
