import { z } from 'zod'
import { timestampWithOffset } from '../fields.ts'
import { text } from '../storable-text.ts'

export const INT4_MAX = 2 ** 31 - 1
export const MIN_TIMESTAMP_MS = 0
export const MAX_TIMESTAMP_MS = Date.UTC(9999, 11, 31, 23, 59, 59, 999)

/** Identifies a chat, a group or a person. */
export const Jid = text(256, 3)
export const MessageId = text(256, 1)
export const Name = text(1024).nullable()
export const IsoTs = timestampWithOffset.refine(value => {
  const at = Date.parse(value)
  return at >= MIN_TIMESTAMP_MS && at <= MAX_TIMESTAMP_MS
}, 'Timestamp is out of range')
export const Int4 = z.int().min(0).max(INT4_MAX)
