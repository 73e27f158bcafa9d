/*
 * Follows the failure toast of a voice message in a real page. Each fetch is rejected, so the
 * first attempt and the retry both fail and the toast has to come back. Opening the conversation
 * then removes it for good.
 */
import { Toaster } from '@zenqo/ui/layers/toaster.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { transcribeVoiceMessage, viewVoiceMessages, voiceOutbox } from './voice-outbox.ts'

// The outbox belongs to the module and would carry the entry into a later test.
afterEach(() => void voiceOutbox.take('k'))

test('a voice message is reported again when a retry fails at once, until its conversation opens', async () => {
  render(<Toaster />)
  const fetch = vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('offline'))
  const recording = { blob: new Blob(['audio']), mime: 'audio/webm', durationMs: 1000, peaks: [] }
  const entry = { key: 'k', conversationId: 'c', recording, audioUrl: null, peaks: [], durationSeconds: 1 }
  voiceOutbox.put({ ...entry, state: 'transcribing' })
  await transcribeVoiceMessage('k', {})
  const retry = page.getByRole('button', { name: 'Try again' })
  await retry.click()
  await expect.poll(() => fetch.mock.calls.length).toBe(2)
  // By then the toast that was clicked has gone.
  await new Promise(resolve => setTimeout(resolve, 500))
  await expect.element(retry).toBeVisible()
  // Opens the conversation and leaves it at once. The entry keeps its toast's id, so leaving does
  // not report it again.
  viewVoiceMessages('c')()
  await expect.element(retry).not.toBeInTheDocument()
  fetch.mockRestore()
})
