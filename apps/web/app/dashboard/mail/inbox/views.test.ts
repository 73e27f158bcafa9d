import { expect, test } from 'vitest'
import { resolveSplits } from '../tabs/split-catalog.ts'
import { restoredView, viewOfFolder } from './views.ts'

const splits = resolveSplits([])

test.each([
  ['split:focused', 'split:important'],
  ['split:all', 'all'],
  ['split:waiting', 'split:waiting'],
  ['trash', 'trash'],
  ['split:unknown', null],
  ['constructor', null],
  [7, null],
])('the saved view %j restores as %j', (saved, view) => {
  expect(restoredView(splits, saved)).toBe(view)
})

test('a link to inbox mail opens in Important, or in the first tab while that is not a tab', () => {
  const withoutImportant = splits.map(split => (split.slug === 'important' ? { ...split, enabled: false } : split))
  expect(['inbox', 'snoozed', 'trash'].map(folder => viewOfFolder(splits, folder))).toEqual([
    'split:important',
    'split:important',
    'trash',
  ])
  expect(viewOfFolder(withoutImportant, 'inbox')).toBe('split:needs_you')
})
