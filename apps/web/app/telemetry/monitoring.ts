import type { StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'

// Where product analytics and monitoring go. Without them nothing is reported.

/** Reports an error that keeps the local database from starting; others are none of its business. */
export const reportDatabaseError: (error: unknown) => void = () => {}

/** Reports the log's lines that tell how the local database does. */
export const monitoringPromotingLogger = (logger: StructuredLogger): StructuredLogger => logger
