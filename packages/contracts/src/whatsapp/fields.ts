/*
 * Limits and zod schemas for single WhatsApp values, from which the row and session schemas are
 * built.
 */
import { z } from 'zod'
import { timestampWithOffset } from '../fields.ts'
import { text } from '../storable-text.ts'

export const INT4_MAX = 2 ** 31 - 1
export const MIN_TIMESTAMP_MS = 0
export const MAX_TIMESTAMP_MS = Date.UTC(9999, 11, 31, 23, 59, 59, 999)
export const JID_MIN = 3
export const JID_MAX = 256
export const MESSAGE_ID_MAX = 256
export const NAME_MAX = 1024

/** Identifies a chat, a group or a person. */
export const Jid = text(JID_MAX, JID_MIN)
export const MessageId = text(MESSAGE_ID_MAX, 1)
export const Name = text(NAME_MAX).nullable()
/**
 * The bounds apply to the instant, not to the written date: 1970-01-01T00:30:00+01:00 lies half an
 * hour before 0 and is refused.
 */
export const IsoTs = timestampWithOffset.refine(value => {
  const at = Date.parse(value)
  return at >= MIN_TIMESTAMP_MS && at <= MAX_TIMESTAMP_MS
}, 'Timestamp is out of range')
export const Int4 = z.int().min(0).max(INT4_MAX)
