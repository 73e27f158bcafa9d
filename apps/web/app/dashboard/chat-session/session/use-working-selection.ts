import { useEffect, useEffectEvent } from 'react'
import { isQiroSurfacePath } from '../../navigation/conversation-address.ts'
import { usePathname } from '../../navigation/router.ts'
import { subscribeSelection, type getCurrentSelection } from '../../shell-signals/current-selection.ts'
import { retainWorkingSelection, workingContextForPath } from '../working-selection.ts'
import type { AgentChatSession } from './chat-session.ts'

/** Keeps the session's working selection for as long as the user stays with its subject. */
export function useWorkingSelection({ getState, setWorkingSelection }: AgentChatSession): void {
  const path = usePathname()

  const handleSelection = useEffectEvent((selection: ReturnType<typeof getCurrentSelection>) => {
    // Leaving a person's page to ask about them on the home screen keeps the context.
    if (selection === null && isQiroSurfacePath(path)) return
    setWorkingSelection(retainWorkingSelection(getState().workingSelection, selection))
  })
  useEffect(() => subscribeSelection(selection => handleSelection(selection)), [])

  useEffect(() => {
    if (!workingContextForPath(getState().workingSelection, path)) setWorkingSelection(null)
  }, [path, getState, setWorkingSelection])
}
