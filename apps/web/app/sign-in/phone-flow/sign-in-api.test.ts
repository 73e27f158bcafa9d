/*
 * Checks that verifyAddNumber, when the answer to its code request is lost, reports success only
 * for an active link whose number has the same digits as the one typed.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createSignInApi } from './sign-in-api.ts'

afterEach(() => vi.unstubAllGlobals())

test.for([
  ['active', '+447400123456', { kind: 'ok', next: 'in', inviteState: 'held' }],
  ['active', '+447400999999', { kind: 'error', error: { code: 'failed' } }],
  ['relink', '+447400123456', { kind: 'error', error: { code: 'failed' } }],
] as const)('after a lost answer to a code, a link that is %s for %s decides', async ([status, phone, answer]) => {
  const answers: Record<string, object> = {
    '/api/channels/imessage/link': { state: status, binding: { status, phone } },
    '/api/sign-in/state': { hasLiveBinding: true, inviteState: 'held' },
  }
  vi.stubGlobal('fetch', async (path: string) => {
    // The verify path isn't in the table, so its request rejects as a dropped connection does. The
    // API turns that into status 0, which parses as 'failed' and starts the look at the link.
    if (!answers[path]) throw new TypeError('Failed to fetch')
    return Response.json(answers[path])
  })
  expect(await createSignInApi().verifyAddNumber('+44 7400 123456', '123456')).toMatchObject(answer)
})
