import { useMemo } from 'react'
import type { AgentChatTurn } from '../chat-session/turns.ts'
import { useChatTab } from './chat-tab.tsx'
import { selectMentionedPeople } from './rail/mentioned-people.ts'
import { selectReferencedObjects } from './rail/referenced-objects.ts'
import { useRailTurns } from './rail/use-rail-turns.ts'

const hasRailContent = (turns: readonly AgentChatTurn[]) =>
  turns.some(turn => turn.workSteps.length > 0) ||
  selectMentionedPeople(turns).length > 0 ||
  selectReferencedObjects(turns).length > 0

/** What the shown conversation, or the hovered row of the history, has for the rail. */
export function useChatRail(isConversationShown: boolean): 'none' | 'context' | 'history' {
  const { railTab, historyPreview } = useChatTab()
  const turns = useRailTurns(isConversationShown)
  const hasContent = useMemo(() => hasRailContent(turns), [turns])
  if (!isConversationShown) return 'none'
  if (railTab === 'history') return historyPreview?.people.length ? 'history' : 'none'
  return hasContent ? 'context' : 'none'
}
