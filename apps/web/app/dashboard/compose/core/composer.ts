import { createObservable } from '@zenqo/contracts/observable.ts'
import { sleep, type Time } from '@zenqo/contracts/time.ts'
import { v7 as newId } from 'uuid'
import type { Quote } from '../../mail-body/quotes.ts'
import { isMissingOnServer } from '../../mailbox/read-draft.ts'
import { isOwnedBy } from '../sending/chat-composer.ts'
import type { ComposeInitial } from './compose-initial.ts'
import { showMailNotice } from '../notices/compose-toasts.ts'
import { createAttachmentList, isUnsavable } from './attachments.ts'
import {
  type ComposerContext,
  type ComposerEnvironment,
  type ComposerState,
  isDirty,
  ISSUES,
} from './composer-context.ts'
import { createDraftSaves } from './draft-saves.ts'
import { createDraftSend } from './draft-send.ts'
import { type DraftValues, initialValues, isEmptyDraft, validateDraft } from './draft-values.ts'
import { keepSendTime, keptSendTime } from './send-times.ts'
import { createDraftRefresh } from './stored-draft.ts'
import { keepNames, keptNames } from './typed-names.ts'

const SAVED_WITHOUT_FILES = 'Saved to Drafts, without the files over the limit'
const DEPARTURE_POLL_MS = 20
const DEPARTURE_SEND_TIMEOUT_MS = 10_000

export type Composer = ReturnType<typeof createComposer>

