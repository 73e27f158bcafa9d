/*
 * Runs a table of contacts through `contactCardState`, each row naming only the facts that differ
 * from an untouched contact, then the expected label and time. The clock and the time zone are
 * fixed, so the day comparisons come out the same wherever the tests run.
 */
import { expect, test } from 'vitest'
import { contactCardState, type TouchFacts } from './contact-card-state.ts'

// Already Tuesday, 4 March, in Tokyo.
const NOW = new Date('2025-03-03T20:00:00Z')
const [EARLY, LATE] = ['2025-02-01T10:00:00Z', '2025-02-02T10:00:00Z']
const NONE = {
  nextFollowupDate: null,
  lastInboundAt: null,
  lastOutboundAt: null,
  lastTouchAt: null,
  lastTouchChannel: null,
}

// Seen from Tokyo, 2025-03-03T10:00Z is 19:00 on 3 March and so yesterday, while 2025-03-04T20:00Z
// is 05:00 on 5 March and so the Wednesday.
test.for<[string, Partial<TouchFacts>, string | null]>([
  ['Follow-up overdue', { nextFollowupDate: '2025-03-03T10:00:00Z', lastInboundAt: LATE }, '2025-03-03T10:00:00Z'],
  ['Follow-up due today', { nextFollowupDate: '2025-03-04T10:00:00Z' }, null],
  ['Follow-up due Wed, Mar 5', { nextFollowupDate: '2025-03-04T20:00:00Z' }, null],
  ['Replied', { lastOutboundAt: EARLY, lastInboundAt: LATE, lastTouchAt: LATE }, LATE],
  ['Received a message', { lastInboundAt: LATE, lastTouchAt: LATE }, LATE],
  ['Met', { lastInboundAt: EARLY, lastTouchAt: LATE, lastTouchChannel: 'calendar' }, LATE],
  ['You emailed', { lastOutboundAt: LATE, lastTouchAt: LATE, lastTouchChannel: 'email' }, LATE],
  ['Email', { lastOutboundAt: EARLY, lastTouchAt: LATE, lastTouchChannel: 'email' }, LATE],
  ['Last touch', { lastOutboundAt: LATE, lastTouchAt: LATE, lastTouchChannel: 'pigeon' }, LATE],
  ['No touches yet', {}, null],
])('a card reads "%s"', ([label, facts, at]) => {
  expect(contactCardState({ ...NONE, ...facts }, NOW, 'Asia/Tokyo')).toMatchObject({ label, at: at && new Date(at) })
})
