import { render } from '@zenqo/ui/testing/render.ts'
import { useRef } from 'react'
import { flushSync } from 'react-dom'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import type { AgentChatState } from '../../chat-session/chat-state.ts'
import { AgentChatContext, type AgentChatStore } from '../../chat-session/use-agent-chat.ts'
import { assignNewChatVoiceMessages, voiceOutbox } from '../../chat-session/voice-outbox.ts'
import { LocalRouterProvider } from '../../navigation/router-provider.tsx'
import { ContextPanelProvider } from '../../rail/context-panel.tsx'
import { usePendingVoiceEntries } from '../voice/use-pending-voice-entries.tsx'
import { useComposerVoice } from '../voice/use-composer-voice.ts'
import { useComposerRecording } from './use-composer-recording.ts'

function Composer() {
  const field = useRef<HTMLTextAreaElement>(null)
  const { row, start } = useComposerRecording({ field, voice: useComposerVoice() })
  return <button onClick={() => start('send', 0)}>{row ? 'Recording' : 'Record'}</button>
}

const Pending = () => usePendingVoiceEntries('assigned').map(({ id, body }) => <div key={id}>{body}</div>)

test('a recording goes on when its new chat gets an id, and one that was cut short can be deleted', async () => {
  const tone = new AudioContext()
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(tone.createMediaStreamDestination().stream)
  onTestFinished(() => {
    vi.restoreAllMocks()
    voiceOutbox.list().forEach(({ key }) => voiceOutbox.take(key))
  })
  let state = { status: 'idle', conversationId: null, messages: [] } as unknown as AgentChatState
  const listeners = new Set<() => void>()
  const chat = {
    getState: () => state,
    subscribe: (listener: () => void) => (listeners.add(listener), () => listeners.delete(listener)),
    dispatch: {},
  } as unknown as AgentChatStore
  const open = (conversationId: string) => {
    state = { ...state, conversationId }
    flushSync(() => listeners.forEach(listener => listener()))
  }
  render(
    <AgentChatContext value={chat}>
      <LocalRouterProvider>
        <ContextPanelProvider>
          <Composer />
          <Pending />
        </ContextPanelProvider>
      </LocalRouterProvider>
    </AgentChatContext>,
  )
  const button = document.querySelector('button')!
  button.click()
  await expect.poll(() => button.textContent).toBe('Recording')
  assignNewChatVoiceMessages('assigned')
  open('assigned')
  // Time for a recording that was cut to end.
  await new Promise(resolve => setTimeout(resolve, 300))
  expect(button.textContent).toBe('Recording')

  open('another')
  await expect.poll(() => button.textContent).toBe('Record')
  await expect.poll(() => voiceOutbox.list()).toMatchObject([{ conversationId: 'assigned', state: 'failed' }])
  await page.getByRole('button', { name: 'Delete' }).click()
  expect(voiceOutbox.list()).toEqual([])
})
