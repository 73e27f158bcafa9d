import {
  DEVICE_CREDENTIAL_REJECTION_HEADER,
  DEVICE_CREDENTIAL_REJECTION_VALUE,
} from '@zenqo/contracts/devices/device-token.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { Handler } from '../http/routes.ts'
import type { Devices } from '../sessions/devices.ts'
import type { Account } from './access.ts'

interface GuardOptions {
  /** Refuses a request that names no user and workspace. By default the scope headers count only where they come. */
  requiresScope?: boolean
  /** The response when the caller expects another account; 409 by default. */
  onOtherScope?: () => Response
}

/** Wrap a handler in one of these: it then runs only for the right credential, and is told whose request it is. */
export interface Guards {
  signedIn(handler: Handler<{ account: Account }>, options?: GuardOptions): Handler
  device(handler: Handler<{ account: AccountScope; deviceId: string }>, options?: GuardOptions): Handler
}

export function createGuards(
  { userId, workspaceId }: AccountScope,
  accountOf: (request: Request) => Account | null,
  devices: Devices,
): Guards {
  return {
    signedIn: (handler, options) => call => {
      const account = accountOf(call.request)
      if (!account) return Response.json(UNAUTHORIZED, { status: 401 })
      return checkScope(call.request, account, options) ?? handler({ ...call, account })
    },
    device: (handler, options) => call => {
      const device = devices.identify(call.request)
      if (!device || device.isRefused) {
        const headers = { [DEVICE_CREDENTIAL_REJECTION_HEADER]: DEVICE_CREDENTIAL_REJECTION_VALUE }
        return Response.json(UNAUTHORIZED, { status: device ? 403 : 401, headers })
      }
      const account = { userId, workspaceId }
      return checkScope(call.request, account, options) ?? handler({ ...call, account, deviceId: device.deviceId })
    },
  }
}

const UNAUTHORIZED = { ok: false, code: 'AUTH_REQUIRED', error: 'unauthorized' }

const accountChanged = () =>
  Response.json(
    { ok: false, code: 'CONFLICT', error: 'account_changed', message: 'Your account changed.' },
    { status: 409 },
  )

function checkScope(
  { headers }: Request,
  { userId, workspaceId, sessionId }: AccountScope & { sessionId?: string },
  { requiresScope = false, onOtherScope = accountChanged }: GuardOptions = {},
) {
  const fits = (name: string, value: string, isRequired = requiresScope) => {
    const expected = headers.get(`x-zenqo-expected-${name}-id`)
    return expected === null ? !isRequired : expected === value
  }
  const isExpected =
    fits('user', userId) && fits('workspace', workspaceId) && (!sessionId || fits('session', sessionId, false))
  return isExpected ? null : onOtherScope()
}
