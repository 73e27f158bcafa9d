const HAS_TZ_MARKER = /(?:Z|[+-]\d{2}:?\d{2})$/
/** As the database prints it: "2024-01-03 16:05:00+02". */
const HOUR_ONLY_OFFSET = /T\d{2}:\d{2}(?::\d{2}(?:\.\d+)?)?[+-]\d{2}$/

/** Reads a time as a server or a database writes it, one without a zone as UTC. Null when it can't be read. */
export function parseDbTimestamp(raw: unknown): Date | null {
  if (raw instanceof Date || typeof raw === 'number') return validOrNull(new Date(raw))
  if (typeof raw !== 'string' || !raw.trim()) return null
  let text = raw.trim().replace(' ', 'T')
  if (HOUR_ONLY_OFFSET.test(text)) text += ':00'
  if (!HAS_TZ_MARKER.test(text)) text += 'Z'
  return validOrNull(new Date(text))
}

const validOrNull = (date: Date) => (Number.isNaN(date.getTime()) ? null : date)
