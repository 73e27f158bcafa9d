/*
 * Lists and shows the assistant's asks, takes the user's answers, and lets an invite be edited
 * before it is approved. An approval only claims the ask and schedules the work; the scheduled job
 * performs it later and stores `done` or `failed`. Answers, invite edits and that job run in the
 * section that the draft routes use too, so they share one order with edits to the drafts.
 */
import {
  askAnswerRequestSchema,
  type AskRefusalCode,
  type InviteEditRequest,
  inviteEditRequestSchema,
} from '@zenqo/contracts/chat/ask.ts'
import { isMailAddress } from '@zenqo/contracts/fields.ts'
import { z } from 'zod'
import { readBody } from '../../http/read-body.ts'
import { HttpError } from '../../http/responses.ts'
import { openSchedule } from '../../records/schedule.ts'
import { draftSection } from '../actions/drafts/drafts.ts'
import { defineArea } from '../area.ts'
import { type Ask, askRecords, stateOf } from './ask-records.ts'
import { describeAsk } from './describe-ask.ts'
import { performAsk } from './perform-ask.ts'
import { raiseSampleAsk, SAMPLE_ASK_NAMES } from './sample-asks.ts'

/**
 * How long an approved ask stays claimed before it is performed. Meanwhile the draft routes refuse
 * to edit its drafts.
 */
const WORK_MS = 2000
const MESSAGES = {
  ASK_CHANGED: 'This changed since you saw it.',
  ASK_CLOSED: 'This is no longer waiting.',
  ASK_EXPIRED: 'This has expired.',
}

/** The assistant's questions outside a conversation. */
export default defineArea(server => {
  const { time, signedIn } = server
  const asks = server.records(askRecords)
  const section = server.shared(draftSection)

  // Callers pass a changed copy, which replaces the stored ask. Until this is called, a change
  // exists only in that copy.
  function save(ask: Ask) {
    asks.set(ask.id, ask)
    return ask
  }

  const schedule = openSchedule<null>(server, 'asks', (_, id) =>
    section.run(async () => {
      // The job carries just the id and looks the ask up when it runs, so it works from what is
      // stored then.
      const ask = find(id)
      save({ ...ask, state: (await performAsk(server, ask)) ? 'done' : 'failed' })
    }),
  )

  function find(id: string) {
    const ask = asks.get(id)
    if (!ask) throw new HttpError(404, { code: 'NOT_FOUND' })
    return ask
  }

  // The ask is described afresh for the response, so the client can replace its outdated card at
  // once.
  const refusal = async (ask: Ask, code: Exclude<AskRefusalCode, 'VALIDATION'>) =>
    new HttpError(409, { code, message: MESSAGES[code], ask: await describeAsk(server, ask) })

  /** Refuses an ask that is no longer open, or no longer the version that the user saw. */
  async function checkCurrent(ask: Ask, expected: { actionHash: string; nonce?: string } | undefined) {
    const { state, actionHash, nonce } = await describeAsk(server, ask)
    if (state !== 'open') throw await refusal(ask, state === 'expired' ? 'ASK_EXPIRED' : 'ASK_CLOSED')
    // A nonce counts only if the client sent one: a missing one falls back to the current value
    // and so matches. Without `expected`, just the state is checked.
    if (expected && (expected.actionHash !== actionHash || (expected.nonce ?? nonce) !== nonce))
      throw await refusal(ask, 'ASK_CHANGED')
  }

  return {
    'GET /api/asks/open': signedIn(async () => {
      const open = asks.values().filter(ask => stateOf(ask, time.now()) === 'open')
      return Response.json({ asks: await Promise.all(open.map(ask => describeAsk(server, ask))) })
    }),
    'GET /api/asks/:id': signedIn(async ({ url: { searchParams }, parameters: { id = '' } }) => {
      // Messages are included unless declined, the event only on request:
      // `?messages=none&event=full` gives false and true.
      const parts = { messages: searchParams.get('messages') !== 'none', event: searchParams.get('event') === 'full' }
      return Response.json({ ask: await describeAsk(server, find(id), parts) })
    }),
    'POST /api/asks/:id/answer': signedIn(async ({ request, parameters: { id = '' } }) => {
      const { decision, expected } = await readBody(request, askAnswerRequestSchema)
      return section.run(async () => {
        const { twist, ...untwisted } = find(id)
        // An ask with this twist changes at the moment of the answer, say from version 1 to 2,
        // before the check below. The twist is dropped in the same save, so a second try meets a
        // stable ask.
        const ask = twist === 'changes' ? save({ ...untwisted, version: untwisted.version + 1 }) : find(id)
        // Declining is safe whatever has changed.
        await checkCurrent(ask, decision === 'approve' ? expected : undefined)
        if (decision === 'not_now') {
          return Response.json({
            status: 'dismissed',
            ask: await describeAsk(server, save({ ...ask, state: 'dismissed' })),
          })
        }
        // `checkCurrent` compares nothing when `expected` is missing, so without this line an
        // approval could pass for a version nobody named.
        if (!expected) throw invalid('An approval must name the version that it approves.')
        // Some asks can't be approved from a signed-in session. Declining has returned above and
        // isn't held to this.
        if (!ask.accepts.includes('session'))
          throw new HttpError(403, { code: 'AUTH_FORBIDDEN', message: 'Approve this on your iPhone.' })
        schedule.set(id, time.now() + WORK_MS, null)
        return Response.json({ status: 'accepted', ask: await describeAsk(server, save({ ...ask, state: 'claimed' })) })
      })
    }),
    'PATCH /api/asks/:id/event': signedIn(async ({ request, parameters: { id = '' } }) => {
      const { expected, ...change } = await readBody(request, inviteEditRequestSchema)
      return section.run(async () => {
        const ask = find(id)
        await checkCurrent(ask, expected)
        if (!ask.event) throw invalid('This holds no invite.')
        checkInvite(change)
        // The higher version sets the edited invite apart from the one shown before, and the
        // response gives the client the new one to approve.
        const edited = save({ ...ask, event: { ...ask.event, ...change }, version: ask.version + 1 })
        return Response.json({ ask: await describeAsk(server, edited, { event: true }) })
      })
    }),
    /** The body is a name such as "draft", "three drafts" or "invite". */
    'POST /stand-in/asks': async ({ request }) => {
      const ask = await raiseSampleAsk(server, await readBody(request, z.enum(SAMPLE_ASK_NAMES)), null)
      return Response.json({ ask: await describeAsk(server, ask, { messages: true, event: true }) })
    },
  }
})

const invalid = (message: string) => new HttpError(422, { code: 'VALIDATION', message })

function checkInvite({ title, startIso, endIso, guests }: Omit<InviteEditRequest, 'expected'>) {
  if (!title.trim()) throw invalid('Give the invite a title.')
  // The comparison is negated so that an unreadable date is refused too: it parses to NaN, for
  // which every comparison is false. Equal times are refused as well.
  if (!(Date.parse(endIso) > Date.parse(startIso))) throw invalid('The end must be after the start.')
  const wrong = guests.find(guest => !isMailAddress(guest))
  // Only the first wrong address is named. The test is against `undefined` because an empty string
  // would pass as "none found" in a plain truth test.
  if (wrong !== undefined) throw invalid(`${wrong} is not an email address.`)
}
