import { ok } from '@zenqo/contracts/result.ts'
import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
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
