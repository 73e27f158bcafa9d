import type { LocalActions } from '@zenqo/local-db/outbox/local-actions.ts'
import { createContext, use } from 'react'

export const LocalActionsContext = createContext<LocalActions | null>(null)

/** What the user can change; null while there is no database to change it in. */
export const useLocalActions = () => use(LocalActionsContext)
