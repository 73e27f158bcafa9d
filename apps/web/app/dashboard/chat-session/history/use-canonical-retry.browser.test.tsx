import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { uuidOf } from '../testing/fixtures.ts'
import { useCanonicalRetry } from './use-canonical-retry.ts'

function Probe({ id, idle, reread }: { id: string; idle: boolean; reread: () => void }) {
  useCanonicalRetry([{ id, role: 'assistant', text: 'Hello', toolParts: [], workSteps: [] }], idle, reread)
  return null
}

async function returnToWindow() {
  window.dispatchEvent(new Event('focus'))
  document.dispatchEvent(new Event('visibilitychange'))
  await new Promise(resolve => setTimeout(resolve))
}

test.each([
  ['an unconfirmed answer', 'assistant-1', true, [1, 2, 3, 3]],
  ['a saved answer', uuidOf(1), true, [0, 0, 0, 0]],
  ['a running answer', 'assistant-1', false, [0, 0, 0, 0]],
])('returns to the window with %s read the history again at most three times', async (_, id, idle, expected) => {
  const reread = vi.fn()
  render(<Probe {...{ id, idle, reread }} />)
  for (const reads of expected) {
    await returnToWindow()
    expect(reread).toHaveBeenCalledTimes(reads)
  }
})
