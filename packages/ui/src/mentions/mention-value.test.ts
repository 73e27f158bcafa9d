import { expect, test } from 'vitest'
import { buildSegments, joinLines, type MentionValue } from './mention-value.ts'

test('joined texts keep their mentions', () => {
  const call = (name: string): MentionValue => ({
    plainText: `Call @${name}`,
    mentions: [{ contactId: name, name, offset: 5, length: name.length + 1 }],
  })
  const segments = buildSegments(joinLines(call('Ann'), call('Bo')))
  expect(segments.map(({ text, mention }) => [text, mention?.name])).toEqual([
    ['Call ', undefined],
    ['@Ann', 'Ann'],
    ['\nCall ', undefined],
    ['@Bo', 'Bo'],
  ])
})
