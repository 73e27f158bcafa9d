import { expect, test } from 'vitest'
import { ChatRequest } from './chat-request.ts'
import { ChatWorkingContext, normalizeNetworkWorkingContext } from './working-context.ts'

const id = (n: number) => `abcdef00-0000-4000-8000-${String(n).padStart(12, '0')}`
const contact = (n: number) => ({ kind: 'contact', id: id(n) })
const network = { version: 1, kind: 'network', tab: 'contacts' }
const inbox = { version: 1, kind: 'inbox', messageId: id(1) }
const row = { version: 1, kind: 'home_row', tile: 'actions', rowId: 'a:1', subject: contact(1) }
const discovered = (prefix: string) => ({ kind: 'discovered_person', personRef: prefix + id(1).toUpperCase() })

test.each([
  ['an empty network view', network, ['']],
  [
    'a map outside Maps',
    { ...network, map: { lens: 'heat', goingCold: true, groupId: id(1) } },
    ['map', 'map.groupId'],
  ],
  ['going cold without Heat', { ...network, tab: 'maps', map: { lens: 'all', goingCold: true } }, ['map.goingCold']],
  [
    'one contact in two letter cases',
    { ...network, selection: { contactIds: [id(1), id(1).toUpperCase()], truncated: false } },
    ['selection.contactIds'],
  ],
  ['attention with an account', { ...inbox, source: 'attention', accountId: id(2) }, ['source']],
  ['a reply to a message', { ...inbox, act: 'draft_reply', accountId: id(2) }, []],
  ['prep for a company', { ...row, act: 'prep', subject: { kind: 'company', id: id(1) } }, ['subject']],
  ['a reply to a chat need', { ...row, act: 'draft_reply', need: { source: 'chat', id: id(2) } }, ['need']],
  ['a reply to a mail need', { ...row, act: 'draft_reply', need: { source: 'mail', id: id(2) } }, []],
  ['an introduction to nobody', { ...row, act: 'introduce' }, ['peer']],
  ['reconnecting with a peer', { ...row, act: 'reconnect', peer: contact(1) }, ['peer', 'peer']],
  ['an intro through the subject', { ...row, act: 'request_intro', via: contact(1) }, ['via']],
  ['a discovered person', { ...row, act: 'request_intro', subject: discovered('discovery_person_v1_') }, []],
  ['a row id with a slash', { ...row, act: 'prep', rowId: 'a/1' }, ['rowId']],
])('%s has issues at %j', (_, value, paths) => {
  expect(ChatWorkingContext.safeParse(value).error?.issues.map(issue => issue.path.join('.')) ?? []).toEqual(paths)
})

test('loose route state is cleaned, sorted and cut to 20 contacts', () => {
  const ids = Array.from({ length: 22 }, (_, n) => id(n))
  const context = normalizeNetworkWorkingContext({
    tab: 'maps',
    query: '  ',
    map: { lens: 'heat', goingCold: 'true', groupId: id(1) },
    selection: { contactIds: [...ids.toReversed(), ` ${id(0).toUpperCase()} `, 'x', 3] },
  })
  expect(context).toEqual({
    ...network,
    tab: 'maps',
    map: { lens: 'heat', goingCold: false },
    selection: { contactIds: ids.slice(0, 20), truncated: true },
  })
})

test.each([null, { tab: 'leads', query: 'a' }, { tab: 'maps', map: { lens: 'all' } }])('%j gives no context', state => {
  expect(normalizeNetworkWorkingContext(state)).toBeUndefined()
})

test('a request that offers local tools must name its turn', () => {
  const request = { messages: [{ role: 'user', content: 'Hi' }], localToolProtocolVersion: 'zenqo.local-tool.v1' }
  expect(ChatRequest.safeParse(request).error?.issues).toMatchObject([{ path: ['turnId'] }])
  expect(ChatRequest.safeParse({ ...request, turnId: id(1) }).success).toBe(true)
})
