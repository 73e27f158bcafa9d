/*
 * Checks that `useWhenSeen` calls back when its panel is shown and on window focus while it stays
 * shown, but not while it is hidden.
 */
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, test, vi } from 'vitest'
import { SettingsPanel, useWhenSeen } from './settings-panel.tsx'

test('a view is notified when it is shown, and of each return to the window until it is hidden', () => {
  const onSeen = vi.fn()
  const View = () => {
    useWhenSeen(onSeen)
    return null
  }
  const panel = (active: boolean) => (
    <SettingsPanel active={active}>
      <View />
    </SettingsPanel>
  )
  const show = render(panel(false))
  const focus = () => window.dispatchEvent(new Event('focus'))
  // Nothing listens yet: in an inactive panel the hook returns before it adds its listener.
  focus()
  expect(onSeen).toHaveBeenCalledTimes(0)
  show(panel(true))
  expect(onSeen).toHaveBeenCalledTimes(1)
  focus()
  expect(onSeen).toHaveBeenCalledTimes(2)
  show(panel(false))
  focus()
  expect(onSeen).toHaveBeenCalledTimes(2)
})
