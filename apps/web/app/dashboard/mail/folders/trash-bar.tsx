import { useDispatchEmptyTrash } from '@zenqo/hooks/local-actions/mail.ts'
import { Button } from '@zenqo/ui/buttons/button.tsx'
import { useState } from 'react'
import { useAccountScope } from '../../connections/account-scope.ts'
import { useProviderIdentities } from '../../connections/provider-status.ts'
import { attemptMailChange } from '../actions/run-mail-actions.ts'

const COPY = {
  count: (total: number, hasMore: boolean) =>
    `${total}${hasMore ? '+' : ''} ${total === 1 ? 'message' : 'messages'} in Trash`,
  empty: 'Empty Trash',
  question: 'Permanently delete all?',
  questionForAllAccounts: 'Permanently delete the trash of all accounts?',
  cancel: 'Cancel',
  cancelLabel: 'Cancel empty trash',
  confirmLabel: 'Confirm empty trash',
}

export function TrashBar({ total, hasMore }: { total: number; hasMore: boolean }) {
  const emptyTrash = useDispatchEmptyTrash()
  const [isConfirming, setConfirming] = useState(false)
  // Emptying ignores the chosen account, so it also deletes mail that the list doesn't show.
  const accounts = useProviderIdentities()
  const hidesAccounts = useAccountScope() !== null && accounts.length !== 1

  function confirm() {
    setConfirming(false)
    void attemptMailChange(emptyTrash)
  }

  return (
    <div className="type-secondary flex h-11 shrink-0 items-center gap-2 border-b border-hairline pr-5 pl-[42px]">
      <span className="mr-auto truncate text-ink-3">{COPY.count(total, hasMore)}</span>
      {isConfirming && (
        <span role="alert" className="text-ink-1">
          {hidesAccounts ? COPY.questionForAllAccounts : COPY.question}
        </span>
      )}
      {/* One button for both steps, so that it keeps the focus. */}
      <Button
        variant="tertiary"
        size="sm"
        aria-label={isConfirming ? COPY.cancelLabel : undefined}
        onClick={() => setConfirming(!isConfirming)}
      >
        {isConfirming ? COPY.cancel : `${COPY.empty} (${total})`}
      </Button>
      {isConfirming && (
        // The second click of a double click lands on this button, and must not confirm.
        <Button size="sm" aria-label={COPY.confirmLabel} onClick={({ detail }) => detail < 2 && confirm()}>
          {COPY.empty}
        </Button>
      )}
    </div>
  )
}
