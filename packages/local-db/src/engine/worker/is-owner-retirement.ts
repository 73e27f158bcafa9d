import { z } from 'zod'
import { LeaderChangedError } from './leader-changed-error.ts'

const OWNER_RETIRED = new LeaderChangedError().message
const errorRecord = z.object({ error: z.literal(OWNER_RETIRED) })

/** Whether a failure says that the database's owner changed. It can also come as text, bare or in a JSON record. */
export function isOwnerRetirement(failure: unknown): boolean {
  const told = failure instanceof Error ? failure.message : failure
  if (typeof told !== 'string' || told === OWNER_RETIRED) return told === OWNER_RETIRED
  try {
    return errorRecord.safeParse(JSON.parse(told)).success
  } catch {
    return false
  }
}
