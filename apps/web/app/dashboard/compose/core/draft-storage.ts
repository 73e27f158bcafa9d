import { freeObject } from '@zenqo/contracts/fields.ts'
import { parseJsonAs } from '@zenqo/contracts/json.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'

/** What the page's storage keeps of one account's drafts, by draft id, for the page that follows. */
export function createDraftStorage(name: string) {
  const keyOf = ({ userId, workspaceId }: AccountScope) => `zenqo.compose.${name}.v1.${userId}.${workspaceId}`
  const readAll = (scope: AccountScope): Record<string, unknown> =>
    parseJsonAs(freeObject, localStorage.getItem(keyOf(scope))) ?? {}

  function writeAll(scope: AccountScope, entries: Record<string, unknown>) {
    if (Object.keys(entries).length === 0) localStorage.removeItem(keyOf(scope))
    else localStorage.setItem(keyOf(scope), JSON.stringify(entries))
  }

  return {
    keyOf,
    readAll,
    keep(scope: AccountScope, draftId: string, entry: unknown): void {
      try {
        writeAll(scope, { ...readAll(scope), [draftId]: entry })
      } catch (error) {
        console.warn(`The page’s storage could not take an entry of ${name}`, error)
      }
    },
    remove(scope: AccountScope, draftId: string): void {
      const { [draftId]: _, ...others } = readAll(scope)
      writeAll(scope, others)
    },
  }
}
