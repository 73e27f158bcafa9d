import { expect, test } from 'vitest'
import { isSelectionPending, reconcileRoute, ROUTE_START, type RouteMemory } from './conversation-route.ts'

type Seen = [urlId: string | null, openId: string | null]

const AT_C: RouteMemory = { lastUrlId: 'C', pending: null }

test.for<[string, RouteMemory, Seen[], string[]]>([
  [
    'an address opens its conversation once',
    ROUTE_START,
    [
      ['C', null],
      ['C', null],
      ['C', 'C'],
    ],
    ['open C, waiting', 'waiting', ''],
  ],
  [
    'a new conversation gets into the address',
    ROUTE_START,
    [
      [null, 'C'],
      ['C', 'C'],
    ],
    ['address C', ''],
  ],
  [
    'going back opens the earlier conversation',
    AT_C,
    [
      ['B', 'C'],
      ['B', 'B'],
    ],
    ['open B, waiting', ''],
  ],
  [
    'the address follows a conversation that the panel opened',
    AT_C,
    [
      ['C', 'D'],
      ['D', 'D'],
    ],
    ['address D', ''],
  ],
  ['the address drops a conversation that was closed elsewhere', AT_C, [['C', null]], ['address null']],
  [
    'a new chat does not reopen the old one while the address lags',
    { ...AT_C, pending: { kind: 'new-chat', urlId: 'C', openId: 'C' } },
    [
      ['C', null],
      [null, null],
      ['C', null],
    ],
    ['', '', 'open C, waiting'],
  ],
  [
    'a selection is not undone while the chat lags',
    { ...AT_C, pending: { kind: 'selection', id: 'D', priorUrlId: 'C' } },
    [
      ['D', 'C'],
      ['D', 'D'],
    ],
    ['waiting', ''],
  ],
])('%s', ([, start, seen, expected]) => {
  let memory = start
  const outcomes = seen.map(([urlId, openId]) => {
    const { open, address, ...step } = reconcileRoute(memory, urlId, openId)
    memory = step.memory
    const waiting = isSelectionPending(memory, urlId, openId)
    return [open && `open ${open}`, address !== undefined && `address ${address}`, waiting && 'waiting']
      .filter(Boolean)
      .join(', ')
  })
  expect(outcomes).toEqual(expected)
})
