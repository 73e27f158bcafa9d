import { expect, test } from 'vitest'
import { flightOf } from '../testing/flights.ts'
import { matchLocation } from './match.ts'
import { parseLocationTypeaheadRows } from './rows.ts'

test.each([
  ['PARIS,   France', 'Paris, France', 1],
  ['London, United Kingdom', 'London, England, United Kingdom', 0.9],
  ['London, United Kingdom, England', 'London, England, United Kingdom', undefined],
  ['San Francisco, CA', 'San Francisco, California, United States', undefined],
  ['new york', 'New York City Metropolitan Area', 0.75],
  ['new', 'Newark, New Jersey', undefined],
])('"%s" matches "%s" with confidence %s', (query, label, confidence) => {
  const expected = confidence ? { kind: 'resolved', geoId: '1', label, confidence } : { kind: 'miss' }
  expect(matchLocation(query, [{ label, geoId: '1' }])).toEqual(expected)
})

test('a row counts only with a readable label and exactly one geo id, and the first row of an id wins', () => {
  const checkbox = (label: string, ...ids: string[]) => ({
    role: 'checkbox',
    'aria-label': label,
    children: ids.map(id => ({ key: `FILTER_ITEM_geoUrn_${id}` })),
  })
  const entityRow = {
    componentType: 'searchFilterTypeaheadEntityRow',
    title: { text: ' Lyon ' },
    onTap: { action: { actionKey: 'FILTER_ITEM_geoUrn_2_0' } },
  }
  const body = flightOf(
    [checkbox('Oslo', '1', '1_7'), entityRow, checkbox('Two ids', '3', '4'), checkbox('NEW_YORK', '5')],
    [checkbox('Oslo again', '1'), checkbox('No id', '6abc')],
  )
  expect(parseLocationTypeaheadRows(body)).toEqual([
    { label: 'Oslo', geoId: '1' },
    { label: 'Lyon', geoId: '2' },
  ])
})
