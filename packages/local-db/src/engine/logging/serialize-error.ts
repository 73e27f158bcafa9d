import { redactCredentialFields } from './redact-fields.ts'

const MAXIMUM_CAUSES = 8
const TELLING_MEMBERS = ['code', 'correlationId', 'httpStatus'] as const

/** What a log record keeps of a failure: nothing but the members named here, whatever else hangs on it. */
export function serializeError(value: unknown, causes = MAXIMUM_CAUSES): Record<string, unknown> {
  if (value === null || value === undefined || typeof value === 'string') return { message: String(value) }
  if (!(value instanceof Error)) return { message: jsonText(redactCredentialFields(value)) }
  const members: Record<string, unknown> = { name: value.name, message: value.message, stack: value.stack }
  for (const name of TELLING_MEMBERS) if (name in value) members[name] = Reflect.get(value, name)
  if ('issues' in value && Array.isArray(value.issues)) members['issues'] = value.issues
  if (value.cause !== undefined && value.cause !== null && causes > 0) {
    members['cause'] = serializeError(value.cause, causes - 1)
  }
  return members
}

const jsonText = (value: unknown) =>
  JSON.stringify(value, (_key, inner: unknown) => (typeof inner === 'bigint' ? String(inner) : inner)) ?? String(value)
