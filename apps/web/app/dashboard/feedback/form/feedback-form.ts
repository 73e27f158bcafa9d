import { systemTime, type Time } from '@zenqo/contracts/time.ts'
import type { AccountScope } from '@zenqo/local-db/engine/admission/account-scope.ts'
import type { LocalDb } from '@zenqo/local-db/engine/local-db.ts'
import {
  type FeedbackKind,
  type FeedbackLogEntry,
  type FeedbackRequest,
  MAX_LOG_ENTRIES,
} from '@zenqo/local-db/outbox/feedback/feedback-request.ts'
import {
  clearDeviceFeedback,
  discardParkedFeedback,
  type FeedbackDraft,
  type FeedbackRow,
  queueFeedback,
  readFeedbackDraft,
  retryDeviceFeedback,
  saveFeedbackDraft,
} from '@zenqo/local-db/outbox/feedback/feedback-row.ts'
import { untilAborted } from '@zenqo/local-db/replication/until-aborted.ts'
import { buildRequest } from './build-request.ts'
import { type FeedbackState, feedbackView } from './feedback-view.ts'
import { prepareScreenshot } from './prepare-screenshot.ts'
import { createWriteChain } from './write-chain.ts'

const SUBMIT_TIMEOUT_MS = 30_000
const COPY = {
  notSaved: 'Your draft could not be saved on this device. Keep this window open and try again.',
  notQueued: 'Your draft could not be queued. Keep this window open and try again.',
  badImage: 'Choose a readable PNG or JPEG under 5 MB.',
}

interface FeedbackFormOptions {
  db: LocalDb
  scope: AccountScope
  initialKind: FeedbackKind
  time?: Time
}

/** The dialog's state and actions. It writes the device's feedback row, and never calls the server itself. */
export function createFeedbackForm({ db, scope, initialKind, time = systemTime }: FeedbackFormOptions) {
  const emptyDraft: FeedbackDraft = { kind: initialKind, message: '', attachDiagnostics: true }
  const blank = {
    draft: emptyDraft,
    isSubmitting: false,
    isReadingImage: false,
    isConfirming: false,
    error: null,
    imageError: null,
  }
  const listeners = new Set<() => void>()
  const writes = createWriteChain()
  let state: FeedbackState = { ...blank, row: undefined, isRestored: false }
  let view = feedbackView(state)
  /** Kept until the draft changes, so that a second Send has the same `requestId`. */
  let submission: FeedbackRequest | null = null
  let logs: FeedbackLogEntry[] = []
  let imageRevision = 0

  function update(changes: Partial<FeedbackState>) {
    state = { ...state, ...changes }
    view = feedbackView(state)
    for (const listener of listeners) listener()
  }

  function log(event: FeedbackLogEntry['event']) {
    logs = [...logs, { event, at: new Date(time.now()).toISOString() }].slice(-MAX_LOG_ENTRIES)
  }

  function edit(changes: Partial<FeedbackDraft> = {}) {
    if (view.phase !== 'writing') return
    const edited = { ...state.draft, ...changes }
    submission = null
    update({ draft: edited })
    writes.save(async () => {
      try {
        await saveFeedbackDraft(db, scope, edited)
        if (state.error === COPY.notSaved) update({ error: null })
      } catch {
        update({ error: COPY.notSaved })
      }
    })
  }

  function reset() {
    writes.add(() => clearDeviceFeedback(db, scope)).catch(() => update({ error: COPY.notSaved }))
    submission = null
    imageRevision += 1
    update(blank)
  }

  async function submit(signal: AbortSignal) {
    submission ??= await untilAborted(buildRequest(state.draft, logs), signal)
    const request = submission
    await saveFeedbackDraft(db, scope, state.draft)
    signal.throwIfAborted()
    await queueFeedback(db, scope, request)
    // Until the live read has caught up, the form must not look editable again.
    update({ row: { payload: { request }, status: 'pending', last_error: null } })
  }

  return {
    getView: () => view,
    subscribe(listener: () => void) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    edit,

    followRow(row: FeedbackRow | null) {
      // A delivered text must not be offered again, also not by a window that didn't send it.
      if (row?.status === 'synced') update({ row, draft: emptyDraft })
      else update({ row })
    },

    async open() {
      log('feedback.opened')
      try {
        if (!state.isRestored) update({ draft: (await readFeedbackDraft(db, scope)) ?? emptyDraft, isRestored: true })
      } catch {
        return update({ error: COPY.notSaved })
      }
      if (!submission) edit()
    },

    async pickScreenshot(file: File) {
      if (view.phase !== 'writing') return
      const revision = ++imageRevision
      update({ isReadingImage: true })
      const screenshot = await prepareScreenshot(file).catch(() => null)
      if (revision !== imageRevision) return
      update({ isReadingImage: false, imageError: screenshot ? null : COPY.badImage })
      if (screenshot) edit({ screenshot })
    },

    removeScreenshot: () => edit({ screenshot: undefined }),

    async send() {
      if (!view.canSend) return
      const isRetry = view.phase === 'parked'
      const timeout = new AbortController()
      const timer = time.after(SUBMIT_TIMEOUT_MS, () => timeout.abort())
      update({ isSubmitting: true, error: null })
      log('feedback.submitted')
      try {
        await untilAborted(
          writes.add(() => (isRetry ? retryDeviceFeedback(db, scope) : submit(timeout.signal))),
          timeout.signal,
        )
      } catch {
        log('feedback.failed')
        update({ error: COPY.notQueued })
      } finally {
        timer.cancel()
        update({ isSubmitting: false })
      }
    },

    /** Returns whether the dialog closes now; unsent text needs a confirmation first. */
    requestClose(): boolean {
      const { phase, draft } = view
      if (phase === 'queueing') return false
      if (phase === 'writing' && (draft.message || draft.screenshot)) {
        update({ isConfirming: true })
        return false
      }
      if (phase === 'writing' || phase === 'sent') reset()
      return true
    },

    setConfirming: (isConfirming: boolean) => update({ isConfirming }),

    discard() {
      if (view.phase === 'parked')
        writes.add(() => discardParkedFeedback(db, scope)).catch(() => update({ error: COPY.notSaved }))
      reset()
    },
  }
}

export type FeedbackForm = ReturnType<typeof createFeedbackForm>
