import { DesktopAttention } from '@zenqo/contracts/desktop/connections-attention.ts'
import { expect, test } from 'vitest'
import { sampleApp, sampleConnections, SCOPE, sources } from '../testing/records.ts'
import { connectionsAttention, connectionsNeedAttention, desktopConnectionsAttention } from './attention.ts'
import { INITIAL_STATE, type ConnectionsState } from './state.ts'

const failed = { captureFailure: 'not-started' } as const

test.each<[string, Parameters<typeof sampleConnections>[0], Partial<ConnectionsState>, string[], boolean]>([
  ['a signed-out source wins over a capture failure', sources('Signed out'), failed, ['linkedin'], true],
  ['a live source keeps the dot away', sources('Signed out', 'Live'), {}, ['linkedin'], false],
  ['a capture failure counts on the Mac', {}, failed, ['linkedin-capture'], true],
  ['a capture failure means nothing in Chrome', {}, { ...failed, host: 'chrome' }, [], false],
  ['a silent extension', sources('Asleep'), { extensionSilent: true, host: 'chrome' }, ['linkedin'], true],
  ['read before, but no source left', { ...sources(), peopleRead: 3 }, {}, ['linkedin-connect'], true],
  ['never read', sources('Not set up'), {}, [], false],
  ['revoked', { ...sources('Signed out'), accessAllowed: false, peopleRead: 3 }, {}, [], false],
  ['a paused import', { sync: { state: 'paused', total: 1, readable: 1, read: 0, resumeOn: null } }, {}, [], true],
])('LinkedIn: %s', (_, linkedin, changes, kinds, showsDot) => {
  const connections = sampleConnections(linkedin)
  const items = connectionsAttention({ ...INITIAL_STATE, host: 'mac', connections, ...changes })
  expect(items.map(({ kind }) => kind)).toEqual(kinds)
  expect(connectionsNeedAttention(items, connections.linkedin)).toBe(showsDot)
})

test('the tray record stays within what the host accepts, whatever the server sends', () => {
  const app = sampleApp({ kind: 'custom', label: '🌊'.repeat(200), needsAttention: true, dataThrough: 'soon' })
  const connections = sampleConnections(
    { lastRefreshedAt: '2026-01-05T10:00:00+01:00' },
    { apps: Array(101).fill(app) },
  )
  const record = DesktopAttention.parse(desktopConnectionsAttention({ ...INITIAL_STATE, connections }, SCOPE.userId))
  expect(record).toMatchObject({ ready: false, lastSyncedAt: '2026-01-05T09:00:00.000Z', issues: { length: 100 } })
  expect(record.issues[0]).toMatchObject({ key: `app:${app.connectionId}`, provider: 'mcp' })
})
