/*
 * Pins the rounding of sync times and the wording and order of an AI app's permissions.
 */
import { expect, test } from 'vitest'
import { assistantReach, syncedAgo } from './row-lines.ts'

// The cases sit near the limits: 59 min 40 s rounds to 60 minutes and so reads as 1 hour, and 23 h
// 40 min reads as 1 day. The negative case is a sync time ahead of the clock.
test.each([
  [-600, 'Synced just now'],
  [29, 'Synced just now'],
  [59 * 60 + 40, 'Synced 1 hour ago'],
  [23 * 3600 + 40 * 60, 'Synced 1 day ago'],
  [5 * 60, 'Synced 5 minutes ago'],
])('%i seconds round to "%s"', (seconds, line) => {
  expect(syncedAgo(new Date(0).toISOString(), seconds * 1000)).toBe(line)
})

test.each([
  [['other'], 'No access'],
  [['Discover', 'Read'], 'Can read and discover'],
  [['Discover', 'Write', 'Read'], 'Can read, write drafts and discover'],
])('the scopes %o read "%s"', (scopes, line) => {
  const catalog = ['Read', 'Write', 'Discover'].map(group => ({ scope: group, group, title: '', description: '' }))
  expect(assistantReach(scopes, catalog)).toBe(line)
})
