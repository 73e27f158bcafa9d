import type { messages } from '@electric-sql/pglite'

/** Part of what the backend returns for a statement. */
export type BackendMessage = messages.BackendMessage
