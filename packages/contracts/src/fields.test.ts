import { expect, test } from 'vitest'
import {
  boundedObject,
  boundedText,
  dateOrIsoDateTime,
  emailAddress,
  mailAddress,
  requiredText,
  timestamp,
  uuid,
} from './fields.ts'

test.each([
  ['uuid', uuid, ['00000000-0000-0000-0000-00000000000A'], ['00000000-0000-0000-0000-0000000000', 'x']],
  ['timestamp', timestamp, ['2024-05-01T10:00:00.123456789Z'], ['2024-05-01T10:00:00+00:00', '2024-05-01T10:00Z']],
  ['boundedObject', boundedObject(10), [{}, { a: 'é' }], [{ a: 'éé' }, [], null]],
  ['boundedText', boundedText(1, 4), ['a', '😀😀'], ['', '😀😀a']],
  [
    'mailAddress',
    mailAddress,
    [
      'r&d@firm.example',
      'case-12=ann@firm.example',
      'sales/emea@firm.example',
      'ann.@firm.example',
      'ann@müller.example',
    ],
    ['ann', 'ann@firm', 'ann@firm..example', 'a b@firm.example', '<ann@firm.example>', `ann@${'a.'.repeat(100_000)}`],
  ],
  ['requiredText', requiredText, ['a'], ['   ']],
])('%s', (_, field, accepted, refused) => {
  expect(accepted.filter(value => !field.safeParse(value).success)).toEqual([])
  expect(refused.filter(value => field.safeParse(value).success)).toEqual([])
})

test('what people type is cleaned', () => {
  expect(emailAddress.parse('  Ada@Example.ORG ')).toBe('ada@example.org')
  expect(dateOrIsoDateTime.parse('2024-05-01T10:00:00+02:00')).toEqual(new Date('2024-05-01T08:00:00Z'))
})
