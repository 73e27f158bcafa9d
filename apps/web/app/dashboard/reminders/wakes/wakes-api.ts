import { cancelledWakeSchema, completedWakeSchema, movedWakeSchema, wakeListSchema } from '@zenqo/contracts/wakes.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'

const TIMEOUT_MS = 20_000
const WAKES_PATH = '/api/reminders/wakes'
const wakePath = (id: string) => `${WAKES_PATH}/${encodeURIComponent(id)}`

export type WakesApi = ReturnType<typeof createWakesApi>

/** A call that fails throws a `ServerError`. */
export function createWakesApi(scope: AccountScope) {
  const request = { scope, timeoutMs: TIMEOUT_MS }
  return {
    list: () => callServer(WAKES_PATH, { ...request, schema: wakeListSchema }),
    move: (id: string, at: Date) =>
      callServer(wakePath(id), {
        ...request,
        method: 'PATCH',
        body: { at: at.toISOString() },
        schema: movedWakeSchema,
      }),
    cancel: (id: string) => callServer(wakePath(id), { ...request, method: 'DELETE', schema: cancelledWakeSchema }),
    complete: (id: string, keepalive: boolean) =>
      callServer(wakePath(id), { ...request, keepalive, body: { action: 'complete' }, schema: completedWakeSchema }),
  }
}
