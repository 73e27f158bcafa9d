import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Time, Timer } from '@zenqo/contracts/time.ts'
import type { WhatsAppBatch } from '@zenqo/contracts/whatsapp/device-api.ts'
import { Operation } from '@zenqo/contracts/whatsapp/operations.ts'
import { openBatchFiles, type BatchFile } from './batch-files.ts'
import { readState, writeState } from './outbox-state.ts'
import { CONTRACT_LIMITS, packBatches, encode, type BatchLimits, type EncodedOp } from './pack-batches.ts'

const DEFAULT_SEAL_DELAY_MS = 750

export interface SealedBatch extends WhatsAppBatch {
  bytes: number
  file: string
}

export interface OutboxDeps {
  dir: string
  time: Pick<Time, 'after'>
  limits?: BatchLimits | undefined
  sealDelayMs?: number | undefined
  onSealed(): void
  /** With the number of operations or files that were discarded. */
  onDropped(count: number): void
  /** A write failed that no caller waits for. */
  onWriteError(error: unknown): void
}

interface Buffered extends EncodedOp {
  pairingId: string
}

export type Outbox = ReturnType<typeof createOutbox>

/** The durable upload queue: buffers operations briefly, then seals them into numbered batch files. Synchronous. */
export function createOutbox(deps: OutboxDeps) {
  const { dir, time, limits = CONTRACT_LIMITS, sealDelayMs = DEFAULT_SEAL_DELAY_MS } = deps
  let files = openBatchFiles(dir)
  let { state, isSaved } = readState(dir, files.list())
  let buffer: Buffered[] = []
  let bufferedBytes = 0
  let sealTimer: Timer | null = null
  let isClosed = false

  function saveState() {
    isSaved = false
    writeState(dir, state)
    isSaved = true
  }

  function setBuffer(entries: Buffered[]) {
    buffer = entries
    bufferedBytes = entries.reduce((sum, { json }) => sum + json.length, 0)
  }

  function cancelSealTimer() {
    sealTimer?.cancel()
    sealTimer = null
  }

  function reportingFailure(write: () => void) {
    try {
      write()
    } catch (error) {
      deps.onWriteError(error)
    }
  }

  /** Throws when a write fails. What was not written goes back into the buffer, in order. */
  function flush() {
    cancelSealTimer()
    if (buffer.length === 0) return
    const { batches, dropped } = packRuns(buffer, limits)
    let written = 0
    try {
      for (const { pairingId, ops } of batches) {
        const seq = state.nextSeq[pairingId] ?? 0
        files.write(state.nextOrder, { pairingId, seq }, ops)
        state.nextOrder++
        state.nextSeq[pairingId] = seq + 1
        isSaved = false
        written++
      }
      saveState()
    } finally {
      setBuffer(batches.slice(written).flatMap(({ pairingId, ops }) => ops.map(entry => ({ ...entry, pairingId }))))
      if (dropped > 0) deps.onDropped(dropped)
      if (written > 0 || batches.length === 0) deps.onSealed()
    }
  }

  /**
   * After an interrupted seal only the file names know which seqs are taken. Losing that would reuse a seq, and the
   * server would discard the new batch as a duplicate.
   */
  function saveCountersBeforeRemoval() {
    if (!isSaved) reportingFailure(saveState)
  }

  function discardAll(userId: string | null) {
    setBuffer([])
    files.removeAll()
    state = { version: 1, userId, nextOrder: state.nextOrder, nextSeq: {}, unread: {} }
    saveState()
  }

  return {
    boundUser: () => state.userId,
    /** Discards what another user left. */
    bindUser(userId: string) {
      if (state.userId === userId) return
      if (state.userId !== null) return discardAll(userId)
      state.userId = userId
      saveState()
    },
    /** Returns how many operations were valid. Seals at once when a batch is full, and so can throw like `flush`. */
    append(pairingId: string, ops: readonly Operation[]): number {
      if (isClosed) return 0
      const valid = ops.flatMap(op => Operation.safeParse(op).data ?? [])
      for (const entry of valid.map(op => ({ ...encode(op), pairingId }))) {
        buffer.push(entry)
        bufferedBytes += entry.json.length
      }
      if (valid.length < ops.length) deps.onDropped(ops.length - valid.length)
      if (valid.length === 0) return 0
      if (bufferedBytes >= limits.maxBatchBytes || buffer.length >= limits.maxOpsPerBatch) flush()
      else sealTimer ??= time.after(sealDelayMs, () => reportingFailure(flush))
      return valid.length
    },
    flush,
    /** The oldest batch, or the one `position` places after it. Deletes damaged files on the way to it. */
    peek(position = 0): SealedBatch | null {
      let index = 0
      for (const entry of files.list()) {
        const batch = readBatch(dir, entry)
        if (batch === 'busy') return null
        if (typeof batch === 'object') {
          if (index === position) return batch
          index++
          continue
        }
        if (batch === 'unreadable') deps.onDropped(1)
        files.remove(entry.file)
      }
      return null
    },
    remove({ file }: SealedBatch) {
      saveCountersBeforeRemoval()
      files.remove(file)
    },
    quarantine({ file }: SealedBatch) {
      saveCountersBeforeRemoval()
      files.quarantine(file)
    },
    /**
     * Numbers the waiting batches of a pairing from `firstSeq`, in order. The oldest gets its number last: if a crash
     * or a full disk interrupts this, its next upload shows again that the numbers are behind.
     */
    renumber(pairingId: string, firstSeq: number) {
      const waiting = [...files.list()].filter(entry => entry.pairingId === pairingId)
      state.nextSeq[pairingId] = firstSeq + waiting.length
      isSaved = false
      try {
        for (const [index, entry] of [...waiting.entries()].toReversed()) {
          const seq = firstSeq + index
          const batch = readBatch(dir, entry)
          if (batch === 'busy') throw new Error('too many open files to renumber the whatsapp outbox')
          // `peek` deletes damaged files.
          if (typeof batch !== 'object' || seq === entry.seq) continue
          files.write(entry.order, { pairingId, seq }, batch.ops.map(encode))
          files.remove(entry.file)
        }
      } finally {
        // The new files were appended to the list. Listed afresh, they are in order.
        files = openBatchFiles(dir)
      }
    },
    clearPairing(pairingId: string) {
      setBuffer(buffer.filter(entry => entry.pairingId !== pairingId))
      for (const entry of files.list()) if (entry.pairingId === pairingId) files.remove(entry.file)
      delete state.nextSeq[pairingId]
      delete state.unread[pairingId]
      saveState()
    },
    clear() {
      cancelSealTimer()
      discardAll(null)
    },
    /** Unread counts by chat. The session changes them in place, and they are saved with the operations that follow. */
    unreadOf: (pairingId: string) => (state.unread[pairingId] ??= {}),
    /** The chats' addresses must not stay on the disk after a sign-out. */
    forgetUnread() {
      if (Object.keys(state.unread).length === 0) return
      state.unread = {}
      reportingFailure(saveState)
    },
    pendingBatches: () => files.count(),
    pendingBytes: () => files.bytes() + bufferedBytes,
    close() {
      flush()
      isClosed = true
    },
  }
}

