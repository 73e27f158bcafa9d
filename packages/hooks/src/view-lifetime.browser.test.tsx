/*
 * Records when an effect of `useLifetimeEffect` starts and stops while its view is shown, hidden,
 * given a new id and finally removed. The order of the log is what the test checks.
 */
import { Activity, StrictMode, act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { useLifetimeEffect } from './view-lifetime.ts'

test('a lifetime effect survives hiding, restarts on new deps, and ends when the hidden view unmounts', async () => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  onTestFinished(() => void vi.unstubAllGlobals())
  const log: string[] = []
  function View({ id }: { id: string }) {
    useLifetimeEffect(() => {
      log.push(`start ${id}`)
      return () => void log.push(`stop ${id}`)
    }, [id])
    return null
  }
  const root = createRoot(document.createElement('div'))
  // Strict mode runs ordinary effects twice on mount in development, so a single "start" also
  // shows that the repeat is ignored.
  const show = (mode: 'visible' | 'hidden', id: string | null) =>
    act(async () =>
      root.render(
        <StrictMode>
          <Activity mode={mode}>{id && <View id={id} />}</Activity>
        </StrictMode>,
      ),
    )

  await show('visible', 'a')
  await show('hidden', 'a')
  await show('visible', 'a')
  expect(log).toEqual(['start a'])
  await show('visible', 'b')
  await show('hidden', 'b')
  expect(log).toEqual(['start a', 'stop a', 'start b'])
  // The view leaves while hidden, when its ordinary effects are already disconnected, so only the
  // abort of its lifetime can log "stop b".
  await show('hidden', null)
  expect(log).toEqual(['start a', 'stop a', 'start b', 'stop b'])
})
