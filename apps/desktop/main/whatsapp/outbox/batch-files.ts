/*
 * Keeps upload batches as files in one directory, with an index of their names and sizes in
 * memory. Opening lists the directory once and fills the index; after that the list, count and
 * byte total come from memory, while writes and removals change the disk and the index together. A
 * name carries order, pairing and seq, so the index is rebuilt without parsing a batch.
 */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import type { WhatsAppBatch } from '@zenqo/contracts/whatsapp/device-api.ts'
import { writeDurably } from '../../shell/storage/durable-write.ts'
import type { EncodedOp } from './pack-batches.ts'

/** `<order>-<pairingId>-<seq>.json`. The order counts all batches of the directory, the seq those of one pairing. */
const BATCH_FILE = /^(\d{12})-([0-9a-f-]{36})-(\d{12})\.json$/
const TEMPORARY_FILE = /^\..+\.tmp$/
const QUARANTINE_DIR = 'quarantine'
const QUARANTINE_KEEP = 16

export interface BatchFile {
  file: string
  order: number
  pairingId: string
  seq: number
  bytes: number
}

export function writeDurable(dir: string, name: string, contents: string | Buffer): void {
  mkdirSync(dir, { recursive: true, mode: 0o700 })
  writeDurably(join(dir, name), join(dir, `.${name}.${process.pid}.${randomUUID()}.tmp`), contents)
}

const pad = (counter: number) => String(counter).padStart(12, '0')
/** The counters are zero-filled, so the names sort oldest first. */
const listNames = (dir: string) => (existsSync(dir) ? readdirSync(dir).sort() : [])

/** The JSON of a `WhatsAppBatch`. */
function encodeBatch(pairingId: string, seq: number, ops: readonly EncodedOp[]): Buffer {
  // The ops are already JSON, so they are joined as bytes: a, b and c become a `,` b `,` c.
  const pieces = ops.flatMap(({ json }, index) => (index === 0 ? [json] : [COMMA, json]))
  return Buffer.concat([
    Buffer.from(`{"pairingId":${JSON.stringify(pairingId)},"seq":${seq},"ops":[`),
    ...pieces,
    Buffer.from(']}'),
  ])
}
const COMMA = Buffer.from(',')

/** The sealed batches of a directory. It is listed once; a listing for each upload would make draining quadratic. */
export function openBatchFiles(dir: string) {
  const quarantineDir = join(dir, QUARANTINE_DIR)
  const files = new Map<string, BatchFile>()
  let totalBytes = 0

  function add(entry: BatchFile) {
    files.set(entry.file, entry)
    totalBytes += entry.bytes
  }
  function forget(file: string) {
    // A name that is not in the index subtracts 0, so forgetting a file twice leaves the total
    // right.
    totalBytes -= files.get(file)?.bytes ?? 0
    files.delete(file)
  }
  function remove(file: string) {
    rmSync(join(dir, file), { force: true })
    forget(file)
  }

  for (const file of listNames(dir)) {
    const [, order, pairingId, seq] = BATCH_FILE.exec(file) ?? []
    const path = join(dir, file)
    // Names that match neither pattern, such as `state.json` and the quarantine directory, are
    // left alone. Temporary files are leftovers of writes that never finished.
    if (pairingId) add({ file, order: Number(order), pairingId, seq: Number(seq), bytes: statSync(path).size })
    else if (TEMPORARY_FILE.test(file)) rmSync(path, { force: true })
  }

  return {
    /** Oldest first. */
    list: () => files.values(),
    count: () => files.size,
    bytes: () => totalBytes,
    write(order: number, { pairingId, seq }: Pick<WhatsAppBatch, 'pairingId' | 'seq'>, ops: readonly EncodedOp[]) {
      const file = `${pad(order)}-${pairingId}-${pad(seq)}.json`
      const contents = encodeBatch(pairingId, seq, ops)
      // Written before it is indexed: if this throws, list and total stay as they were.
      writeDurable(dir, file, contents)
      add({ file, order, pairingId, seq, bytes: contents.length })
    },
    remove,
    quarantine(file: string) {
      // The file is already gone, so there is nothing to move and only its index entry goes.
      if (!existsSync(join(dir, file))) return forget(file)
      mkdirSync(quarantineDir, { recursive: true, mode: 0o700 })
      renameSync(join(dir, file), join(quarantineDir, file))
      forget(file)
      const kept = listNames(quarantineDir).filter(name => BATCH_FILE.test(name))
      // The names sort oldest first, so 18 kept files lose the first 2, and 16 or fewer lose none.
      for (const name of kept.slice(0, -QUARANTINE_KEEP)) rmSync(join(quarantineDir, name), { force: true })
    },
    /** The quarantine too. */
    removeAll() {
      for (const file of files.keys()) remove(file)
      rmSync(quarantineDir, { recursive: true, force: true })
    },
  }
}
