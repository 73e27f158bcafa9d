import { expect, test } from 'vitest'
import { cn } from './class-names.ts'

test.each([
  ['text-ink-2 text-sm', 'text-ink-1', 'text-sm text-ink-1'],
  ['h-(--field-height) rounded-md', 'h-8 rounded-pill', 'h-8 rounded-pill'],
  ['shadow-xs', 'shadow-popover', 'shadow-popover'],
  ['text-sm font-semibold text-ink-1', 'type-body', 'text-ink-1 type-body'],
  ['type-body', 'type-caption', 'type-caption'],
  ['type-body', 'text-sm', 'type-body text-sm'],
  ['text-sm', 'text-display-xs', 'text-display-xs'],
])('"%s" with "%s" is "%s"', (own, callers, joined) => {
  expect(cn(own, callers)).toBe(joined)
})
