/*
 * Gives screens one function that undoes a receipt for the user and workspace at the time of the
 * call. It reads them from a ref, so it stays the same across renders, and it rejects while there
 * is no scope.
 */
import type { MutationReceipt } from '@zenqo/contracts/chat/mutation-receipt.ts'
import { type ReceiptUndo, undoGroupReceipt } from '@zenqo/local-db/outbox/groups/undo-receipt.ts'
import { useCallback, useEffect, useRef } from 'react'
import { useDashboardScope } from '../dashboard-scope.ts'
import { useLocalDb } from '../local-db-provider/use-local-db.ts'

const NO_ACCOUNT = 'Your account is unavailable. Reopen the group to try again.'

/** Takes back what the assistant did. It fails with a text for people to read. */
export function useReceiptUndo() {
  const scope = useDashboardScope()
  const { db } = useLocalDb()
  /** Null once the view is gone. */
  const latest = useRef<{ scope: typeof scope; db: typeof db } | null>(null)
  useEffect(() => {
    latest.current = { scope, db }
    return () => {
      latest.current = null
    }
  }, [scope, db])
  return useCallback(async (receipt: MutationReceipt, input: ReceiptUndo): Promise<MutationReceipt> => {
    const asked = latest.current
    if (!asked?.scope) throw new Error(NO_ACCOUNT)
    const { userId, workspaceId } = asked.scope
    // Compares by identity, so it turns false once the view has gone or has another scope or
    // database, even during the undo.
    const isCurrent = () => latest.current?.scope === asked.scope && latest.current.db === asked.db
    return undoGroupReceipt(receipt, input, { userId, workspaceId, db: asked.db, isCurrent })
  }, [])
}
