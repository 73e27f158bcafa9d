import { sleep, type Time, type Timer } from '@zenqo/contracts/time.ts'
import type { SecretsVault } from '../../shell/storage/secrets-vault.ts'
import type { AuthRuntime, AuthState } from '../client/runtime.ts'
import {
  clearStoredLogin,
  hasLinkedDevice,
  readSnapshot,
  WHATSAPP_AUTH_KEY,
  type AuthSnapshot,
} from './stored-login.ts'

const SAVE_COALESCE_MS = 50
const DIRTY_DEBOUNCE_MS = 300
const APP_STATE_SYNC_KEY = 'app-state-sync-key'

export type AuthStore = ReturnType<typeof openAuthStore>

interface Key {
  value: unknown
  /**
   * The id and the value, encoded for the record. Every message changes a key or two, and encoding thousands each time
   * would block.
   */
  json: string | null
}

/** The client's live auth state, backed by one vault record. Every write encrypts all of it, so writes are coalesced. */
export function openAuthStore({
  vault,
  runtime,
  userId,
  pairingId,
  time,
  onSaveError,
}: {
  vault: SecretsVault
  runtime: AuthRuntime
  userId: string
  pairingId: string
  time: Time
  onSaveError(error: unknown): void
}) {
  const stored = readSnapshot(vault, runtime.reviver)
  const reused = stored?.userId === userId && stored.pairingId === pairingId ? stored : null
  if (stored && !reused) clearStoredLogin(vault)

  const creds = reused?.creds ?? runtime.createCredentials()
  // Maps, since key ids come from the network and `__proto__` must not be special.
  const buckets = new Map(
    Object.entries(reused?.keys ?? {}).map(([type, keys]) => [
      type,
      new Map(Object.entries(keys).map(([id, value]): [string, Key] => [id, { value, json: null }])),
    ]),
  )
  let isDirty = false
  let isClosed = false
  let pendingSave: Promise<void> | null = null
  let debounce: Timer | null = null

  function bucketOf(type: string) {
    const bucket = buckets.get(type) ?? new Map<string, Key>()
    buckets.set(type, bucket)
    return bucket
  }

  /** A failed write leaves the store dirty. */
  function writeIfDirty() {
    if (isClosed || !isDirty) return
    const snapshot: Omit<AuthSnapshot, 'keys'> = { version: 1, userId, pairingId, creds }
    const withoutKeys = JSON.stringify(snapshot, runtime.replacer).slice(0, -1)
    vault.put(WHATSAPP_AUTH_KEY, `${withoutKeys},"keys":{${encodeKeys()}}}`)
    isDirty = false
  }

  /** Appends to strings, which JavaScript copies only once, at the end. Joining arrays takes several times as long. */
  function encodeKeys() {
    let types = ''
    for (const [type, bucket] of buckets) {
      let members = ''
      for (const [id, key] of bucket) {
        key.json ??= `${JSON.stringify(id)}:${JSON.stringify(key.value, runtime.replacer)}`
        members += (members && ',') + key.json
      }
      types += `${types && ','}${JSON.stringify(type)}:{${members}}`
    }
    return types
  }

  function saveNow(): Promise<void> {
    if (isClosed) return Promise.resolve()
    isDirty = true
    pendingSave ??= sleep(time, SAVE_COALESCE_MS).then(() => {
      pendingSave = null
      writeIfDirty()
    })
    return pendingSave
  }

  function cancelDebounce() {
    debounce?.cancel()
    debounce = null
  }

  const keys: AuthState['keys'] = {
    get(type, ids) {
      const bucket = bucketOf(type)
      const found = ids.filter(id => bucket.has(id))
      if (type === APP_STATE_SYNC_KEY) {
        for (const id of found) {
          bucket.set(id, { value: runtime.createAppStateSyncKey(Object(bucket.get(id)?.value)), json: null })
        }
      }
      return Object.fromEntries(found.map(id => [id, bucket.get(id)?.value]))
    },
    async set(data) {
      if (isClosed) throw new Error('whatsapp auth state is closed')
      for (const [type, values] of Object.entries(data)) {
        for (const [id, value] of Object.entries(values ?? {})) {
          if (value === null || value === undefined) bucketOf(type).delete(id)
          else bucketOf(type).set(id, { value, json: null })
        }
      }
      await saveNow()
    },
  }

  return {
    state: { creds, keys } satisfies AuthState,
    userId,
    pairingId,
    isPaired: () => hasLinkedDevice(creds),
    saveNow,
    /** Notes a change of the credentials, which is saved shortly after. */
    markDirty() {
      if (isClosed) return
      isDirty = true
      debounce ??= time.after(DIRTY_DEBOUNCE_MS, () => {
        debounce = null
        saveNow().catch(onSaveError)
      })
    },
    /** Writes what is unsaved, then refuses further writes. */
    async close() {
      cancelDebounce()
      await Promise.allSettled([pendingSave])
      try {
        writeIfDirty()
      } catch (error) {
        onSaveError(error)
      }
      isClosed = true
    },
    /** Closes without writing, and deletes the record. */
    async destroy() {
      cancelDebounce()
      isClosed = true
      await pendingSave
      clearStoredLogin(vault)
    },
  }
}
