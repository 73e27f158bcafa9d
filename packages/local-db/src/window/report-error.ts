import { errorMessage } from '@zenqo/contracts/error-message.ts'
import { isRecord } from '@zenqo/contracts/json.ts'

/** Names the engine, the local database or its storage. */
const ENGINE_ERROR_SHAPE = /pglite|localdb|local-db|sync_position|idb:\/\//i

/** Sends a named event with its attributes. */
type SendAction = (name: string, attributes: Record<string, string>) => void

/** Reports to monitoring an error that keeps the local database from starting. Other errors are ignored. */
export function reportError(error: unknown, sendAction: SendAction) {
  const message = errorMessage(error)
  const stack = error instanceof Error ? (error.stack ?? '') : ''
  if (![message, stack].some(text => ENGINE_ERROR_SHAPE.test(text))) return
  const { code, correlationId } = isRecord(error) ? error : {}
  sendAction('error_engine_init_failure', {
    stage: ['bootstrap', 'migrate'].find(stage => stack.includes(stage)) ?? 'open',
    error_code: typeof code === 'string' ? code : 'unknown',
    ...(typeof correlationId === 'string' && { correlation_id: correlationId }),
  })
}
