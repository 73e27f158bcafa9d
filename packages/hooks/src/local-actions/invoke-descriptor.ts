import type { LocalMutationDescriptor } from '@zenqo/local-db/outbox/local-mutation.ts'
import { notReady } from '@zenqo/local-db/outbox/operations/local-action-error.ts'
import { reportClientError } from './report-client-error.ts'

/** What a screen gets for a change. `message` is for people to read. */
export type DispatchResult<Value> = { ok: true; data: Value } | { ok: false; code: string; message: string }

export type Invocable<Input, Value> = Pick<LocalMutationDescriptor<Input, Value>, 'name' | 'invoke'>

/** Makes a change, and reports a failure to the server. Null: there is no database yet. */
export async function invokeDescriptor<Input, Value>(
  descriptor: Invocable<Input, Value> | null,
  input: Input,
): Promise<DispatchResult<Value>> {
  const result = descriptor ? await descriptor.invoke(input) : ({ ok: false, error: notReady() } as const)
  if (result.ok) return result
  const { code, userMessage: message } = result.error
  if (descriptor && code !== 'NOT_READY') reportClientError(descriptor.name, code)
  return { ok: false, code, message }
}
