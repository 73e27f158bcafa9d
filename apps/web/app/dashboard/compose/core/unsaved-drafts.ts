import { freeObject } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import type { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { z } from 'zod'

export type DraftSave = z.input<typeof DraftSaveSchema>

const KEY = 'zenqo.compose.unsaved-drafts.v1'
export const unsavedDraftsKey = ({ userId, workspaceId }: AccountScope) => `${KEY}.${userId}.${workspaceId}`

function readAll(scope: AccountScope): Record<string, unknown> {
  return parseJsonAs(freeObject, localStorage.getItem(unsavedDraftsKey(scope))) ?? {}
}

function writeAll(scope: AccountScope, drafts: Record<string, unknown>) {
  if (Object.keys(drafts).length === 0) localStorage.removeItem(unsavedDraftsKey(scope))
  else localStorage.setItem(unsavedDraftsKey(scope), JSON.stringify(drafts))
}

/** Keeps the latest edits of a composer that goes away when the database can't take them any more. */
export function keepUnsavedDraft(scope: AccountScope, draft: DraftSave): void {
  try {
    writeAll(scope, { ...readAll(scope), [draft.id]: draft })
  } catch (error) {
    console.warn('The latest edits of a draft could not be kept', error)
  }
}

/** Saves what composers have left behind. A draft that can't be saved now stays for the next time. */
export async function saveUnsavedDrafts(scope: AccountScope, save: (draft: DraftSave) => Promise<{ ok: boolean }>) {
  for (const [id, kept] of Object.entries(readAll(scope))) {
    // The save itself checks it.
    if (!(await save(kept as DraftSave)).ok) continue
    const { [id]: latest, ...others } = readAll(scope)
    // A composer may have left newer edits meanwhile.
    if (JSON.stringify(latest) === JSON.stringify(kept)) writeAll(scope, others)
  }
}
