import type { MailboxThread } from '../../mailbox/use-mailbox-thread.ts'
import type { MailAction } from '../actions/run-mail-actions.ts'

type Dispatch = (messageId: string) => Promise<{ ok: true } | { ok: false; message: string }>

async function dispatchOrThrow(dispatch: Dispatch, messageId: string) {
  const result = await dispatch(messageId)
  if (!result.ok) throw new Error(result.message)
}

/**
 * Changes a thread that has no conversation id, message by message. Undo takes back the ids that were changed: looked
 * up again, a trashed thread might no longer be found whole.
 */
export function perMessageAction(
  applyToThread: MailboxThread['applyToThread'],
  change: Dispatch,
  revert: Dispatch,
): Pick<MailAction, 'onClick' | 'undo'> {
  const changed = new Set<string>()
  return {
    onClick: () =>
      applyToThread(async id => {
        await dispatchOrThrow(change, id)
        changed.add(id)
      }),
    async undo() {
      for (const id of changed) await dispatchOrThrow(revert, id)
    },
  }
}
