import type { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { z } from 'zod'
import { createDraftStorage } from './draft-storage.ts'

export type DraftSave = z.input<typeof DraftSaveSchema>

const storage = createDraftStorage('unsaved-drafts')
export const unsavedDraftsKey = storage.keyOf

/** Keeps the latest edits of a composer that goes away when the database can't take them any more. */
export const keepUnsavedDraft = (scope: AccountScope, draft: DraftSave) => storage.keep(scope, draft.id, draft)

/** Saves what composers have left behind. A draft that can't be saved now stays for the next time. */
export async function saveUnsavedDrafts(scope: AccountScope, save: (draft: DraftSave) => Promise<{ ok: boolean }>) {
  for (const [id, kept] of Object.entries(storage.readAll(scope))) {
    // The save itself checks it.
    if (!(await save(kept as DraftSave)).ok) continue
    // A composer may have left newer edits meanwhile.
    if (JSON.stringify(storage.readAll(scope)[id]) === JSON.stringify(kept)) storage.remove(scope, id)
  }
}
