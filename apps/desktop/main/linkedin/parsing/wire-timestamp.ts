const WIRE_DATE_LIMIT_MS = 8_640_000_000_000_000

/** One of LinkedIn's times as ISO 8601; `now` stands in for one that is missing or beyond what a date can hold. */
export function wireTimestampIso(ms: number | null, now: number): string {
  return new Date(ms !== null && Math.abs(ms) <= WIRE_DATE_LIMIT_MS ? ms : now).toISOString()
}
