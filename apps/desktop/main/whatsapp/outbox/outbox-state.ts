import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import { z } from 'zod'
import { writeDurable, type BatchFile } from './batch-files.ts'

const STATE_FILE = 'state.json'

const WhatsAppOutboxState = z.object({
  version: z.literal(1),
  /** The user whose chats the directory holds. */
  userId: z.string().nullable().catch(null),
  nextOrder: z.number(),
  /** By pairing id. */
  nextSeq: z.record(z.string(), z.int()).catch(() => ({})),
  /** How many messages are unread in each chat of a pairing, as far as the batches say so. */
  unread: z.record(z.string(), z.record(z.string(), z.int())).catch(() => ({})),
})
type WhatsAppOutboxState = z.infer<typeof WhatsAppOutboxState>

/** Batches are written before the state, so after a crash their names can be ahead of the stored counters. */
export function readState(dir: string, files: Iterable<BatchFile>): { state: WhatsAppOutboxState; isSaved: boolean } {
  const stored = readText(join(dir, STATE_FILE))
  const state = parseJsonAs(WhatsAppOutboxState, stored) ?? {
    version: 1,
    userId: null,
    nextOrder: 0,
    nextSeq: {},
    unread: {},
  }
  for (const { order, pairingId, seq } of files) {
    state.nextOrder = Math.max(state.nextOrder, order + 1)
    state.nextSeq[pairingId] = Math.max(state.nextSeq[pairingId] ?? 0, seq + 1)
  }
  return { state, isSaved: JSON.stringify(state) === stored }
}

export function writeState(dir: string, state: WhatsAppOutboxState): void {
  writeDurable(dir, STATE_FILE, JSON.stringify(state))
}

function readText(path: string) {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    // The counters are rebuilt from the batch names.
    return null
  }
}
