import { createObservable } from '@zenqo/contracts/observable.ts'
import { ConfirmDialog } from '@zenqo/ui/layers/confirm-dialog.tsx'
import { useSyncExternalStore } from 'react'
import { hasUnsavedText } from '../../session/ending/remove-user-data.ts'
import { readCurrentSessionIdentity } from '../../session/identity/current-session.ts'

/** As for a window that is closed. */
const COPY = {
  title: 'Discard unsaved changes?',
  description: "What you haven't saved or sent will be lost.",
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
}

/** "leaving": the user has agreed, and the sign-out runs. */
const question = createObservable<{ answer(isDiscarded: boolean): void } | 'leaving' | null>(null)

/** Whether a sign-out would remove something that the user has typed, attached or recorded. */
export function hasUnsavedWork(): boolean {
  const identity = readCurrentSessionIdentity()
  return (
    document.querySelector('[data-unsaved-input]') !== null || (identity !== null && hasUnsavedText(identity.userId))
  )
}

/** Signs out, unless the user keeps editing what that would remove. */
export async function leaveUnlessEditing<Outcome>(signOut: () => Promise<Outcome>): Promise<Outcome | 'kept'> {
  if (!hasUnsavedWork()) return signOut()
  const isDiscarded = await new Promise<boolean>(answer => question.setState({ answer }))
  try {
    if (!isDiscarded) return 'kept'
    question.setState('leaving')
    return await signOut()
  } finally {
    question.setState(null)
  }
}

export function DiscardQuestion() {
  const state = useSyncExternalStore(question.subscribe, question.getState)
  const answer = (isDiscarded: boolean) => state !== 'leaving' && state?.answer(isDiscarded)
  return (
    <ConfirmDialog
      {...COPY}
      danger
      open={state !== null}
      pending={state === 'leaving'}
      onConfirm={() => answer(true)}
      onCancel={() => answer(false)}
    />
  )
}
