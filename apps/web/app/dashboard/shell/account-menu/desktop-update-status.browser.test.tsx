import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { DropdownMenu, DropdownMenuContent } from '@zenqo/ui/layers/dropdown-menu.tsx'
import { render } from '@zenqo/ui/testing/render.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { DesktopUpdateStatus } from './desktop-update-status.tsx'

test.each([
  ['ready', true, 'Update'],
  ['idle', true, ''],
  ['idle', false, 'Failed'],
] as const)('a host that stays %s and answers %s leaves the entry usable, with "%s"', async (phase, answer, label) => {
  const checkForUpdates = vi.fn(async () => answer)
  globalThis.zenqoDesktop = {
    getUpdateStatus: async () => ({ phase, currentVersion: '1', availableVersion: null }),
    onUpdateStatus: () => () => {},
    checkForUpdates,
  } as Partial<ZenqoDesktop> as ZenqoDesktop
  onTestFinished(() => void (globalThis.zenqoDesktop = undefined))
  render(
    <DropdownMenu open>
      <DropdownMenuContent anchor={document.body}>
        <DesktopUpdateStatus />
      </DropdownMenuContent>
    </DropdownMenu>,
  )
  const entry = page.getByRole('menuitem')
  await entry.click()
  await entry.click()
  expect(checkForUpdates).toHaveBeenCalledTimes(2)
  await expect.poll(() => entry.element().textContent).toBe(`Check for updates${label}`)
})
