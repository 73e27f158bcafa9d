/*
 * Serves the routes that change mail, next to the reading and summary routes that it mounts. The
 * changing handlers check the body first and then do their work within one database.write, with
 * the server's clock as the time of the change. A timer wakes snoozed mails without any request.
 */
import { DraftSaveSchema } from '@zenqo/contracts/operations/mail.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { noContent } from '../../http/responses.ts'
import { defineArea } from '../area.ts'
import { closeLoop } from './close-loop.ts'
import { wakeSnoozedMail, writeContext } from './conversations.ts'
import { readingRoutes } from './reading-routes.ts'
import { saveDraft, sendDraft } from './send.ts'
import { summaryRoutes } from './summary-routes.ts'
import { unsubscribe, UnsubscribeRequest } from './unsubscribe.ts'

const SNOOZE_CHECK_MS = 30_000

/**
 * The payload calls the draft's id draftId, so the schema's own id is left out here and put back
 * by the handler.
 */
const Send = z.object({ payload: DraftSaveSchema.omit({ id: true }).extend({ draftId: z.guid() }) })
const SendDraft = z.object({ payload: z.object({ draftId: z.guid() }) })
const CloseLoop = z.object({ loopId: z.guid(), threadId: z.guid() })

export default defineArea(context => {
  const { database, signedIn, owner, time } = context
  // No account comes with a timer, so this runs for the owner. A mail can return up to about 30
  // seconds after its snooze ends.
  time.every(SNOOZE_CHECK_MS, () => database.write(tx => wakeSnoozedMail(writeContext(tx, owner, time.now()))))

  return {
    ...readingRoutes(context),
    ...summaryRoutes(context),

    'POST /api/effects/mail.send': signedIn(async ({ request, account }) => {
      const { draftId, ...draft } = (await readBody(request, Send)).payload
      const result = await database.write(async tx => {
        // The draft has to be saved first: sendDraft gets its id and not its content. Both use the
        // same transaction.
        await saveDraft(tx, account, { ...draft, id: draftId }, time.now())
        return sendDraft(tx, owner, draftId, time.now())
      })
      return Response.json(result)
    }),

    'POST /api/effects/mail.sendDraft': signedIn(async ({ request }) => {
      const { draftId } = (await readBody(request, SendDraft)).payload
      return Response.json(await database.write(tx => sendDraft(tx, owner, draftId, time.now())))
    }),

    'POST /api/effects/mail.unsubscribe': signedIn(async ({ request, account }) => {
      const { payload } = await readBody(request, z.object({ payload: UnsubscribeRequest }))
      const data = await database.write(tx => unsubscribe(writeContext(tx, account, time.now()), payload))
      // A missing mail is answered with status 200 as well, so the caller has to look at ok.
      return Response.json(data ? { ok: true, data } : { ok: false, message: 'There is no such mail.' })
    }),

    // No provider stands behind this server, so its drafts can't be out of date.
    'POST /api/inbox/drafts/reconcile': signedIn(noContent),

    'POST /api/qiro/ledger/close': signedIn(
      async ({ request, account }) => {
        const { loopId, threadId } = await readBody(request, CloseLoop)
        const wasOpen = await database.write(tx => closeLoop(writeContext(tx, account, time.now()), loopId, threadId))
        // A loop that is already closed, or that belongs to another thread, gives 409, so closing
        // twice succeeds once.
        return wasOpen ? Response.json({ ok: true }) : Response.json({ ok: false, code: 'CONFLICT' }, { status: 409 })
      },
      { requiresScope: true },
    ),
  }
})
