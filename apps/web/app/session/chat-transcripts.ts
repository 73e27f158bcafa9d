import { systemTime } from '@zenqo/contracts/time.ts'
import { getRegistry } from '@zenqo/local-db/diagnostics/doctor-registry.ts'
import { deleteDB, openDB, type DBSchema, type IDBPDatabase } from 'idb'

// The database of kept chat transcripts. The chat fills it, and the end of a session deletes it.

export const TRANSCRIPT_DB_NAME = 'zenqo-chat-transcripts'
export const META = 'meta'
export const BODY = 'body'
export const OWNER_INDEX = 'owner'
const DELETE_WAIT_MS = 2000

/** Times are milliseconds since the epoch. */
export interface KeptTranscriptMeta {
  key: string
  userId: string
  workspaceId: string
  conversationId: string
  /** The conversation's update time, as its history reported it. */
  updatedAt: number | null
  /** When the read that produced the copy began. */
  fetchedAt: number
  usedAt: number
  bytes: number
}

interface TranscriptSchema extends DBSchema {
  [META]: { key: string; value: KeptTranscriptMeta; indexes: { [OWNER_INDEX]: [string, string] } }
  [BODY]: { key: string; value: unknown }
}

export type TranscriptDb = IDBPDatabase<TranscriptSchema>
export type TranscriptDatabase = ReturnType<typeof createTranscriptDatabase>

export function publishDiagnostics(metas: readonly KeptTranscriptMeta[]): void {
  const sizes = metas.map(meta => meta.bytes)
  getRegistry().chatTranscripts = {
    entries: sizes.length,
    bytes: sizes.reduce((sum, size) => sum + size, 0),
    largestBytes: Math.max(0, ...sizes),
    measuredAt: Date.now(),
  }
}

export function createTranscriptDatabase(name: string) {
  let handle: Promise<TranscriptDb> | null = null
  let isRetired = false

  /** After this, a late write can't bring a signed-out user's transcripts back. */
  async function retire() {
    isRetired = true
    const db = await handle?.catch(() => null)
    handle = null
    db?.close()
  }

  const connect = () =>
    openDB<TranscriptSchema>(name, 1, {
      upgrade(db) {
        db.createObjectStore(META, { keyPath: 'key' }).createIndex(OWNER_INDEX, ['userId', 'workspaceId'])
        db.createObjectStore(BODY)
      },
      // Another window is deleting or upgrading the database.
      blocking: () => void retire(),
      terminated: () => (handle = null),
    })

  return {
    get isRetired() {
      return isRetired
    },

    async open(): Promise<TranscriptDb> {
      if (isRetired) throw new Error('Kept transcripts are retired')
      handle ??= connect().catch((error: unknown) => {
        handle = null
        throw error
      })
      return handle
    },

    /** A "pending" deletion goes on in the background. */
    delete(waitMs = DELETE_WAIT_MS): Promise<'deleted' | 'unavailable' | 'pending'> {
      publishDiagnostics([])
      return new Promise(resolve => {
        const timer = systemTime.after(waitMs, () => resolve('pending'))
        void retire()
          .then(() => deleteDB(name))
          .then(
            () => resolve('deleted'),
            () => resolve('unavailable'),
          )
          .finally(() => timer.cancel())
      })
    },
  }
}

export const transcriptDatabase = createTranscriptDatabase(TRANSCRIPT_DB_NAME)

export const deleteChatTranscripts = () => transcriptDatabase.delete()
