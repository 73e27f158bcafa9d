/*
 * Checks when useThreadHost renders and what it offers, with a probe component that passes each
 * returned host to a mock. The mock's calls therefore count renders, and its last call holds the
 * current host. Both tests drive a chat session against a test server and then read that mock.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { flushSync } from 'react-dom'
import { expect, test, vi } from 'vitest'
import type { AgentChatSession } from './session/chat-session.ts'
import { DONE, events, noConnection, textEvents } from './testing/fixtures.ts'
import { CONVERSATION, createTestChat, saved } from './testing/test-chat.ts'
import { AgentChatContext } from './use-agent-chat.ts'
import { useThreadHost, type ThreadHost } from './use-thread-host.ts'

function Probe({ onRender }: { onRender: (host: ThreadHost) => void }) {
  onRender(useThreadHost())
  return null
}

function renderHost(chat: AgentChatSession) {
  const onRender = vi.fn<(host: ThreadHost) => void>()
  render(
    <AgentChatContext value={chat}>
      <Probe onRender={onRender} />
    </AgentChatContext>,
  )
  return onRender
}

test.each([
  ['search_contacts', true],
  ['take_action', false],
])('words and keys cause no render, and after %s trying again is offered: %s', async (toolName, isOffered) => {
  const { server, openSession } = createTestChat()
  const chat = await openSession()
  const onRender = renderHost(chat)
  await chat.ask('Hi')
  // The tool call leaves the answer unfinished, so the chat is busy and neither case offers a
  // retry yet.
  await server.write(events({ type: 'tool-input-available', toolCallId: 'c', toolName, input: {} }))
  expect(onRender.mock.lastCall).toMatchObject([{ busy: true, sendCount: 1, tryAgain: undefined }])

  // Forgets the renders so far, so that the next check counts only those from the word and the
  // key.
  onRender.mockClear()
  await server.write(textEvents('Hello'))
  // Flushes React's work at once. Otherwise a render caused by the draft could come after the
  // check and go unnoticed.
  flushSync(() => chat.setDraft('a'))
  expect(onRender).not.toHaveBeenCalled()
  await server.write(DONE)
  expect(onRender.mock.lastCall?.[0].tryAgain !== undefined).toBe(isOffered)
})

test('a conversation that could not load can be opened again', async () => {
  const { server, time, openSession } = createTestChat()
  const chat = await openSession()
  const onRender = renderHost(chat)
  // The first read fails, which is what makes the hook offer reload.
  server.onRead = noConnection
  await chat.hydrateConversation(CONVERSATION)
  server.onRead = null
  server.history = saved('Hi')
  // If reload were absent, this would call nothing, and the missing text would fail the check
  // below.
  onRender.mock.lastCall?.[0].reload?.()
  await time.advance(0)
  expect([chat.texts(), chat.getState().error]).toEqual([['Hi'], null])
  expect(onRender.mock.lastCall?.[0].reload).toBeUndefined()
})
