import type { Transaction } from '@electric-sql/pglite'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { LocalActionError } from '@zenqo/local-db/outbox/operations/local-action-error.ts'
import type { Operation } from '@zenqo/local-db/outbox/operations/operation.ts'
import type { Decision } from './journal.ts'

const STATUSES = { VALIDATION: 422, NOT_FOUND: 404, CONFLICT: 409, NOT_READY: 503, INTERNAL: 500 }

/** Makes a client's change with the client's own code, and returns it; of one that can't be made nothing stays. */
export async function decide(
  transaction: Transaction,
  operation: Operation,
  payload: unknown,
  { userId, workspaceId }: AccountScope,
): Promise<Decision> {
  const parsed = operation.schema.safeParse(payload)
  if (!parsed.success) return refusal('VALIDATION', parsed.error.message)
  await transaction.exec('SAVEPOINT change')
  try {
    const context = { userId, workspaceId, localDb: transaction, intentCreatedAt: Date.now(), delivered: null }
    const { value } = await operation.apply(context, parsed.data)
    return { status: 200, body: { data: value } }
  } catch (error) {
    await transaction.exec('ROLLBACK TO change')
    if (error instanceof LocalActionError) return refusal(error.code, error.userMessage)
    if (isRefusedByTable(error)) return refusal('CONFLICT', error.message)
    throw error
  }
}

export const refusal = (code: LocalActionError['code'], message: string): Decision => ({
  status: STATUSES[code],
  body: { code, message },
})

/** The row doesn't fit its columns, or what it belongs to is gone. */
const isRefusedByTable = (error: unknown): error is Error =>
  error instanceof Error && 'code' in error && /^(22|23)/.test(String(error.code))
