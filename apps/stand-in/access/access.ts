import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { admissionHeaders, MAX_LEASE_MS, schemaEpoch } from '@zenqo/local-db/engine/admission/admission.ts'

export interface Account extends AccountScope {
  sessionId: string
}

type RefusalCode =
  | 'session_rejected'
  | 'membership_revoked'
  | 'admission_changed'
  | 'admission_expired'
  | 'invalid_admission'

export interface Access {
  /** Whose request it is, or why it is refused. The caller says whom it expects to be, and is told when that's wrong. */
  check(request: Request): { account: Account } | { refusal: Response }
  /** From the next request on, everybody is refused for this reason; null ends that. */
  refuse(code: RefusalCode | null): void
}

/** `accountOf` reads the request's credentials. */
export function createAccess(accountOf: (request: Request) => Account | null): Access {
  let refusing: RefusalCode | null = null
  return {
    check(request) {
      if (refusing) return { refusal: refuse(refusing) }
      const account = accountOf(request)
      if (!account) return { refusal: refuse('session_rejected', 401) }
      const { 'x-zenqo-data-schema': schema, ...identity } = admissionHeaders({ ...account, ...newLease() })
      if (request.headers.get('x-zenqo-data-schema') !== schema) return { refusal: refuse('invalid_admission', 400) }
      // A client's first request can't know the session yet.
      const isOther = Object.entries(identity).some(([name, value]) => (request.headers.get(name) ?? value) !== value)
      return isOther ? { refusal: refuse('admission_changed') } : { account }
    },
    refuse(code) {
      refusing = code
    },
  }
}

const refuse = (code: RefusalCode, status = 403) => Response.json({ code }, { status })

export function newLease() {
  const verifiedAt = Date.now()
  return { schemaEpoch, verifiedAt, expiresAt: verifiedAt + MAX_LEASE_MS } as const
}
