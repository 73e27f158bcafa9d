import { MAX_BATCH_BYTES, MAX_OPS_PER_BATCH } from '@zenqo/contracts/whatsapp/device-api.ts'
import type { Operation } from '@zenqo/contracts/whatsapp/operations.ts'

export interface BatchLimits {
  maxBatchBytes: number
  maxOpsPerBatch: number
}

export const CONTRACT_LIMITS: BatchLimits = { maxBatchBytes: MAX_BATCH_BYTES, maxOpsPerBatch: MAX_OPS_PER_BATCH }
/** Kept free in every batch for the object around its operations. */
const ENVELOPE_RESERVE_BYTES = 512

/** An operation with its JSON, which says how large it is and goes into the batch file as it stands. */
export interface EncodedOp {
  op: Operation
  json: Buffer
}
export const encode = (op: Operation): EncodedOp => ({ op, json: Buffer.from(JSON.stringify(op)) })

/** Lays operations out in order. One that is too large is split, and dropped when it can't be split further. */
export function packBatches(
  ops: readonly EncodedOp[],
  limits: BatchLimits,
): { batches: EncodedOp[][]; dropped: number } {
  const budget = limits.maxBatchBytes - ENVELOPE_RESERVE_BYTES
  const batches: EncodedOp[][] = []
  let usedBytes = 0
  let dropped = 0

  function place(entry: EncodedOp) {
    // One byte for the comma.
    const cost = entry.json.length + 1
    if (cost > budget) {
      const halves = splitOp(entry.op)
      if (halves) halves.map(encode).forEach(place)
      else dropped++
      return
    }
    const last = batches.at(-1)
    if (last && usedBytes + cost <= budget && last.length < limits.maxOpsPerBatch) {
      last.push(entry)
      usedBytes += cost
    } else {
      batches.push([entry])
      usedBytes = cost
    }
  }

  ops.forEach(place)
  return { batches, dropped }
}

function splitOp(op: Operation): Operation[] | undefined {
  switch (op.kind) {
    case 'chat_clear':
      return undefined
    case 'message_revokes':
      return halve(op.messageIds)?.map(messageIds => ({ ...op, messageIds }))
    case 'group_participants':
      return halve(op.participantJids)?.map(participantJids => ({ ...op, participantJids }))
    default:
      return splitRows(op)
  }
}

const splitRows = <Op extends { rows: unknown[] }>(op: Op): Op[] | undefined =>
  halve(op.rows)?.map(rows => ({ ...op, rows }))

function halve<Item>(list: Item[]): Item[][] | undefined {
  const middle = Math.ceil(list.length / 2)
  return list.length < 2 ? undefined : [list.slice(0, middle), list.slice(middle)]
}
