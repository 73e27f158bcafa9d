/*
 * Drives `useUnsavedInput` through a bare field in a real browser, switching user, workspace and
 * field name, and checks that text shows up again only under the key it was typed for.
 */
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createServerClock } from '@zenqo/contracts/server-clock.ts'
import { DashboardScopeContext } from './dashboard-scope.ts'
import { useUnsavedInput } from './unsaved-input.ts'

test('typed text returns with its field, for its own user and workspace alone, until it is dropped', async () => {
  // React expects this flag wherever `act` is used, and warns without it.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  onTestFinished(() => void vi.unstubAllGlobals())
  const serverClock = createServerClock({ wallNow: Date.now })
  let shown: string | null = null
  // Each render of `Field` replaces both variables, so the test reads and writes through the
  // hook's latest result.
  let change: (text: string | null) => void = () => {}
  function Field({ name }: { name: string }) {
    ;[shown, change] = useUnsavedInput<string>(name)
    return null
  }
  const root = createRoot(document.createElement('div'))
  const show = async (userId: string, workspaceId = 'w', name = 'note') => {
    const scope = { userId, workspaceId, serverClock }
    await act(async () =>
      root.render(
        <DashboardScopeContext value={scope}>
          <Field name={name} />
        </DashboardScopeContext>,
      ),
    )
    return shown
  }
  // Unmounting drops the hook's state, so whatever returns later was read from storage.
  const leave = () => act(async () => root.render(null))

  await show('mara')
  await act(async () => change('Met at the quay'))
  expect(shown).toBe('Met at the quay')
  // Without a remount, too.
  expect([await show('jon'), await show('mara', 'other'), await show('mara', 'w', 'reminder')]).toEqual([
    null,
    null,
    null,
  ])
  await leave()
  expect(await show('jon')).toBeNull()
  await leave()
  expect(await show('mara')).toBe('Met at the quay')

  // `change` still belongs to mara's last render. It removes the stored text even though its
  // component is gone.
  await leave()
  // A save may end after its field has gone.
  change(null)
  expect(await show('mara')).toBeNull()
})
