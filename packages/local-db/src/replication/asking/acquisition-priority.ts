import type { Acquisition } from '../slices/acquisition.ts'

/** What is served first: rows that the user looks at, then mail, first pages, and at last what follows them. */
export function acquisitionPriority(acquisition: Acquisition): 0 | 1 | 2 | 3 {
  const { kind } = acquisition
  if (kind === 'ids' || kind === 'lookup') return 0
  if (kind === 'inbox' || kind === 'thread') return 1
  return kind === 'history' || acquisition.after ? 3 : 2
}

/** The same for a key that is stored in the column `acquisition`. */
export const ACQUISITION_PRIORITY_SQL = `CASE
  WHEN acquisition::jsonb ->> 'kind' IN ('ids', 'lookup') THEN 0
  WHEN acquisition::jsonb ->> 'kind' IN ('inbox', 'thread') THEN 1
  WHEN acquisition::jsonb ->> 'kind' = 'history' OR jsonb_exists(acquisition::jsonb, 'after') THEN 3
  ELSE 2
END`
