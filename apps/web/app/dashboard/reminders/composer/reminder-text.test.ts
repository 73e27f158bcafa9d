import { expect, test } from 'vitest'
import { detectPriority, initialReminder, prepareReminderText, reminderDetectionText } from './reminder-text.ts'

test.each([
  ['high: !2 or !1', null, 'high', '!2'],
  ['review !3.', null, 'medium', '!3'],
  ['!1 HIGH priority', '!1', 'high', 'HIGH'],
  ['!12 review below', null, undefined, undefined],
  ['low tide, urgent', 'low', undefined, undefined],
])('detectPriority(%j, %j) is %s', (text, dismissed, priority, match) => {
  expect(detectPriority(text, dismissed)).toEqual(priority ? { priority, match } : null)
})

test.each([
  ['call back tomorrow !1', 'tomorrow', '!1', 'call back'],
  ['call!1', undefined, '!1', 'call'],
  ['urgent: send deck', undefined, 'urgent', ': send deck'],
  ['Follow the lowest bid low', undefined, 'low', 'Follow the lowest bid'],
  [' tomorrow ', 'tomorrow', undefined, 'tomorrow'],
  [' a  b\n\tc ', undefined, undefined, 'a b c'],
])('the title of %j', (plainText, date, priority, title) => {
  expect(prepareReminderText({ plainText, mentions: [] }, date, priority).plainText).toBe(title)
})

test('a name is neither detected nor cut, and its mention moves with it', () => {
  const { plainText, mentions } = initialReminder({ id: 'c', fullName: 'May  low' })
  expect(reminderDetectionText({ plainText, mentions }).trim()).toBe('Follow up with')
  const typed = { plainText: `May ${plainText} low`, mentions: [{ ...mentions[0]!, offset: 19 }] }
  expect(prepareReminderText(typed, 'May', 'low')).toEqual({ plainText, mentions })
  expect(prepareReminderText({ plainText: `${plainText}about`, mentions }).plainText).toBe(`${plainText} about`)
})
