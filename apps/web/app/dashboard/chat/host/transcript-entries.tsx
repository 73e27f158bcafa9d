import { TurnStopLine } from '../../chat-session/turn-stop-line.tsx'
import type { AgentChatTurn } from '../../chat-session/turns.ts'
import type { ChatMessageCallbacks } from '../message/callbacks.ts'
import { type Presentation, toChatMessageView, type TranscriptEntry } from '../transcript/message-view.ts'
import { VoiceMessageBubble } from '../voice/voice-bubble.tsx'

/** What only the latest exchange offers. */
interface LatestActions {
  hiddenId: string | null | undefined
  editableId: string | undefined
  onEdit: ChatMessageCallbacks['onEdit']
  onTryAgain: (() => void) | undefined
}

/**
 * Returns a function from turns to transcript entries. An unchanged turn gets the same entry again, so that a streamed
 * word renders only its own message.
 */
export function createEntryBuilder(presentation: Presentation, shared: ChatMessageCallbacks) {
  const cache = new WeakMap<AgentChatTurn, TranscriptEntry>()

  function entryOf(turn: AgentChatTurn, question: string): TranscriptEntry {
    const view = toChatMessageView(turn)
    return {
      id: turn.id,
      // The panel is too narrow for work steps and documents.
      message: presentation === 'page' ? view : { ...view, workSteps: [], documents: [] },
      callbacks: question ? { ...shared, onRetryTool: () => shared.onDispatchUserTurn?.(question) } : shared,
      ...(turn.stop && { stop: <TurnStopLine reason={turn.stop} presentation={presentation} /> }),
      ...(turn.voice && { body: <VoiceMessageBubble voice={turn.voice} /> }),
    }
  }

  return (turns: readonly AgentChatTurn[], { hiddenId, editableId, onEdit, onTryAgain }: LatestActions) => {
    const entries: TranscriptEntry[] = []
    let question = ''
    for (const turn of turns) {
      if (turn.id === hiddenId) continue
      const entry = cache.get(turn) ?? entryOf(turn, question)
      cache.set(turn, entry)
      if (turn.role === 'user') question = turn.text

      const isLastAnswer = turn === turns.at(-1) && turn.role === 'assistant'
      if (turn.id === editableId) entries.push({ ...entry, callbacks: { ...entry.callbacks, onEdit } })
      else if (isLastAnswer && onTryAgain) entries.push({ ...entry, callbacks: { ...entry.callbacks, onTryAgain } })
      else entries.push(entry)
    }
    return entries
  }
}
