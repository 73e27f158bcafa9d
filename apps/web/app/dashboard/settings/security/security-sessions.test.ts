import { expect, test, vi } from 'vitest'
import { createFakeServer, SCOPE, settle } from '../testing/fake-server.ts'
import { createSecuritySessions } from './security-sessions.ts'

const sessionId = crypto.randomUUID()

const phone = { id: crypto.randomUUID(), label: 'iPhone', current: false, lastActiveAt: null, location: null }

async function openSecurity({ hasEnded = false } = {}) {
  const server = createFakeServer()
  const cancel = vi.fn()
  const session = {
    hasEnded: async () => hasEnded,
    whileLeaving: <Outcome>(_: unknown, end: () => Promise<Outcome>) => end(),
    prepareDeparture: async () => ({ cancel }),
    tearDown: vi.fn(async () => 'deleted' as const),
    leave: vi.fn(),
  }
  const security = createSecuritySessions(server.context, session)
  void security.load()
  await server.last().respond({ ...SCOPE, sessionId, sessions: [phone] })
  return { server, session, cancel, security }
}

test('a superseded read stays silent, and one that times out says so', async () => {
  const { server, security } = await openSecurity()
  const superseded = security.load()
  const hanging = security.load()
  await superseded
  expect(security.getState().error).toBeNull()
  await server.time.advance(20_000)
  await hanging
  expect(security.getState()).toMatchObject({ snapshot: { sessionId }, error: expect.stringMatching(/refreshed/) })
})

test('ending the own session tears down and leaves, even if the view unmounts meanwhile', async () => {
  const { server, session, cancel, security } = await openSecurity()
  void security.revoke(sessionId, () => {})
  await settle()
  server.unmount()
  await server.last().respond({ userId: SCOPE.userId, sessionId, current: true })
  expect(session.leave).toHaveBeenCalledWith('deleted')
  expect(cancel).not.toHaveBeenCalled()
})

test.each([true, false])('without an answer, the local data goes only if the session has ended: %s', async hasEnded => {
  const { server, session, cancel, security } = await openSecurity({ hasEnded })
  void security.revoke(sessionId, () => {})
  await settle()
  await server.last().disconnect()
  expect(session.tearDown).toHaveBeenCalledTimes(hasEnded ? 1 : 0)
  expect(cancel).toHaveBeenCalledTimes(hasEnded ? 0 : 1)
})

test("a response that doesn't confirm the own session releases the windows and keeps the local data", async () => {
  const { server, session, cancel, security } = await openSecurity()
  void security.revoke(sessionId, () => {})
  await settle()
  await server.last().respond({ userId: SCOPE.userId, sessionId, current: false })
  expect(security.getState()).toMatchObject({ busy: false, error: expect.stringMatching(/^Sign-out could not/) })
  expect(session.tearDown).not.toHaveBeenCalled()
  expect(cancel).toHaveBeenCalledOnce()
})

test.each([true, false])(
  'without an answer, another session is signed out if the list no longer has it: %s',
  async hasEnded => {
    const { server, security } = await openSecurity()
    const onRevoked = vi.fn()
    void security.revoke(phone.id, onRevoked)
    await server.last().disconnect()
    await server.last().respond({ ...SCOPE, sessionId, sessions: hasEnded ? [] : [phone] })
    expect(onRevoked).toHaveBeenCalledTimes(hasEnded ? 1 : 0)
    const error = hasEnded ? null : expect.stringMatching(/^The change could not be confirmed/)
    expect(security.getState()).toMatchObject({ busy: false, error })
  },
)
