/*
 * Serves the HTTP routes that edit a draft, hand it to the composer and propose sending it. Each
 * route goes through `withEditableDraft`, which reads the body, loads the draft inside the shared
 * section and refuses it unless it may still be edited. The handler then compares revisions before
 * it writes, so an edit based on an older text is refused instead of overwriting the newer one.
 * The asks area works in the same section.
 */
import { type ComposerHandoff, composerRequestSchema } from '@zenqo/contracts/chat/composer-handoff.ts'
import { draftEditRequestSchema, proposeSendRequestSchema } from '@zenqo/contracts/chat/outbound-draft.ts'
import type { z } from 'zod'
import { readBody } from '../../../http/read-body.ts'
import type { Routes } from '../../../http/routes.ts'
import type { AreaContext } from '../../area.ts'
import { askRecords, stateOf } from '../../asks/ask-records.ts'
import { refuse } from '../refuse.ts'
import { changeDraftState, type Draft, draftSection, readDraft } from './drafts.ts'
import { proposeSend } from './send-approval.ts'
import { editDraft } from './write-draft.ts'

export function draftRoutes(server: AreaContext): Routes {
  const { owner, records, time, signedIn } = server
  const section = server.shared(draftSection)

  // The body is read before the section is entered, the draft only inside it, so the checks and
  // the handler work on the same reading. What `handle` returns is merged into the `ok` response.
  function withEditableDraft<Body extends { expectedRevision: number; askId?: string | undefined }>(
    schema: z.ZodType<Body>,
    handle: (draft: Draft, body: Body) => Promise<object>,
  ) {
    return signedIn(async ({ request, parameters: { id = '' } }) => {
      const body = await readBody(request, schema)
      return section.run(async () => {
        const draft = await readDraft(server, id)
        if (!draft) throw refuse('NOT_FOUND', 'This draft no longer exists.')
        // An approved ask stays claimed for a moment before its drafts are sent. The draft's own
        // status need not show that yet, hence the second check.
        if (draft.part.status !== 'draft' || isBeingSentByAsk(id))
          throw refuse('CONFLICT', 'This message can no longer be edited.')
        if (body.askId) checkAsk(body.askId, id)
        return Response.json({ ok: true, ...(await handle(draft, body)) })
      })
    })
  }

  const isBeingSentByAsk = (draftId: string) =>
    records(askRecords)
      .values()
      .some(ask => ask.state === 'claimed' && ask.draftIds.includes(draftId))

  // An unknown ask, one that doesn't hold this draft and one that is no longer open all get the
  // same refusal.
  function checkAsk(askId: string, draftId: string) {
    const ask = records(askRecords).get(askId)
    if (ask?.draftIds.includes(draftId) && stateOf(ask, time.now()) === 'open') return
    throw refuse('CONFLICT', 'This message is no longer waiting.')
  }

  // `undefined` keeps the stored time, whereas null differs from a stored time and clears it.
  // After a change the draft is read again, so that the caller passes on the new time.
  async function withSchedule(draft: Draft, scheduledFor: string | null | undefined) {
    if (scheduledFor === undefined || scheduledFor === draft.state.scheduledFor) return draft
    if (draft.state.linkedIn) throw refuse('VALIDATION', 'A LinkedIn message can’t be scheduled.')
    changeDraftState(server, draft.part.draftId, { scheduledFor })
    return (await readDraft(server, draft.part.draftId)) ?? draft
  }

  return {
    'PATCH /api/chat/drafts/:id': withEditableDraft(draftEditRequestSchema, async (draft, edits) => {
      checkRevision(draft, edits.expectedRevision)
      return { draft: (await editDraft(server, draft, edits)).part }
    }),
    'POST /api/chat/drafts/:id/composer': withEditableDraft(composerRequestSchema, async (draft, body) => {
      const { askId, expectedRevision, scheduledFor } = body
      // A card from before the last save, or the mailbox's revision 1, may still open the newest: that changes nothing.
      const onlyOpens = scheduledFor === undefined && !askId && expectedRevision < draft.part.revision
      // With the draft at revision 3, a plain open that expects 1 passes, but one that expects 4
      // is refused. With an ask or a time, only 3 will do.
      if (!onlyOpens) checkRevision(draft, expectedRevision)
      const { part, source } = await withSchedule(draft, scheduledFor)
      const { userId, workspaceId } = owner
      const handoff: ComposerHandoff = {
        version: 1,
        kind: 'composer_handoff',
        ...(askId && { askId }),
        userId,
        workspaceId,
        draft: part,
        source,
      }
      return { handoff }
    }),
    'POST /api/chat/drafts/:id/propose-send': withEditableDraft(proposeSendRequestSchema, async (draft, body) => {
      checkRevision(draft, body.expectedRevision)
      if (draft.part.recipients.to.length === 0) throw refuse('VALIDATION', 'Add at least one recipient.')
      // Unlike in the composer route, a missing time becomes null here and clears the one stored
      // earlier.
      return { approval: proposeSend(server, await withSchedule(draft, body.scheduledFor ?? null)) }
    }),
  }
}

/**
 * The refusal carries the current draft, so the client can show it without another request.
 */
function checkRevision({ part }: Draft, expected: number) {
  if (part.revision !== expected)
    throw refuse('CONFLICT', 'The draft changed. Reopen it before sending.', { draft: part })
}
