const MAX_DETAIL_LENGTH = 500

type Log = (detail: unknown, message?: string) => void

/** The shape that the WhatsApp Web client expects of a logger. */
export interface WhatsAppLogger {
  level: string
  child(bindings: Record<string, unknown>): WhatsAppLogger
  trace: Log
  debug: Log
  info: Log
  warn: Log
  error: Log
}

const silent: Log = () => {}

/** Writes warnings and errors only: at the lower levels the client logs keys and message contents. */
export function createWhatsAppLogger(
  write: (line: string) => void,
  bindings: Record<string, unknown> = {},
): WhatsAppLogger {
  const scope = Object.keys(bindings).length > 0 ? ` ${encode(bindings)}` : ''
  const log =
    (level: string): Log =>
    (detail, message = '') =>
      write(`[whatsapp] ${level}${scope} ${message} ${describe(detail)}`.trim())
  return {
    level: 'warn',
    child: more => createWhatsAppLogger(write, { ...bindings, ...more }),
    trace: silent,
    debug: silent,
    info: silent,
    warn: log('warn'),
    error: log('error'),
  }
}

function describe(detail: unknown): string {
  if (detail instanceof Error) return detail.message
  return typeof detail === 'string' ? detail : encode(detail).slice(0, MAX_DETAIL_LENGTH)
}

function encode(value: unknown): string {
  try {
    return JSON.stringify(value, (_, member) => (member instanceof Error ? member.message : member)) ?? ''
  } catch {
    // A cycle or a BigInt. Logging must not throw.
    return ''
  }
}
