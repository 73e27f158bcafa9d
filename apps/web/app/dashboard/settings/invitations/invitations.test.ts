/*
 * Runs the invitations store against a fake server, where each test decides whether a request is
 * answered, refused or cut off. A send or revocation is followed by a reload of the list, so
 * `server.last()` means another request after each step.
 */
import { expect, test } from 'vitest'
import { createFakeServer } from '../testing/fake-server.ts'
import { createInvitations } from './invitations.ts'

const SNAPSHOT = { capacity: 2, remaining: 2, invitations: [], link: 'https://zenqo.example/invite/1' }

test('an unconfirmed send keeps its address, and is repeated under the same request id', async () => {
  const server = createFakeServer()
  const invitations = createInvitations(server.context)
  invitations.setEmail(' Mara@Example.com ')
  void invitations.send()
  // The store is already busy, so this call returns without a request.
  void invitations.send()
  expect(server.requests).toHaveLength(1)
  // Kept because `server.last()` is the reload once this send has ended.
  const first = server.last()
  await first.disconnect()
  // The reload fails as well, and its message must not replace the one from the send.
  await server.last().disconnect()
  expect(invitations.getState()).toMatchObject({ busy: false, error: expect.stringMatching(/address is still here/) })

  void invitations.send()
  // The address was trimmed and put in lower case, and the id is that of the first attempt.
  expect(server.last().body).toEqual({ email: 'mara@example.com', requestId: first.body?.['requestId'] })
  await server.last().respond({ invitationId: '1', accepted: true })
  // Still busy, because the reload after the send has no answer yet.
  expect(invitations.getState()).toMatchObject({ email: '', ack: 'Sent', busy: true })
  await server.last().respond(SNAPSHOT)
  await server.time.advance(1400)
  expect(invitations.getState()).toMatchObject({ ack: null, busy: false, error: null })
})

test('a send and a revocation whose answers were lost are known from the list', async () => {
  const server = createFakeServer()
  const invitations = createInvitations(server.context)
  void invitations.send('mara@example.com')
  const { requestId } = server.last().body!
  await server.last().disconnect()
  const sent = { id: '1', state: 'sent', email: 'mara@example.com', name: null, invitedAt: null, joinedAt: null }
  // The listed invitation carries the id of the send whose answer was lost, which is how the store
  // recognises it.
  await server.last().respond({ ...SNAPSHOT, remaining: 0, invitations: [{ ...sent, canRetry: false, requestId }] })
  expect(invitations.getState()).toMatchObject({ error: null, ack: 'Sent', busy: false })

  void invitations.revoke('1')
  await server.last().disconnect()
  // The list no longer has invitation 1, so the store takes the revocation as done and drops the
  // error.
  await server.last().respond(SNAPSHOT)
  expect(invitations.getState()).toMatchObject({ error: null, busy: false })
})

test("an invalid address is not sent, and a refusal shows the server's message", async () => {
  const server = createFakeServer()
  const invitations = createInvitations(server.context)
  await invitations.send('mara@')
  expect(invitations.getState().error).toBe('Enter a valid email address.')
  expect(server.requests).toEqual([])

  void invitations.send('mara@example.com')
  await server.last().respond({ error: { code: 'no_slot', message: 'None left.' } }, 409)
  // A reload that succeeds must leave the refusal's message in place.
  await server.last().respond(SNAPSHOT)
  expect(invitations.getState().error).toBe('None left.')
})
