import { createObservable } from '@zenqo/contracts/observable.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { useSyncExternalStore } from 'react'
import type { SentDraft } from '../../mailbox/use-draft.ts'

export const DISCARD_UNDO_MS = 5000
const SAVED_TOAST_MS = 4000
const NOTICE_MS = 4000

/** A draft that was reported as not sent. */
export interface UnsentDraft {
  draftId: string
  /** For its composer, which can't see by itself that the mail went out while it is hidden or gone. */
  reportSent?: (sent: SentDraft) => void
}

/** A line about mail, with one action. */
export interface ComposeToast {
  id: number
  text: string
  action: string
  onAction: () => void
  /** Whether it has a close button. */
  dismissible: boolean
  /** The toast goes with this draft: once it is sent or deleted. */
  unsent?: UnsentDraft | undefined
}

const toasts = createObservable<readonly ComposeToast[]>([])
let lastId = 0

export const composeToasts = toasts.getState
export const useComposeToasts = () => useSyncExternalStore(toasts.subscribe, composeToasts)

export function dismissComposeToast(id: number): void {
  const others = composeToasts().filter(toast => toast.id !== id)
  if (others.length < composeToasts().length) toasts.setState(others)
}

/** Returns the toast's id. Without a duration, it stays until it is dismissed. */
function show(toast: Omit<ComposeToast, 'id'>, durationMs?: number): number {
  const id = ++lastId
  const { unsent } = toast
  const others = composeToasts().filter(other => !unsent || other.unsent?.draftId !== unsent.draftId)
  toasts.setState([...others, { ...toast, id }])
  if (durationMs !== undefined) systemTime.after(durationMs, () => dismissComposeToast(id))
  return id
}

export const showSendingToast = ({ scheduled, onUndo }: { scheduled: boolean; onUndo: () => void }) =>
  show({ text: scheduled ? 'Scheduling…' : 'Sending…', action: 'Undo', onAction: onUndo, dismissible: false })

/** The window has gone already, so this stays until the undo window begins or the send fails. */
export const showStillSavingToast = () =>
  show({ text: 'Your mail is not sent yet. Still saving…', action: 'Dismiss', onAction() {}, dismissible: false })

export const showSavedToast = (onOpen: () => void) =>
  show({ text: 'Saved to Drafts', action: 'Open', onAction: onOpen, dismissible: true }, SAVED_TOAST_MS)

/** The caller dismisses it after `DISCARD_UNDO_MS`, when it deletes the draft. */
export const showDiscardedToast = (onUndo: () => void) =>
  show({ text: 'Draft deleted', action: 'Undo', onAction: onUndo, dismissible: false })

/** Stays until it is answered, since the user believes that the mail is on its way. */
export const showNotSentToast = (onOpen: () => void, text = 'Your mail was not sent.', unsent?: UnsentDraft) =>
  show({ text, action: 'Open', onAction: onOpen, dismissible: true, unsent })

export const showMailUndoToast = (text: string, onAction: () => void, durationMs: number) =>
  show({ text, action: 'Undo', onAction, dismissible: true }, durationMs)

export const showMailNotice = (text: string) =>
  show({ text, action: 'Dismiss', onAction() {}, dismissible: false }, NOTICE_MS)
