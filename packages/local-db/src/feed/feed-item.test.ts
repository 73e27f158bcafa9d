/*
 * Checks how stored events become feed items, and how funding amounts are written. The cases
 * override a few fields of one base event, so each row shows just the input that matters to it.
 */
import { expect, test, vi } from 'vitest'
import { type FeedEventInput, feedEventToFeedItem, fundingAmount } from './feed-item.ts'

const createdAt = new Date('2026-01-02T00:00Z')
const event: FeedEventInput = {
  id: 'e',
  eventType: 'system_message',
  title: 'Tea &amp; cake',
  description: null,
  contactId: 'c',
  companyId: null,
  contactName: null,
  contactPhotoUrl: null,
  contactTitle: null,
  contactCompany: null,
  companyName: null,
  companyLogoUrl: null,
  eventData: null,
  isRead: false,
  isPinned: false,
  createdAt,
}

// The system message keeps `&amp;` because `title` is not among the decoded fields, while company
// and contact names are decoded. In the headcount case the text '12' gives no percentage, but the
// text '40' does count as 40.
test.each<[string, object | null, object | null]>([
  ['system_message', null, { type: 'system_message', variant: 'announcement', title: 'Tea &amp; cake', body: '' }],
  ['promotion', { newTitle: 'Lead', changeKind: 'role_added' }, { type: 'job_change', changeKind: 'role_added' }],
  [
    'job_change',
    { previousTitle: 'Dev', newTitle: 'Lead', company: 'A&amp;B', isPromotion: true, detectedAt: '2025-05-05' },
    { type: 'promotion', companyName: 'A&B', detectedAt: new Date('2025-05-05') },
  ],
  ['job_change', { previousTitle: 'Dev', newTitle: 'dev ' }, null],
  [
    'location_change',
    { newLocation: 'Oslo', contactName: 'Ann &lt;3' },
    { newLocation: 'Oslo', contactName: 'Ann <3' },
  ],
  [
    'company_funding',
    { metadata: { roundType: 'Series A', amount: 2.5e6 } },
    { fundingRound: 'Series A', amount: '$3M' },
  ],
  [
    'company_headcount_change',
    { pctChange: '12', previousValue: '40', newCount: 60 },
    { changeDirection: 'growth', pctChange: null, previousCount: 40, newCount: 60 },
  ],
])('a %s with %j', (eventType, eventData, item) => {
  const shown = feedEventToFeedItem({ ...event, eventType, eventData })
  // toMatchObject compares just the listed fields, so a row says nothing about the others.
  if (item) expect(shown).toMatchObject(item)
  else expect(shown).toBeNull()
})

test('an unknown event is left out, with a warning', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(feedEventToFeedItem({ ...event, eventType: 'eclipse' })).toBeNull()
  expect(warn).toHaveBeenCalledWith('[feed-transform] unknown event_type "eclipse" for id=e')
  warn.mockRestore()
})

// 999,999,999 is below the billion branch and rounds to 1000 millions. 1.25e9 becomes 12.5 tenths,
// which round to 13 and read as 1.3.
test.each([
  ['$5 or so', '$5 or so'],
  [0, ''],
  [Infinity, ''],
  [1234.5, '$1,234.5'],
  [999_999_999, '$1000M'],
  [1.25e9, '$1.3B'],
])('%s dollars read "%s"', (value, text) => expect(fundingAmount(value)).toBe(text))
