import { flushSync } from 'react-dom'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { cdp } from 'vitest/browser'
import { render } from '../testing/render.ts'
import { DeviceAppearanceProvider, useDeviceAppearance } from './device-appearance-provider.tsx'
import { DEVICE_APPEARANCE_KEY } from './device-appearance.ts'
import { ThemeProvider, useTheme, type ThemeState } from './theme-provider.tsx'

const root = document.documentElement
const look = () => ['data-text-size', 'data-motion', 'data-transparency'].map(name => root.getAttribute(name))

beforeEach(() => {
  localStorage.clear()
  root.removeAttribute('data-theme')
})

test('The theme follows the system when the person wants that, and stays on this device', async () => {
  let theme!: ThemeState
  const Reader = () => {
    theme = useTheme()
    return null
  }
  await systemPrefers('prefers-color-scheme', 'light')
  render(
    <ThemeProvider>
      <Reader />
    </ThemeProvider>,
  )
  expect([theme.theme, root.getAttribute('data-theme')]).toEqual(['dark', 'dark'])

  flushSync(() => theme.setTheme('system'))
  expect([localStorage.getItem('zenqo-theme'), root.getAttribute('data-theme')]).toEqual(['system', 'light'])
  await systemPrefers('prefers-color-scheme', 'dark')
  await expect.poll(() => root.getAttribute('data-theme')).toBe('dark')

  flushSync(() => theme.setTheme('blue'))
  expect(theme.theme).toBe('system')
})

test('The device appearance lasts as long as its provider and follows other windows', async () => {
  let device!: ReturnType<typeof useDeviceAppearance>
  const Reader = () => {
    device = useDeviceAppearance()
    return null
  }
  const show = render(
    <DeviceAppearanceProvider>
      <Reader />
    </DeviceAppearanceProvider>,
  )
  expect(look()).toEqual(['default', 'default', 'default'])
  flushSync(() => device.setTextSize('large'))
  expect(look()).toEqual(['large', 'default', 'default'])

  localStorage.setItem(DEVICE_APPEARANCE_KEY, '{"textSize":"default","reduceMotion":true}')
  window.dispatchEvent(new StorageEvent('storage', { key: DEVICE_APPEARANCE_KEY }))
  await expect.poll(look).toEqual(['default', 'reduced', 'default'])

  const full = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full')
  })
  flushSync(() => device.setReduceMotion(false))
  expect([look()[1], device.saveError]).toEqual([
    'default',
    'This choice applies now, but could not be saved on this device.',
  ])
  full.mockRestore()
  flushSync(() => device.setReduceMotion(false))
  expect(device.saveError).toBe(null)

  await systemPrefers('prefers-reduced-motion', 'reduce')
  await expect.poll(() => look()[1]).toBe('reduced')
  expect(device.reduceMotion).toBe(false)
  show(null)
  expect(look()).toEqual([null, null, null])
})

test('with less motion, a changed size counts at once', async () => {
  await systemPrefers('prefers-reduced-motion', 'reduce')
  render(<div id="list" style={{ height: 0 }} />)
  const list = document.querySelector<HTMLElement>('#list')!
  expect(list.offsetHeight).toBe(0)
  list.style.height = '100px'
  expect(list.offsetHeight).toBe(100)
})

async function systemPrefers(name: string, value: string) {
  await emulate([{ name, value }])
  onTestFinished(() => emulate([]))
}

/** The test's page is a frame, which takes these from the page around it. */
const emulate = async (features: { name: string; value: string }[]) => {
  await cdp().send('Emulation.setEmulatedMedia', { features })
}
