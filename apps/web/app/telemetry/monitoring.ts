import type { StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { reportError } from '@zenqo/local-db/window/report-error.ts'
import { promoteTo } from './monitoring/promoting-logger.ts'
import { monitoring } from './page-telemetry.ts'

/** Reports an error that keeps the local database from starting, and ignores any other. */
export const reportDatabaseError = (error: unknown) => reportError(error, monitoring.addAction)

/** Reports an error that the page has handled, such as a failed chat turn. */
export const reportHandledError = monitoring.addError

export const monitoringPromotingLogger = (logger: StructuredLogger) => promoteTo(monitoring, logger)
