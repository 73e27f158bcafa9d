import type { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { v7 as newId } from 'uuid'
import type { z } from 'zod'
import { createDraftStorage } from './draft-storage.ts'

export type DraftSave = z.input<typeof DraftSaveSchema>

const storage = createDraftStorage('unsaved-drafts')
export const unsavedDraftsKey = storage.keyOf

/** After a reload the draft is as it was left, and its words must be back before the user opens it. */
const RELOAD_MS = 60_000

interface UnsavedDraft extends DraftSave {
  keptAt?: number
  /** The texts that the edits were made on. Over any other they are saved as a draft of their own, with `copyId`. */
  baseTexts?: string[]
  copyId?: string
}

/** Keeps the latest edits of a composer that goes away when the database can't take them any more. */
export const keepUnsavedDraft = (scope: AccountScope, draft: DraftSave, baseTexts: string[]) =>
  storage.keep(scope, draft.id, { ...draft, keptAt: Date.now(), baseTexts, copyId: newId() })

/**
 * Saves what composers have left behind. `readText` returns what a draft says by now, and null when there is none. A draft
 * that can't be saved now stays for the next time.
 */
export async function saveUnsavedDrafts(
  scope: AccountScope,
  save: (draft: DraftSave) => Promise<{ ok: boolean }>,
  readText: (draftId: string) => Promise<string | null>,
  now = Date.now(),
) {
  for (const [id, kept] of Object.entries(storage.readAll(scope))) {
    const { keptAt = 0, baseTexts, copyId = id, ...draft } = kept as UnsavedDraft
    // It brings the mail sanitizer along, which no start without kept edits has to wait for.
    const { wordsOf } = await import('./draft-values.ts')
    const text = baseTexts && now - keptAt > RELOAD_MS ? await readText(id) : null
    const isChanged = text !== null && ![...baseTexts!, draft.bodyText ?? ''].map(wordsOf).includes(wordsOf(text))
    // The save itself checks it.
    if (!(await save(isChanged ? { ...draft, id: copyId } : draft)).ok) continue
    // A composer may have left newer edits meanwhile.
    if (JSON.stringify(storage.readAll(scope)[id]) === JSON.stringify(kept)) storage.remove(scope, id)
  }
}
