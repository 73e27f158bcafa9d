import type { DispatchResult } from '@zenqo/hooks/local-actions/invoke-descriptor.ts'
import { toast } from 'sonner'
import type { IsCurrent } from './use-scope-guard.ts'

export interface UndoAdditions {
  memberIds: readonly string[]
  removeMembers: (memberIds: readonly string[]) => Promise<DispatchResult<unknown>>
  isCurrent: IsCurrent
  /** Shown when a failure has no message of its own. */
  fallback: string
}

/** A transaction with more of them would hold up what the user does meanwhile. */
const BATCH_SIZE = 50

/** Removes the memberships in their order, and stops at the first failure. */
export async function undoAdditions({ memberIds, removeMembers, isCurrent, fallback }: UndoAdditions): Promise<void> {
  for (let first = 0; first < memberIds.length; first += BATCH_SIZE) {
    if (!isCurrent()) return
    const result = await removeMembers(memberIds.slice(first, first + BATCH_SIZE))
    if (result.ok) continue
    if (isCurrent()) toast.error(result.message || fallback)
    return
  }
}
