import { expect, test } from 'vitest'
import { mailContentSplit, withoutMailHistory } from './content-split.ts'
import { mailPreview } from './preview.ts'

const split = (...ranges: [number, number][]) => ({
  version: 1,
  extractor: 'test',
  sourceHash: '',
  preview: '',
  degraded: false,
  html: { length: 10, hidden: ranges.map(([start, end]) => ({ start, end })) },
  text: null,
})

test.each([
  ['another version', { ...split(), version: 2 }],
  ['no html key', { ...split(), html: undefined }],
  ['unsorted ranges', split([5, 6], [1, 2])],
  ['overlapping ranges', split([1, 4], [3, 6])],
  ['an empty range', split([2, 2])],
  ['a range past the end', split([2, 11])],
])('a split with %s is rejected', (_, value) => expect(mailContentSplit(value)).toBeNull())

test('history is cut only from a body of the length that the split was made for', () => {
  const touching = mailContentSplit(split([1, 3], [3, 5], [8, 10]))
  expect(withoutMailHistory('0123456789', touching)).toBe('0567')
  expect(withoutMailHistory('0123456789a', touching)).toBe('0123456789a')
})

test.each([
  ['Hi team,\n\nThe   deck\u200b is\nready.', 'The deck is ready.'],
  ['Hi team,\n \n', 'Hi team,'],
  ['Hi there, how are you?\nFine.', 'Hi there, how are you? Fine.'],
  ['Hiking plans\nSaturday', 'Hiking plans Saturday'],
])('the preview of %j is %j', (text, preview) => expect(mailPreview(text)).toBe(preview))
