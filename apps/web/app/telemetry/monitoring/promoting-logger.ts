/*
 * Wraps a logger so that each call reaches the base logger first, and errors and listed messages
 * then go to monitoring. Trace and debug stay with the base. A child is wrapped in the same way,
 * but its bindings reach the base logger only.
 */
import type { LogFields, StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { browserEventNames } from '../events/log-events.ts'
import type { MonitoringClients } from './monitoring.ts'

/** Also reports errors and listed events to monitoring, whatever the base logger's level. */
export function promoteTo(
  monitoring: Pick<MonitoringClients, 'addAction' | 'addError'>,
  base: StructuredLogger,
): StructuredLogger {
  function emitMonitoringAction(message: string, fields: LogFields = {}) {
    if (browserEventNames.has(message)) monitoring.addAction(message, fields)
  }
  const promoting = (level: 'info' | 'warn') => (message: string, fields?: LogFields) => {
    base[level](message, fields)
    emitMonitoringAction(message, fields)
  }
  return {
    trace: (message, fields) => base.trace(message, fields),
    debug: (message, fields) => base.debug(message, fields),
    info: promoting('info'),
    warn: promoting('warn'),
    error(message, error, fields) {
      base.error(message, error, fields)
      // `fields` is spread last, so a field named `event` replaces the message. A value that is
      // not an `Error` gets a new one around it and is kept as `detail`.
      if (error instanceof Error) monitoring.addError(error, { event: message, ...fields })
      else monitoring.addError(new Error(message), { event: message, detail: error, ...fields })
      // A listed message is thus reported twice, as an error and as an action.
      emitMonitoringAction(message, fields)
    },
    child: bindings => promoteTo(monitoring, base.child(bindings)),
  }
}
