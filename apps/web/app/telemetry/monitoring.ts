import type { StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'

// Where product analytics and monitoring go. Without them nothing is reported.

/** Reports an error that keeps the local database from starting; others are none of its business. */
export const reportDatabaseError: (error: unknown) => void = () => {}

/** Forwards the log records about the local database's health. */
export const monitoringPromotingLogger = (logger: StructuredLogger): StructuredLogger => logger

/** Reports an error that the page has handled, such as a failed chat turn. */
export const reportHandledError: (error: Error, context: Record<string, unknown>) => void = () => {}
