import type { DispatchResult } from '@zenqo/hooks/local-actions/invoke-descriptor.ts'
import { toast } from 'sonner'
import type { IsCurrent } from './use-scope-guard.ts'

export interface UndoAdditions {
  memberIds: readonly string[]
  removeMember: (memberId: string) => Promise<DispatchResult<unknown>>
  isCurrent: IsCurrent
  /** Shown when a failure has no message of its own. */
  fallback: string
}

/** Removes memberships one by one, and stops at the first failure. */
export async function undoAdditions({ memberIds, removeMember, isCurrent, fallback }: UndoAdditions): Promise<void> {
  for (const memberId of memberIds) {
    if (!isCurrent()) return
    const result = await removeMember(memberId)
    if (result.ok) continue
    if (isCurrent()) toast.error(result.message || fallback)
    return
  }
}
