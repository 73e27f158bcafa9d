import { expect, test, vi } from 'vitest'
import { createFakeServer, SCOPE } from '../testing/fake-server.ts'
import { createAccountDeletion } from './account-deletion.ts'

function armDeletion(userId: string = SCOPE.userId) {
  const server = createFakeServer()
  const showError = vi.fn()
  const session = {
    readIdentity: () => ({ userId, sessionId: 'own' }),
    hasEnded: async () => true,
    whileLeaving: <Outcome>(_: unknown, end: () => Promise<Outcome>) => end(),
    tearDown: vi.fn(async () => 'preserved' as const),
    leave: vi.fn(),
  }
  const host = { openLogin: async () => null }
  const deletion = createAccountDeletion(server.context, { email: 'robin@example.com', session, host, showError })
  deletion.setConfirmEmail(' Robin@example.com ')
  return { server, session, showError, deletion }
}

test('once the request is sent, the teardown runs even if the view has unmounted', async () => {
  const { server, session, deletion } = armDeletion()
  void deletion.confirm()
  server.unmount()
  await server.last().respond({})
  expect(session.tearDown).toHaveBeenCalledWith(session.readIdentity(), { discardUnsentChanges: true })
  expect(session.leave).toHaveBeenCalledWith('preserved')
})

test('when only the answer was lost, the local data goes too, but for unsent changes', async () => {
  const { server, session, deletion } = armDeletion()
  void deletion.confirm()
  await server.last().disconnect()
  expect(session.tearDown).toHaveBeenCalledWith(session.readIdentity(), { discardUnsentChanges: false })
  expect(session.leave).toHaveBeenCalledWith('preserved')
})

test.each([
  [{ error: 'shared_workspace' }, /Transfer ownership/],
  ['Bad gateway', /Couldn’t confirm/],
])('the refusal %j leaves the local data alone', async (body, message) => {
  const { server, session, showError, deletion } = armDeletion()
  void deletion.confirm()
  await server.last().respond(body, 409)
  expect(showError).toHaveBeenCalledWith(expect.stringMatching(message))
  expect(session.tearDown).not.toHaveBeenCalled()
  expect(deletion.getState().busy).toBe(false)
})

test('nothing is sent when another user has signed in since', async () => {
  const { server, showError, deletion } = armDeletion('another user')
  await deletion.confirm()
  expect(server.requests).toEqual([])
  expect(showError).toHaveBeenCalledWith(expect.stringMatching(/sign-in changed/))
})

test("a browser that doesn't open is reported", async () => {
  const { showError, deletion } = armDeletion()
  await deletion.signInAgain('google')
  expect(showError).toHaveBeenCalledWith('Couldn’t verify your sign-in. Try again.')
})