/** Packs each run of one pairing by itself: a batch never mixes pairings. */
function packRuns(entries: Buffered[], limits: BatchLimits) {
  const runs: { pairingId: string; ops: EncodedOp[] }[] = []
  for (const { pairingId, ...entry } of entries) {
    const last = runs.at(-1)
    if (last?.pairingId === pairingId) last.ops.push(entry)
    else runs.push({ pairingId, ops: [entry] })
  }
  const packed = runs.map(({ pairingId, ops }) => ({ pairingId, ...packBatches(ops, limits) }))
  return {
    batches: packed.flatMap(({ pairingId, batches }) => batches.map(ops => ({ pairingId, ops }))),
    dropped: packed.reduce((sum, { dropped }) => sum + dropped, 0),
  }
}

function readBatch(dir: string, entry: BatchFile): SealedBatch | 'busy' | 'unreadable' | 'misnamed' {
  try {
    const { pairingId, seq, ops }: WhatsAppBatch = JSON.parse(readFileSync(join(dir, entry.file), 'utf8'))
    if (pairingId !== entry.pairingId || seq !== entry.seq) return 'misnamed'
    return { pairingId, seq, ops, bytes: entry.bytes, file: entry.file }
  } catch (error) {
    // Running out of file handles says nothing about the file.
    const code = error instanceof Error && 'code' in error ? error.code : null
    return code === 'EMFILE' || code === 'ENFILE' ? 'busy' : 'unreadable'
  }
}
