import { defineSample } from '../../sample/world/world.ts'
import { invitations } from './records.ts'
import { createAuthor } from './sample/author.ts'
import { mailRows } from './sample/mail-rows.ts'
import { openLoopRows } from './sample/open-loops.ts'
import { renderingCases } from './sample/rendering-cases.ts'
import { draftCases, invitationCase, threadCases } from './sample/thread-cases.ts'
import { conversationOf } from './sample/world-mail.ts'

/** Threads come in batches, so that the texts of a large sample need not be in memory at once. */
const BATCH = 500

export default defineSample(function* (world) {
  const { owner, threads } = world
  for (let start = 0; start < threads.length; start += BATCH) {
    const batch = threads.slice(start, start + BATCH).map(thread => conversationOf(owner, thread))
    yield* mailRows(owner, batch)
  }
  yield* openLoopRows(owner, threads)

  const author = createAuthor(world)
  const invitation = invitationCase(author)
  yield* mailRows(owner, [invitation, ...renderingCases(author), ...threadCases(author), ...draftCases(author)])
  yield invitations.rows(invitation.mails.map(({ id }) => [id, { kind: 'outlook', response: null }]))
})
