import { expect, test, vi } from 'vitest'
import { createLogger } from '../../engine/logging/logger.ts'
import { type SessionIdentity, subscribeOutboxAuthRecovery } from './outbox-auth-recovery.ts'

const first: SessionIdentity = { userId: 'me', sessionId: 'session', revision: '1' }
const renewed = { ...first, revision: '2' }

test.each<[string, [event: string, identity: SessionIdentity | null][], wakes: number]>([
  ['the same session told again', [['TOKEN_REFRESHED', first]], 0],
  [
    'a renewed session, told twice',
    [
      ['TOKEN_REFRESHED', renewed],
      ['SIGNED_IN', renewed],
    ],
    1,
  ],
  ['somebody else', [['SIGNED_IN', { ...renewed, userId: 'other' }]], 0],
  [
    'the same session after a time without one',
    [
      ['SIGNED_OUT', null],
      ['SIGNED_IN', first],
    ],
    1,
  ],
])('changes that wait for a session are sent once there is a new one: %s', async (_, events, wakes) => {
  const wake = vi.fn()
  subscribeOutboxAuthRecovery({
    userId: 'me',
    subscribeAuth(listener) {
      listener('INITIAL_SESSION', first)
      for (const [event, identity] of events) listener(event, identity)
      return () => {}
    },
    resume: async () => true,
    wake,
    logger: createLogger(),
  })
  await new Promise(resolve => setTimeout(resolve))
  expect(wake).toHaveBeenCalledTimes(wakes)
})
