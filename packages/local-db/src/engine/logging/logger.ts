import { createCensor, REDACTED_PATHS } from './censor-paths.ts'
import { redactCredentialFields } from './redact-fields.ts'
import { redactCredentialText } from './redact-text.ts'
import { serializeError } from './serialize-error.ts'

const LEVELS = ['trace', 'debug', 'info', 'warn', 'error'] as const
export type LogLevel = (typeof LEVELS)[number]
export type LogFields = Readonly<Record<string, unknown>>

/** Writes named events with fields. What reads like a credential or like personal data never gets out. */
export interface StructuredLogger {
  trace(msg: string, meta?: LogFields): void
  debug(msg: string, meta?: LogFields): void
  info(msg: string, meta?: LogFields): void
  warn(msg: string, meta?: LogFields): void
  /** `error` is whatever was raised. */
  error(msg: string, error?: unknown, meta?: LogFields): void
  /** A logger whose records all carry these fields. */
  child(bindings: LogFields): StructuredLogger
}

export interface LogRecord {
  level: LogLevel
  /** ISO text, or the number that the logger's own clock gave. */
  time: string | number
  msg: string
  [field: string]: unknown
}

export interface LoggerOptions {
  /** Default "info". */
  level?: LogLevel
  now?: () => number
  /** Paths whose values are replaced; they take the place of the default ones. */
  redactionPaths?: readonly string[]
  /** Default: the console. */
  destination?: (record: LogRecord) => void
}

export function createLogger(options: LoggerOptions = {}): StructuredLogger {
  const { level = 'info', now, redactionPaths = REDACTED_PATHS, destination = writeToConsole } = options
  const lowest = LEVELS.indexOf(resolveLevel(level))
  const censor = createCensor(redactionPaths)

  const withBindings = (bindings: object): StructuredLogger => {
    const write = (level: LogLevel, msg: string, readFields: () => object) => {
      if (LEVELS.indexOf(level) < lowest) return
      try {
        const fields = censor({ ...bindings, ...redactRecord(readFields()) })
        const time = now ? now() : new Date().toISOString()
        destination({ ...fields, level, time, msg: redactCredentialText(msg) })
      } catch {
        // A record that cannot be written must not stop what it reports on.
      }
    }
    return {
      trace: (msg, meta = {}) => write('trace', msg, () => meta),
      debug: (msg, meta = {}) => write('debug', msg, () => meta),
      info: (msg, meta = {}) => write('info', msg, () => meta),
      warn: (msg, meta = {}) => write('warn', msg, () => meta),
      error: (msg, error, meta = {}) => write('error', msg, () => ({ err: serializeError(error), ...meta })),
      child: more => withBindings({ ...bindings, ...redactRecord(more) }),
    }
  }
  return withBindings({})
}

/** People's own windows stay quiet: there only warnings and errors are written. */
export function resolveLevel(requested: LogLevel, quiet = isProductionWindow()): LogLevel {
  return quiet && requested !== 'error' ? 'warn' : requested
}

const isProductionWindow = () => typeof window !== 'undefined' && import.meta.env?.PROD === true

function redactRecord(fields: object): object {
  const redacted = redactCredentialFields(fields)
  return typeof redacted === 'object' && redacted !== null ? redacted : { fields: redacted }
}

const writeToConsole = (record: LogRecord) =>
  console[record.level === 'trace' ? 'debug' : record.level](record.msg, record)
