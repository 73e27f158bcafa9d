/*
 * Caches recent chat transcripts in the browser, with the facts about each in META and its
 * messages in BODY under the same key. Every store operation runs through attempt, which opens the
 * database, waits for the sweep of other users' copies and turns a failure into null. A write goes
 * through putUnlessOlder and then enforceBound, which evicts the least recently used copies; a
 * read marks its copy as used through touch.
 */
import type { CanonicalChatMessage } from '@zenqo/contracts/chat/messages.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import {
  BODY,
  META,
  OWNER_INDEX,
  publishDiagnostics,
  transcriptDatabase,
  type KeptTranscriptMeta,
  type TranscriptDatabase,
  type TranscriptDb,
} from '../../session/chat-transcripts.ts'

/**
 * Counted for each pair of user and workspace, as listOwned selects them.
 */
export const KEPT_TRANSCRIPTS_PER_ACCOUNT = 40
/**
 * Compared with the `bytes` that the caller states; the store doesn't measure the messages itself.
 */
export const KEPT_TRANSCRIPT_MAX_BYTES = 8 * 1024 * 1024

export interface KeptTranscript extends Pick<KeptTranscriptMeta, 'updatedAt' | 'fetchedAt' | 'bytes'> {
  messages: CanonicalChatMessage[]
}

/** Copies of recent histories, shown until the server's arrives. They are only a cache, so no operation rejects. */
export interface TranscriptStore {
  read(owner: AccountScope, conversationId: string): Promise<KeptTranscript | null>
  write(owner: AccountScope, conversationId: string, transcript: KeptTranscript): Promise<void>
  forget(owner: AccountScope, conversationId: string): Promise<void>
  list(owner: AccountScope): Promise<KeptTranscriptMeta[]>
}

export interface TranscriptKeep {
  store: TranscriptStore
  owner: AccountScope
}

/**
 * JSON keeps the three ids apart, whatever characters they contain.
 */
const transcriptKey = ({ userId, workspaceId }: AccountScope, conversationId: string) =>
  JSON.stringify([userId, workspaceId, conversationId])

export function createTranscriptStore(database: TranscriptDatabase, now: () => number): TranscriptStore {
  // Holds promises rather than flags, so that operations started during a user's sweep wait for
  // the same one.
  const sweeps = new Map<string, Promise<void>>()

  /** Runs `work` once other users' copies are gone. Null on any failure. */
  async function attempt<Value>({ userId }: AccountScope, work: (db: TranscriptDb) => Promise<Value>) {
    try {
      const db = await database.open()
      if (!sweeps.has(userId)) sweeps.set(userId, removeOtherUsers(db, userId))
      await sweeps.get(userId)
      // The database can be retired during the sweep or during the work, hence a check on both
      // sides; a value that arrives after that is dropped.
      const value = database.isRetired ? null : await work(db)
      return database.isRetired ? null : value
    } catch {
      return null
    }
  }

  async function forget(owner: AccountScope, conversationId: string) {
    await attempt(owner, async db => {
      await remove(db, [transcriptKey(owner, conversationId)])
      await enforceBound(db, owner)
    })
  }

  return {
    forget,

    read: (owner, conversationId) =>
      attempt(owner, async db => {
        const key = transcriptKey(owner, conversationId)
        // One transaction over both stores, so that the facts and the messages come from the same
        // write.
        const transaction = db.transaction([META, BODY])
        const [meta, messages] = await Promise.all([
          transaction.objectStore(META).get(key),
          transaction.objectStore(BODY).get(key),
          transaction.done,
        ])
        // A record whose own ids don't rebuild the key is treated as missing.
        if (!meta || transcriptKey(meta, meta.conversationId) !== key || !Array.isArray(messages)) return null
        // Not awaited, so the reader doesn't wait for this write. attempt catches its failure, so
        // no rejection goes unhandled.
        void attempt(owner, () => touch(db, key, now()))
        return { messages, updatedAt: meta.updatedAt, fetchedAt: meta.fetchedAt, bytes: meta.bytes }
      }),

    async write(owner, conversationId, { messages, ...facts }) {
      // An earlier, smaller copy is removed as well, since it would now be out of date.
      if (facts.bytes > KEPT_TRANSCRIPT_MAX_BYTES) return forget(owner, conversationId)
      const { userId, workspaceId } = owner
      const meta = {
        key: transcriptKey(owner, conversationId),
        userId,
        workspaceId,
        conversationId,
        usedAt: now(),
        ...facts,
      }
      await attempt(owner, async db => {
        if (await putUnlessOlder(db, meta, messages)) await enforceBound(db, owner)
      })
    },

    async list(owner) {
      const metas = await attempt(owner, db => listOwned(db, owner))
      // After a failure the diagnostics keep what was last published, and the caller gets an empty
      // list.
      if (metas) publishDiagnostics(metas)
      return metas ?? []
    },
  }
}

export const browserTranscriptStore = createTranscriptStore(transcriptDatabase, Date.now)

const listOwned = (db: TranscriptDb, { userId, workspaceId }: AccountScope) =>
  db.getAllFromIndex(META, OWNER_INDEX, [userId, workspaceId])

async function remove(db: TranscriptDb, keys: string[]) {
  if (keys.length === 0) return
  const transaction = db.transaction([META, BODY], 'readwrite')
  // The deletions are all requested at once, because an IndexedDB transaction commits itself when
  // no request is pending.
  const deletions = keys.flatMap(key => [
    transaction.objectStore(META).delete(key),
    transaction.objectStore(BODY).delete(key),
  ])
  await Promise.all([...deletions, transaction.done])
}

async function removeOtherUsers(db: TranscriptDb, userId: string) {
  try {
    const foreign = (await db.getAll(META)).filter(meta => meta.userId !== userId)
    await remove(
      db,
      foreign.map(meta => meta.key),
    )
  } catch {
    // No read can reach another user's copies, and the next page load sweeps again.
  }
}

/** Tested and written in one transaction, so that a slow read in another window can't replace a newer copy. */
async function putUnlessOlder(db: TranscriptDb, meta: KeptTranscriptMeta, messages: CanonicalChatMessage[]) {
  const transaction = db.transaction([META, BODY], 'readwrite')
  const put = async () => {
    const current = await transaction.objectStore(META).get(meta.key)
    // Copies with equal fetchedAt replace each other; only a strictly newer one stays.
    if (current && current.fetchedAt > meta.fetchedAt) return false
    await Promise.all([transaction.objectStore(BODY).put(messages, meta.key), transaction.objectStore(META).put(meta)])
    return true
  }
  // Waiting for `done` means that true is returned only after the commit.
  const [wasStored] = await Promise.all([put(), transaction.done])
  return wasStored
}

async function touch(db: TranscriptDb, key: string, usedAt: number) {
  const { store, done } = db.transaction(META, 'readwrite')
  // A copy evicted in the meantime isn't brought back, and usedAt never moves backwards.
  const update = store.get(key).then(meta => meta && store.put({ ...meta, usedAt: Math.max(meta.usedAt, usedAt) }))
  await Promise.all([update, done])
}

async function enforceBound(db: TranscriptDb, owner: AccountScope) {
  // Most recently used first, so with 41 copies the one at index 40 goes.
  const metas = (await listOwned(db, owner)).toSorted((a, b) => b.usedAt - a.usedAt || b.fetchedAt - a.fetchedAt)
  await remove(
    db,
    metas.slice(KEPT_TRANSCRIPTS_PER_ACCOUNT).map(meta => meta.key),
  )
  publishDiagnostics(metas.slice(0, KEPT_TRANSCRIPTS_PER_ACCOUNT))
}
