import type { SlotsResult } from '@zenqo/contracts/chat/tool-results.ts'
import { asText } from '../../../../sample/world/moments.ts'
import type { Effect } from '../../../actions/approval-records.ts'
import type { CalendarChange } from '../../../actions/calendar/calendar-change.ts'
import { findFreeStarts, SLOT_MS, slotOf, zonedText } from '../lookup/slots.ts'
import { proposeBooking, proposeCalendarChange } from '../rules/scheduling.ts'
import { castOf, pick, scene, showCards } from './scene.ts'

const changing = (title: string, change: CalendarChange): Effect => ({ kind: 'calendar', work: { title, change } })

export const slotScenes = [
  scene('slots', async turn => {
    const slots = (await findFreeStarts(turn)).slice(0, 12).map(start => slotOf(start, turn.timezone))
    const outputs: SlotsResult[] = [
      {
        slots,
        counterpartyName: pick((await castOf(turn)).people).fullName,
        caveats: [{ detail: 'Only your own calendar was checked.' }, { detail: 'Travel time is not counted.' }],
      },
      { kind: 'no_visibility', slots: [pick(slots)] },
    ]
    for (const output of outputs) turn.toolResult('find_slots', { output })
    await turn.say('Pick a time. The second card is how it looks without a calendar.')
  }),
  scene('calendar', async turn => {
    const { people, events } = await castOf(turn)
    const starts = await findFreeStarts(turn)
    const [moved, cancelled, answered, start] = [pick(events), pick(events, 1), pick(events, 2), pick(starts, 2)]
    const move = changing(moved.title, {
      kind: 'move',
      eventId: moved.id,
      startIso: asText(start),
      endIso: asText(start + SLOT_MS),
    })
    showCards(
      turn,
      proposeBooking(turn, pick(starts), pick(people)),
      proposeBooking(turn, pick(starts, 1)),
      proposeCalendarChange(turn, 'update_meeting', move, {
        What: moved.title,
        'New time': zonedText(start, turn.timezone),
      }),
      proposeCalendarChange(
        turn,
        'cancel_meeting',
        changing(cancelled.title, { kind: 'cancel', eventId: cancelled.id }),
        { What: cancelled.title },
      ),
      proposeCalendarChange(
        turn,
        'respond_to_invite',
        changing(answered.title, { kind: 'respond', eventId: answered.id, response: 'tentative' }),
        { What: answered.title, Answer: 'Maybe' },
      ),
    )
    await turn.say('Each of these really changes your calendar. Blocked time and the answer can be undone.')
  }),
  scene('calendar endings', async turn => {
    const guest = pick((await castOf(turn)).people)
    const starts = await findFreeStarts(turn)
    const endings = ['conference_pending', 'failed', 'unresolved', 'never'] as const
    const unverifiable = (What: string, httpStatus: number) =>
      proposeCalendarChange(
        turn,
        'book_meeting',
        { kind: 'respond', httpStatus, answer: { ok: httpStatus === 200 }, thenStatus: 'indeterminate' },
        { What },
      )
    showCards(
      turn,
      ...endings.map((ending, index) => proposeBooking(turn, pick(starts, index), guest, ending)),
      unverifiable('The server fails', 500),
      unverifiable('The server names no operation', 200),
    )
    await turn.say(
      'Once confirmed, these end in turn: booked with the video link pending, failed, unconfirmed, never, with an error of the server, and unverified.',
    )
  }),
]