/** One draft, from its first key to its send. It runs outside React, so that it goes on while its view is hidden. */
export function createComposer(initial: ComposeInitial, firstEnvironment: ComposerEnvironment, time: Time) {
  const draftId = initial.draftId ?? newId()
  const owner = { scope: firstEnvironment.scope, db: firstEnvironment.db }
  let environment = firstEnvironment

  const attachments = createAttachmentList({
    initial: initial.attachments ?? [],
    upload: () => environment.upload,
    target: () =>
      environment.scope && { draftId, userId: environment.scope.userId, workspaceId: environment.scope.workspaceId },
  })
  const given = initialValues(initial, attachments.latest())
  /** The server stores the send time only of the assistant's drafts. */
  const serverTime = initial.chatHandoff && given.scheduledFor
  const keptTime = owner.scope && keptSendTime(owner.scope, draftId, time.now(), serverTime)
  const typed = (owner.scope && keptNames(owner.scope, draftId)) ?? given.typed
  const first = { ...given, scheduledFor: keptTime ?? given.scheduledFor, typed }
  function keepTime(chosen: string, server?: string) {
    if (owner.scope) keepSendTime(owner.scope, draftId, chosen, time.now(), server)
  }
  // The assistant's draft can also be opened from the mailbox, and then has only the time that is kept here.
  if (serverTime && keptTime === serverTime) keepTime(serverTime, serverTime)
  const {
    getState: state,
    setState,
    subscribe,
  } = createObservable<ComposerState>({
    stage: 'editing',
    values: first,
    saved: initial.chatHandoff ? given : first,
    savedAt: null,
    handoff: initial.chatHandoff ?? null,
    issue: null,
    blockedMessage: null,
    hasTriedSending: false,
    refreshes: 0,
  })
  const update = (changes: Partial<ComposerState>) => setState({ ...state(), ...changes })

  /** The lease's epoch is no part of the fence: it moves at every lapse, and the draft must outlast those. */
  function ownership() {
    const { db, scope } = environment
    if (!owner.scope || !isOwnedBy(owner.scope, scope)) return 'lost'
    owner.db ??= db
    if (db !== owner.db) return 'lost'
    const access = db ? (db.admission?.accessState ?? 'active') : 'locked'
    if (access === 'active') return 'owned'
    return access === 'locked' ? 'locked' : 'lost'
  }

  const context: ComposerContext = {
    /** Once the user's access to the workspace is revoked, their edits in it are no longer kept. */
    unsavedScope: () => (owner.db?.admission?.accessState === 'revoked' ? null : owner.scope),
    draftId,
    initial,
    time,
    attachments,
    ownership,
    state,
    update,
    environment: () => environment,
  }
  const saves = createDraftSaves(context)
  // A kept send time that differs from the server's is an edit, and still has to be saved.
  saves.schedule()
  let lastSaved = state().saved
  subscribe(() => {
    const { saved, values, handoff } = state()
    if (saved !== lastSaved && handoff) keepTime(values.scheduledFor, saved.scheduledFor)
    lastSaved = saved
  })
  /** The last `close` has shown that the draft takes no more edits. */
  let hasToldOver = false

  function change(changes: Partial<DraftValues>) {
    update({ values: { ...state().values, ...changes } })
    const { issue, values } = state()
    if (issue?.isCorrectable && validateDraft(values, initial) !== issue.message) update({ issue: null })
    const { scheduledFor } = changes
    if (scheduledFor !== undefined) keepTime(scheduledFor, initial.chatHandoff && state().saved.scheduledFor)
    if (changes.typed && owner.scope) keepNames(owner.scope, draftId, changes.typed)
    saves.schedule()
  }
  attachments.subscribe(() => change({ attachments: attachments.latest() }))

  /** Sets values that the draft would have started with, had they been known. */
  const assume = (changes: Partial<DraftValues>) =>
    update({ values: { ...state().values, ...changes }, saved: { ...state().saved, ...changes } })

  const hasSavedEdits = () => state().savedAt !== null && state().stage !== 'sent-elsewhere'

  /** Whether the server lacks what was saved here. */
  async function isMissing(): Promise<boolean> {
    const { db, scope } = environment
    if (!db || !scope || state().handoff || state().savedAt === null || ownership() !== 'owned') return false
    return isMissingOnServer(db, scope, draftId).catch(() => false)
  }

  /** Whether it has edits that no save takes, such as those of a mail that no mailbox can hold. */
  function hasUnsavable(): boolean {
    const { stage, values } = state()
    const hasEdits = stage === 'editing' && values.channel === 'email' && isDirty(state()) && !isEmptyDraft(values)
    return hasEdits && !saves.canSave()
  }

  /** Whether its edits are lost with the page. A message for LinkedIn is never saved, but closes without a question. */
  function wouldLoseEdits(): boolean {
    const { stage, values, handoff } = state()
    const isUnsentMessage = stage === 'editing' && values.channel === 'linkedin' && !handoff && isDirty(state())
    return hasUnsavable() || stage === 'sent-elsewhere' || (isUnsentMessage && values.body.text.trim() !== '')
  }

  /** Saves now, and returns whether the composer can go away without losing an edit. */
  async function flush(): Promise<boolean> {
    if (state().stage === 'sending') return false
    if (hasUnsavable()) {
      update({ issue: ISSUES.notSaved })
      return false
    }
    saves.save()
    const isSaved = await saves.drain()
    if (isSaved && (await isMissing())) saves.save({ force: true })
    return (await saves.drain()) && state().stage !== 'sending'
  }

  function finish() {
    if (state().stage === 'finished') return
    saves.cancelAutosave()
    // A draft that was sent elsewhere keeps its stage, so that its edits never count as saved.
    if (state().stage === 'editing') update({ stage: 'finished' })
    environment.onClose()
  }

  /** Runs it now, or once the mail on its way is sent or has failed. */
  function afterSend(run: () => void) {
    if (state().stage !== 'sending') return run()
    const stop = subscribe(() => {
      if (state().stage === 'sending') return
      stop()
      run()
    })
  }

  return {
    ...createDraftSend(context, saves),
    ...createDraftRefresh(context, saves),
    draftId,
    getState: state,
    subscribe,
    change,
    hasSavedEdits,
    addFiles: attachments.add,
    removeAttachment: attachments.remove,
    lastSaveStartedAt: saves.lastStartedAt,
    setSendError: (message: string | null) => update({ issue: message === null ? null : { kind: 'send', message } }),

    setEnvironment(next: ComposerEnvironment) {
      environment = next
    },

    offerAccount(accountId: string) {
      if (state().values.accountId !== null) return
      if (state().handoff) assume({ accountId })
      else change({ accountId })
    },

    /** A stored quote wins. One that arrives late is not an edit. */
    offerQuote(quote: Quote) {
      const { values, refreshes } = state()
      if (first.quote.html || refreshes > 0 || quote.html === values.quote.html) return
      const isUntouched = !isDirty(state()) && state().savedAt === null && !initial.draftId
      if (isUntouched) assume({ quote })
      else change({ quote })
    },

    flush,
    wouldLoseEdits,

    /** Saves the edits without the debounce, also those that could not be saved while the database was locked. */
    saveNow: () => saves.save(),

    retrySave() {
      if (state().stage !== 'editing' || !saves.canSave()) return
      update({ issue: null })
      saves.save({ force: true })
    },

    /** Returns false when the composer stays open, with its issue. Edits that can never be saved keep it open once. */
    async close(): Promise<boolean> {
      const wasTold = hasToldOver
      const isSafe = await flush()
      hasToldOver = !isSafe && state().issue?.kind === 'over'
      const canClose = isSafe || (wasTold && hasToldOver)
      if (canClose) finish()
      return canClose
    },

    discard() {
      const { stage, handoff } = state()
      if (stage === 'sent-elsewhere') return finish()
      if (stage !== 'editing' || handoff) return
      void saves.drain().then(() => environment.deleteDraft(draftId))
      finish()
    },

    /** The mailbox now holds this draft as sent mail. */
    noticeSentElsewhere(hasUnsyncedSave: boolean) {
      const { stage, values, saved, hasTriedSending } = state()
      if (stage !== 'editing' || ownership() !== 'owned') return
      const hasNewerEdits =
        isDirty(state()) ||
        values.accountId !== saved.accountId ||
        saves.isQueued() ||
        hasUnsyncedSave ||
        values.attachments.some(({ status }) => status === 'error')
      if (!hasNewerEdits) {
        if (hasTriedSending) environment.onSent?.()
        return finish()
      }
      saves.cancelAutosave()
      update({ stage: 'sent-elsewhere', issue: ISSUES.sentElsewhere })
    },

    /** Before a sign-out. False keeps the session. The user has agreed to lose what can't be saved. */
    async prepareDeparture(): Promise<boolean> {
      const deadline = time.monotonic() + DEPARTURE_SEND_TIMEOUT_MS
      const wasSending = state().stage === 'sending'
      while (state().stage === 'sending') {
        if (time.monotonic() >= deadline) return false
        await sleep(time, DEPARTURE_POLL_MS)
      }
      // The send has failed, and a user who is signed out would take the mail for sent.
      if (wasSending && state().stage === 'editing') return false
      await attachments.settled()
      return hasUnsavable() || flush()
    },

    afterSend,
    keepUnsaved: saves.keepUnsaved,

    /** The view can go while its mail is on its way. Should that fail, the edits are still to be saved. */
    dispose: () =>
      afterSend(() => {
        attachments.abortUploads()
        const { stage, savedAt } = state()
        const isNewDraft = !initial.draftId && stage === 'editing' && (savedAt !== null || isDirty(state()))
        if (isNewDraft && attachments.latest().some(isUnsavable)) showMailNotice(SAVED_WITHOUT_FILES)
        // Nothing can be saved while the lease has lapsed, nor when the server has ended the session.
        if (ownership() === 'owned') saves.save()
        else saves.keepUnsaved()
      }),
  }
}
