import type { TurnPageContext } from '@zenqo/contracts/chat/turn-request.ts'
import { useCallback, useEffect } from 'react'
import { useAgentChatDispatch, useAgentChatSelector } from '../chat-session/use-agent-chat.ts'
import { retainWorkingSelection, workingContextForPath } from '../chat-session/working-selection.ts'
import { useRouteStateCapture } from '../navigation/route-state.ts'
import { usePathname } from '../navigation/router.ts'
import { useLatest } from '../navigation/use-latest.ts'
import { useContextPanelState } from '../rail/context-panel.tsx'
import { derivePageContext } from './host/page-context.ts'

/** Returns a stable getter for the page context of a turn that is sent now. */
export function useChatPageContext(): () => TurnPageContext {
  const { view, stack, anchor } = useContextPanelState().state
  const path = usePathname()
  const captureRouteState = useRouteStateCapture()
  const { clearWorkingContext } = useAgentChatDispatch()
  const selection = useAgentChatSelector(state => state.workingSelection)

  // A hover preview never counts as selected.
  const selectedView = stack.at(-1) ?? anchor?.view ?? null
  const selectedEntity = derivePageContext(selectedView, path).pageEntityRef
  const retained = selectedEntity ? retainWorkingSelection(selection, selectedEntity) : selection
  useEffect(() => {
    if (selection && !retained) clearWorkingContext(selection)
  }, [selection, retained, clearWorkingContext])

  const latest = useLatest((): TurnPageContext => {
    const context = derivePageContext(view, path, captureRouteState(), selectedView)
    const workingContext = context.workingContext ?? workingContextForPath(retained, path)
    return { ...context, ...(workingContext && { workingContext }) }
  })
  return useCallback(() => latest.current(), [latest])
}
