import { useCallback } from 'react'
import { transcribeVoiceMessage } from '../../chat-session/voice-outbox.ts'
import { useChatPageContext } from '../use-chat-page-context.ts'

/** Returns a function that uploads an entry of the voice outbox. The chat sends it once it is heard. */
export function useDeliverVoice(): (key: string) => void {
  const getPageContext = useChatPageContext()
  return useCallback(key => void transcribeVoiceMessage(key, getPageContext()), [getPageContext])
}
