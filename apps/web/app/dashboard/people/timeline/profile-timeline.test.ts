import type { MailboxMessage } from '@zenqo/local-db/display/mail.ts'
import type { Note } from '@zenqo/local-db/display/note.ts'
import type { ContactTouch } from '@zenqo/local-db/display/person-events.ts'
import { classifyLinkedinChange } from '@zenqo/local-db/feed/linkedin-change.ts'
import { expect, test } from 'vitest'
import { changeLines } from './change-lines.ts'
import { buildProfileTimeline } from './profile-timeline.ts'
import { buildTouchTimeline, messageTimelineHref } from './touch-timeline.ts'

const touch = (id: string, channel: string, occurredAt: string, metadata = {}) =>
  ({ id, channel, occurredAt, metadata }) as ContactTouch

test('messages collapse by channel and by the day of the user’s zone, showing the latest', () => {
  const touches = [
    touch('a', 'whatsapp', '2024-05-01T23:30:00Z', { snippet: 'tied, lower id' }),
    touch('b', 'whatsapp', '2024-05-01T23:30:00Z', { snippet: '\r\n  latest \r\nsecond line' }),
    touch('c', 'whatsapp', '2024-05-01T22:30:00Z'),
    touch('d', 'whatsapp', '2024-05-01T12:00:00Z'),
    touch('e', 'linkedin', '2024-05-01T12:00:00Z', { messageUrn: 'urn' }),
    touch('no message', 'linkedin', '2024-05-01T12:00:00Z'),
    touch('no time', 'whatsapp', 'soon'),
  ]
  expect(buildTouchTimeline(touches, 'Europe/Paris')).toMatchObject([
    { id: 'whatsapp-2024-05-02', count: 3, snippet: 'latest', timestamp: '2024-05-01T23:30:00.000Z' },
    { id: 'whatsapp-2024-05-01', count: 1, snippet: null },
    { id: 'linkedin-2024-05-01', count: 1 },
  ])
})

test.each([
  ['whatsapp', 'https://wa.me/4477009', true],
  ['whatsapp', 'https://wa.me/447700', false],
  ['whatsapp', 'http://wa.me/4477009', false],
  ['whatsapp', 'https://wa.me:8443/4477009', false],
  ['whatsapp', 'https://user@wa.me/4477009', false],
  ['linkedin', 'https://www.linkedin.com/messaging/thread/2-a/', true],
  ['linkedin', 'https://www.linkedin.com/messaging/thread/2-a/more', false],
  ['linkedin', 'https://wa.me/4477009', false],
] as const)('a %s day may link to %s: %s', (channel, href, isAccepted) => {
  expect(messageTimelineHref(channel, href)).toBe(isAccepted ? href : null)
})

test('pinned notes come first, ties go by id, and the import is last however new', () => {
  const note = (id: string, createdAt: string, pinned = false) => ({ id, createdAt, pinned }) as Note
  const notes = [note('a', '2024-01-01'), note('b', '2024-01-01'), note('old', '2020-01-01', true)]
  const contact = { id: 'c', fullName: 'Ann', createdAt: '2025-01-01', dataSource: null }
  const touches = [touch('m', 'calendar', '2024-02-01T10:00:00Z')]
  const events = buildProfileTimeline(contact, { linkedinChanges: [], emails: [], notes, touches })
  expect(events.map(({ id }) => id)).toEqual(['note-old', 'meeting-m', 'note-b', 'note-a', 'import-c'])
})

test('a line under the oldest mail that is read says that there may be more', () => {
  const emails = Array.from(
    { length: 50 },
    (_, index) => ({ id: `${index}`, createdAt: '2024-02-01' }) as MailboxMessage,
  )
  const contact = { id: 'c', fullName: 'Ann', createdAt: '2025-01-01', dataSource: null }
  const touches = [touch('m', 'calendar', '2024-01-01T10:00:00Z')]
  const events = buildProfileTimeline(contact, { linkedinChanges: [], emails, notes: [], touches })
  expect(events.slice(49).map(({ type }) => type)).toEqual(['email', 'cut', 'meeting', 'import'])
})

const job = { changeType: 'job', oldTitle: 'Engineer', oldCompany: 'Quay', newTitle: 'Manager', newCompany: 'Quay' }
test.each([
  [job, 'Became Manager', 'Quay · from Engineer'],
  [{ ...job, changeType: 'promotion', newCompany: 'Dock' }, 'Promoted to Manager', 'Dock · from Engineer at Quay'],
  [{ ...job, metadata: { changeKind: 'role_ended' } }, 'Ended a role · Engineer at Quay', null],
  [{ changeType: 'education', oldValue: 'Delft' }, 'Education removed', null],
  [{ changeType: 'location', oldValue: 'Oslo', newValue: 'Riga' }, 'Moved to Riga', 'Previously Oslo'],
])('words the profile change %j', (change, title, detail) => {
  const signal = classifyLinkedinChange({ oldValue: null, newValue: null, ...change })!
  expect(changeLines(signal)).toEqual({ title, detail })
})
