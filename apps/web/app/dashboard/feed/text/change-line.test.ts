import { expect, test } from 'vitest'
import { changeLine } from './change-line.ts'

const SIGNS = { removed: '-', kept: '=', added: '+' }

test.each([
  [
    'Head of Sales at the agency',
    'Head of Sales and Marketing at the agency',
    '=Head of Sales|+and Marketing|=at the agency',
  ],
  ['Résumé writer', 'resume coach', '=resume|-writer|+coach'],
  ['a b c', 'a b c d e f g h i', '=a b c|+d e f g h i'],
  ['a b', 'a b c d e f g', '-a b|>|=a b c d e f g'],
  ['Gone', ' ', '-Gone'],
  [null, 'First', '=First'],
])('a headline from %j to %j reads %s', (previous, current, expected) => {
  const { runs } = changeLine('headline_change', { previous, current })
  expect(runs.map(run => (run.kind === 'arrow' ? '>' : SIGNS[run.tone] + run.text)).join('|')).toBe(expected)
})
