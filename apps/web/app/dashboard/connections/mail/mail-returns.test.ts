import { expect, test } from 'vitest'
import { mailReturnHref } from './mail-returns.ts'

const PAGE = '/dashboard/settings/integrations'
const denied = { ok: false, error: 'access_denied' } as const

test.each([
  [{ ok: true } as const, '/dashboard/inbox?split=news', '/dashboard/inbox?split=news'],
  [denied, '/dashboard/inbox?split=news', `${PAGE}?error=access_denied`],
  [{ ok: true } as const, `${PAGE}?first-run=1`, `${PAGE}?first-run=1&success=1`],
  [{ ok: true } as const, null, `${PAGE}?success=1`],
])('%o of a sign-in begun at %s leads to %s', (outcome, next, href) => {
  expect(mailReturnHref({ kind: 'oauth', provider: 'google', attemptId: 'a', deliveryId: 'd', ...outcome }, next)).toBe(
    href,
  )
})
