import { err, ok } from '@zenqo/contracts/result.ts'
import { expect, test } from 'vitest'
import type { ServerRefusal } from '../../server/server-calls.ts'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { createSignInRecord } from './sign-in-record.ts'

const refused = (status: number, code: string | null = null): ServerRefusal => ({ kind: 'refused', status, code })

test.each<[string, ServerRefusal | null, string]>([
  ['taken', null, ''],
  ['no answer', { kind: 'transport', message: 'gone' }, '1'],
  ['the device is not known yet', refused(409, 'device_unbound'), '1'],
  ['the server is busy', refused(503), '1'],
  ['this device was signed out', refused(403, 'device_revoked'), ''],
  ['refused for good', refused(409), ''],
])('after "%s" it is owed or not', async (_, refusal, owed) => {
  const store = createMemoryStore()
  const calls: string[] = []
  const server = {
    callNative: async (path: string) => {
      calls.push(path)
      return refusal ? err(refusal) : ok()
    },
  }
  const signIn = createSignInRecord({ server, store, devlog: () => {} })
  await signIn.record()
  expect(await store.get('signin:owed')).toBe(owed)
  await signIn.flush()
  expect(calls).toHaveLength(owed ? 2 : 1)
})
