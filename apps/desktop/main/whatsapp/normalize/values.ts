/*
 * Holds the checks and conversions that the normalizers share. Identifiers are accepted or
 * rejected whole, while free text is shortened and numbers are clamped or replaced. Null means
 * that no usable value was found, and callers choose the default.
 */
import { isStorableText, toStorableText } from '@zenqo/contracts/storable-text.ts'
import {
  INT4_MAX,
  JID_MAX,
  JID_MIN,
  MAX_TIMESTAMP_MS,
  MESSAGE_ID_MAX,
  MIN_TIMESTAMP_MS,
} from '@zenqo/contracts/whatsapp/fields.ts'
import { MAX_ROWS_PER_OP } from '@zenqo/contracts/whatsapp/operations.ts'

const isTextWithin = (value: unknown, min: number, max: number): value is string =>
  typeof value === 'string' && value.length >= min && value.length <= max && isStorableText(value)

/**
 * TypeScript infers a type predicate here from `isTextWithin`; callers rely on it to narrow
 * addresses to strings.
 */
export const validJid = (value: unknown) => isTextWithin(value, JID_MIN, JID_MAX)
export const validMessageId = (value: unknown) => isTextWithin(value, 1, MESSAGE_ID_MAX)
export const optionalJid = (value: unknown) => (validJid(value) ? value : null)

export const truncate = (value: unknown, max: number) => (typeof value === 'string' ? toStorableText(value, max) : null)

/** Also reads the client's 64-bit integer objects, by their decimal text. */
export function numeric(value: unknown): number | null {
  if (value === null || value === undefined) return null
  // Text that isn't a number becomes NaN, which the next line turns into null together with the
  // infinities.
  const number = typeof value === 'number' ? value : Number(String(value))
  return Number.isFinite(number) ? number : null
}

/**
 * Gives 2 for 2.9 and 0 for -1. NaN would pass through, so values come from `numeric` first.
 */
export const int4 = (value: number) => Math.min(INT4_MAX, Math.max(0, Math.trunc(value)))

/** Falls back to `nowMs` for a time that is missing or out of range. */
export function isoFromMs(ms: number | null, nowMs: number): string {
  const isInRange = ms !== null && ms >= MIN_TIMESTAMP_MS && ms <= MAX_TIMESTAMP_MS
  return new Date(isInRange ? ms : nowMs).toISOString()
}

/**
 * Null is passed on by itself, because null times 1000 is 0, which would read as 1970.
 */
export const toIso = (seconds: number | null, nowMs: number) =>
  isoFromMs(seconds === null ? null : seconds * 1000, nowMs)

/** `4670123:12@s.whatsapp.net` becomes `4670123@s.whatsapp.net`. */
export const stripDevice = (jid: unknown) => (typeof jid === 'string' && jid ? jid.replace(/:\d+@/, '@') : null)

/** Slices that each fit one operation. */
export function chunk<Item>(list: readonly Item[], size = MAX_ROWS_PER_OP): Item[][] {
  // An empty list gives no slices. `size` must be positive, or the loop would not advance.
  const slices: Item[][] = []
  for (let start = 0; start < list.length; start += size) slices.push(list.slice(start, start + size))
  return slices
}
