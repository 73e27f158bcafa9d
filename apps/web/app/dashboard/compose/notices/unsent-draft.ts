import { openStoredDraft } from '../compose-sessions.ts'
import { showNotSentToast } from './compose-toasts.ts'

/** For a mail whose composer is gone. It is among the drafts again. */
export const reportUnsentDraft = (draftId: string, text?: string) =>
  showNotSentToast(() => openStoredDraft(draftId), text, { draftId })
