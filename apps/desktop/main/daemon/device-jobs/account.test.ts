import { err, ok } from '@zenqo/contracts/result.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test, vi } from 'vitest'
import { createLinkedInAccount } from './account.ts'

test('the member is read again half an hour later, and at once after another sign-in', async () => {
  const time = createFakeTime()
  let [fingerprint, reads] = ['first', 0]
  const account = createLinkedInAccount({
    readMember: async () =>
      ok({ fsdProfileUrn: `read ${++reads}`, publicIdentifier: 'ida', memberId: '7', mailboxUrn: '' }),
    credentials: async () => ({ kind: 'present', fingerprint }),
    time,
  })
  await account.read()
  expect(await account.read()).toEqual(ok('read 1'))
  fingerprint = 'second'
  expect(await account.read()).toEqual(ok('read 2'))
  await time.advance(30 * 60_000)
  expect(account.known()).toBeNull()
  expect(await account.read()).toEqual(ok('read 3'))
})

test('a member who could not be read is asked for again after two minutes, or for another session', async () => {
  const time = createFakeTime()
  let fingerprint = 'first'
  const readMember = vi.fn(async () => err({ kind: 'unavailable', status: 0 } as const))
  const credentials = async () => ({ kind: 'present', fingerprint }) as const
  const account = createLinkedInAccount({ readMember, credentials, time })
  for (let seconds = 0; seconds < 240; seconds += 20) {
    expect(await account.read()).toMatchObject({ ok: false })
    await time.advance(20_000)
  }
  expect(readMember).toHaveBeenCalledTimes(2)
  await account.read()
  fingerprint = 'second'
  await account.read()
  expect(readMember).toHaveBeenCalledTimes(4)
})
