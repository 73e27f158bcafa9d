import { writeCalendarChange } from '../actions/calendar/calendar-change.ts'
import { changeDraftState, readDraft } from '../actions/drafts/drafts.ts'
import { scheduledSends } from '../actions/drafts/scheduled-sends.ts'
import type { AreaContext } from '../area.ts'
import { sendDraft } from '../mail/send.ts'
import type { Ask } from './ask-records.ts'

/** Does what the user has approved. Returns whether all of it worked. */
export async function performAsk(server: AreaContext, { twist, event, draftIds }: Ask): Promise<boolean> {
  const { database, owner } = server
  if (twist === 'fails') return false
  if (event) await database.write(transaction => writeCalendarChange(transaction, owner, { ...event, kind: 'create' }))
  let isWhole = true
  for (const draftId of draftIds) isWhole = (await send(server, draftId)) && isWhole
  return isWhole
}

async function send(server: AreaContext, draftId: string) {
  const draft = await readDraft(server, draftId)
  if (!draft) return false
  // It may have been sent or scheduled from the mailbox in the meantime.
  if (draft.part.status !== 'draft') return true
  if (draft.part.scheduledFor) return Boolean(await server.shared(scheduledSends).queue(draft))
  const { ok } = await server.database.write(transaction =>
    sendDraft(transaction, server.owner, draftId, server.time.now()),
  )
  if (ok) changeDraftState(server, draftId, { status: 'sent' })
  return ok
}
