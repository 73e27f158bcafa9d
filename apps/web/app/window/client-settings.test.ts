import { expect, onTestFinished, test, vi } from 'vitest'
import { parseClientEnv } from './client-settings.ts'

const REQUIRED = { VITE_ZENQO_AUTH_URL: 'https://auth.example', VITE_ZENQO_AUTH_PUBLISHABLE_KEY: 'key' }

test('billing is off and analytics have no key unless the build says otherwise', () => {
  const settings = parseClientEnv(REQUIRED)
  expect(settings.VITE_ZENQO_BILLING_ENABLED).toBe('false')
  expect(settings).not.toHaveProperty('VITE_ZENQO_ANALYTICS_KEY')
})

test('bad settings stop the page and are each named in the console', () => {
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {})
  onTestFinished(() => logged.mockRestore())
  expect(() =>
    parseClientEnv({ ...REQUIRED, VITE_ZENQO_AUTH_PUBLISHABLE_KEY: '', VITE_ZENQO_BILLING_ENABLED: 'yes' }),
  ).toThrow('Invalid client environment.')
  expect(logged.mock.calls[0]![0]).toMatch(/• VITE_ZENQO_AUTH_PUBLISHABLE_KEY: .+\n {2}• VITE_ZENQO_BILLING_ENABLED: /)
})
