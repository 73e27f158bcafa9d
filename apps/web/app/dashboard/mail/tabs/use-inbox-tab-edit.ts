import { useDispatchInboxSplitsSave } from '@zenqo/hooks/local-actions/mail.ts'
import { useCallback } from 'react'
import { toast } from 'sonner'
import { inboxActionFailureDescription } from '../actions/failure-description.ts'
import { planInboxTabEdit, type TabEdit } from './plan-tab-edit.ts'
import type { ResolvedSplit } from './split-catalog.ts'

const COPY = { failed: 'Your tabs were not changed.', tryAgain: 'Try again.' }

/** Returns a function that saves one edit of the tabs, and resolves to whether it did. A failed save is toasted. */
export function useInboxTabEdit(splits: readonly ResolvedSplit[]): (edit: TabEdit) => Promise<boolean> {
  const save = useDispatchInboxSplitsSave()
  return useCallback(
    async edit => {
      const payload = planInboxTabEdit(splits, edit)
      if (!payload) return false
      const description = await save(payload).then(
        result => (result.ok ? null : inboxActionFailureDescription(result.code)),
        () => COPY.tryAgain,
      )
      if (description) toast.error(COPY.failed, { description })
      return description === null
    },
    [splits, save],
  )
}
