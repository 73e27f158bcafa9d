import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import { draftComposeKey, openCompose } from './compose-sessions.ts'
import { showNotSentToast } from './compose-toasts.ts'

/** For a mail whose composer is gone. It is among the drafts again. */
export const reportUnsentDraft = (scope: AccountScope, draftId: string, text?: string) =>
  showNotSentToast(
    () => openCompose({ key: draftComposeKey(scope, draftId), initial: { mode: 'edit-draft', draftId } }),
    text,
  )
