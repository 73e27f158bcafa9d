import type { StructuredLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import type { ReactNode } from 'react'

// Where product analytics and monitoring go. Without them nothing is reported.

/** Counts pages and sessions. */
export const DesktopAnalytics = () => null

/** Tells whose they are. */
export const AuthIdentify: (props: { userId: string }) => ReactNode = () => null

/** Reports an error that keeps the local database from starting; others are none of its business. */
export const reportDatabaseError: (error: unknown) => void = () => {}

/** Reports the log's lines that tell how the local database does. */
export const monitoringPromotingLogger = (logger: StructuredLogger): StructuredLogger => logger
