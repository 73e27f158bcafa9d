import { electionLockName } from '../worker/messages.ts'

/** Names what a build's worker makes of the store. Builds that can't share an owner differ in it. */
const DEPLOYED_WORKER_NAMESPACE = 'zenqo:pg18-unified:acquisition-storage:v1'

const storeSuffix = (dbName: string) => `:idb://${dbName}`

/** Names the store among the workers of this build. */
export const engineWorkerIdentity = (dbName: string) => `${DEPLOYED_WORKER_NAMESPACE}${storeSuffix(dbName)}`

/** `snapshot`: the locks of all windows. Fails when another build owns the store, or waits to. */
export function assertCompatibleEngineOwners(dbName: string, { held = [], pending = [] }: LockManagerSnapshot) {
  const ours = electionLockName(engineWorkerIdentity(dbName))
  const isForeign = ({ name = '' }: LockInfo) =>
    name !== ours && name.startsWith(electionLockName('')) && name.endsWith(storeSuffix(dbName))
  if (![...held, ...pending].some(isForeign)) return
  throw Object.assign(
    new Error(
      'Another Zenqo version owns saved data. Close that version before opening this one. Your data has been preserved.',
    ),
    { code: 'LOCAL_DB_WORKER_UPDATE_REQUIRED' },
  )
}

export const isLocalDbWorkerUpdateRequired = (error: unknown) =>
  error instanceof Error && 'code' in error && error.code === 'LOCAL_DB_WORKER_UPDATE_REQUIRED'
