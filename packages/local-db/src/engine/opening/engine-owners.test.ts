import { expect, test } from 'vitest'
import { assertCompatibleEngineOwners, engineWorkerIdentity } from './engine-owners.ts'

const lock = (identity: string) => ({ name: `engine-election-lock:${identity}` })

test.each([
  ['our own owner', { held: [lock(engineWorkerIdentity('mirror'))], pending: [{}] }, true],
  ["another store's owner", { held: [lock('zenqo:old:idb://other-mirror')] }, true],
  ['another build that owns the store', { held: [lock('zenqo:old:idb://mirror')] }, false],
  ['another build that waits for the store', { pending: [lock('zenqo:old:idb://mirror')] }, false],
])('%s', (_who, snapshot, compatible) => {
  const check = () => assertCompatibleEngineOwners('mirror', snapshot)
  if (compatible) check()
  else expect(check).toThrow(expect.objectContaining({ code: 'LOCAL_DB_WORKER_UPDATE_REQUIRED' }))
})
