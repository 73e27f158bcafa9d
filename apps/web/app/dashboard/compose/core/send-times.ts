import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { z } from 'zod'
import { createDraftStorage } from './draft-storage.ts'

/** The time to which the user has postponed a draft, and what the server had then. Empty: none. */
const SendTime = z.object({ chosen: z.string(), server: z.string() })

const storage = createDraftStorage('send-times')

const isAhead = (time: string, now: number) => Date.parse(time) > now
const isSameTime = (one: string, other: string) => (Date.parse(one) || 0) === (Date.parse(other) || 0)

function readKept(scope: AccountScope, draftId: string) {
  const kept = storage.readAll(scope)[draftId]
  return typeof kept === 'string' ? { chosen: kept, server: '' } : (SendTime.safeParse(kept).data ?? null)
}

/**
 * The mailbox doesn't store it, and without it the draft's next composer would send at once. `serverTime`: of one of the
 * assistant's drafts, which counts when it was changed elsewhere.
 */
export function keptSendTime(scope: AccountScope, draftId: string, now: number, serverTime?: string): string {
  const kept = readKept(scope, draftId)
  if (serverTime !== undefined && !(kept && isSameTime(kept.server, serverTime))) return serverTime
  return kept && isAhead(kept.chosen, now) ? kept.chosen : ''
}

export function keepSendTime(
  scope: AccountScope,
  draftId: string,
  chosen: string,
  now: number,
  serverTime = readKept(scope, draftId)?.server ?? '',
): void {
  storage.keep(scope, draftId, { chosen, server: serverTime } satisfies z.infer<typeof SendTime>)
  for (const id of Object.keys(storage.readAll(scope))) {
    const kept = readKept(scope, id)
    if (!kept || !(isAhead(kept.chosen, now) || isAhead(kept.server, now))) storage.remove(scope, id)
  }
}
