const MAX_MESSAGE_LENGTH = 60
const MAX_CODE_LENGTH = 100

/** In this order: the later patterns would break up what the earlier ones look for. */
const REDACTIONS: [RegExp, string][] = [
  [/urn:li:[a-z_]+:[^\s,)"']*/gi, 'urn'],
  [/[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g, 'email'],
  [/https?:\/\/\S*/g, 'url'],
  [/[\w-]{16,}/g, 'token'],
  [/\d{4,}/g, 'n'],
  [/[^\w .,:()-]/g, ' '],
  [/\s+/g, ' '],
]

/** A code for the server that says what went wrong, without anything that could identify a person. */
export function sanitizedDeviceError(error: unknown): string {
  const name = error instanceof Error && /^[A-Za-z]{1,40}$/.test(error.name) ? error.name : 'Error'
  const raw = error instanceof Error ? error.message : error
  const redacted = REDACTIONS.reduce(
    (text, [pattern, word]) => text.replace(pattern, word),
    typeof raw === 'string' ? raw : '',
  )
  const message = redacted.trim().slice(0, MAX_MESSAGE_LENGTH)
  return ['device_error', name, message].filter(Boolean).join(':').slice(0, MAX_CODE_LENGTH)
}
