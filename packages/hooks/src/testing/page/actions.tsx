/*
 * Opens a local database for the session that the server reports, starts synchronising it, and
 * puts the mail, note and task actions on `window`. A test outside the page can then call an
 * action and look at its effect through `read`.
 */
import { createLogger } from '@zenqo/local-db/engine/logging/logger.ts'
import { openWindow } from '@zenqo/local-db/engine/testing/page/open-window.ts'
import { type AdmittedDb, assertAdmitted } from '@zenqo/local-db/replication/admitted-db.ts'
import { startSynchronising } from '@zenqo/local-db/window/start-synchronising.ts'
import { useDispatchArchive, useDispatchDraftSave, useDispatchSnooze } from '../../local-actions/mail.ts'
import { useDispatchNoteActions } from '../../local-actions/people.ts'
import { useDispatchCompleteTask, useDispatchCreateTask } from '../../local-actions/work.ts'
import { showView } from './show-view.tsx'

/** Exposes the screens' actions to the test that drives the page, over a mirror of the server that answers its requests. */
export async function showActions() {
  const session = await fetch('/api/data/session', { headers: { 'x-zenqo-data-schema': '3' } })
  const db = await openWindow('actions', await session.json())
  // Narrows the type too: synchronising and `Actions` take only an admitted database.
  assertAdmitted(db)
  // The function that stops it is dropped, so synchronising goes on as long as the page does. The
  // session never changes here, hence a subscription that reports nothing.
  startSynchronising({
    db,
    sendFeedback: () => Promise.reject(new Error('This page gives no feedback')),
    subscribeAuth: () => () => {},
    logger: createLogger(),
  })
  showView(db, <Actions db={db} />)
}

/**
 * A component only because the actions come from hooks; it shows nothing.
 */
function Actions({ db }: { db: AdmittedDb }) {
  const actions = {
    archive: useDispatchArchive(),
    snooze: useDispatchSnooze(),
    saveDraft: useDispatchDraftSave(),
    createNote: useDispatchNoteActions('note').create,
    createTask: useDispatchCreateTask(),
    completeTask: useDispatchCompleteTask(),
  }
  // Runs at every render, so the test finds the actions of the latest one. `read` returns bare
  // rows, which can be handed out of the page.
  Object.assign(window, { actions, read: async (sql: string) => (await db.query(sql)).rows })
  return null
}
