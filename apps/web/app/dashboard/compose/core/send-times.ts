import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { createDraftStorage } from './draft-storage.ts'

const storage = createDraftStorage('send-times')

/** The time to which the user has postponed a draft, which the mailbox doesn't store. Empty once it has passed. */
export function keptSendTime(scope: AccountScope, draftId: string, now: number): string {
  const kept = storage.readAll(scope)[draftId]
  return typeof kept === 'string' && Date.parse(kept) > now ? kept : ''
}

/** Keeps it for the draft's next composer, which would otherwise send at once. */
export function keepSendTime(scope: AccountScope, draftId: string, scheduledFor: string, now: number): void {
  storage.keep(scope, draftId, scheduledFor)
  for (const id of Object.keys(storage.readAll(scope))) if (!keptSendTime(scope, id, now)) storage.remove(scope, id)
}
