import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { z } from 'zod'
import { createDraftStorage } from './draft-storage.ts'
import type { DraftValues } from './draft-values.ts'

const TypedNames = z.object({ to: z.string(), cc: z.string(), bcc: z.string() })
const storage = createDraftStorage('typed-names')

/** The mailbox doesn't store a name that is no recipient yet. Without it the reopened mail would go to the others alone. */
export const keptNames = (scope: AccountScope, draftId: string) =>
  TypedNames.safeParse(storage.readAll(scope)[draftId]).data

export function keepNames(scope: AccountScope, draftId: string, typed: DraftValues['typed']): void {
  if (Object.values(typed).some(text => text.trim() !== '')) storage.keep(scope, draftId, typed)
  else storage.remove(scope, draftId)
}
