import { expect, test } from 'vitest'
import { settingsConnectionsSchema } from './connections.ts'
import { isProviderStatusProjection } from './provider-status.ts'

const linkedin = {
  accessAllowed: true,
  name: null,
  profileUrl: null,
  peopleRead: 3,
  lastRefreshedAt: null,
  limbs: [{ platform: 'mac_daemon', label: 'This Mac', state: 'Live', lastSeenAt: null }],
  liveCount: 1,
}
const connections = {
  userId: 'u',
  workspaceId: 'w',
  checkedAt: '2026-01-05T09:00:00Z',
  mail: [],
  apps: [],
  linkedin,
  locked: false,
  lockedLine: null,
}
const { liveCount: _, ...uncounted } = linkedin

test('the connections hold what the settings show, and drop the rest', () => {
  expect(settingsConnectionsSchema.parse({ ...connections, weather: 'mild' })).toEqual(connections)
  for (const wrong of [uncounted, { ...linkedin, limbs: [{ ...linkedin.limbs[0], state: 'Dozing' }] }]) {
    expect(settingsConnectionsSchema.safeParse({ ...connections, linkedin: wrong }).success).toBe(false)
  }
})

test('one account that does not fit spoils the provider status', () => {
  const identity = {
    connectionId: 'c',
    provider: 'google',
    email: 'a@b.example',
    phase: 'ready',
    accountState: 'connected',
    sendable: true,
    isDefault: true,
    lastSyncedAt: null,
  }
  const { lastSyncedAt: _, ...unsynced } = identity
  expect(isProviderStatusProjection({ version: 1, identities: [] })).toBe(true)
  expect(isProviderStatusProjection({ version: 1, identities: [identity] })).toBe(true)
  expect(isProviderStatusProjection({ version: 2, identities: [identity] })).toBe(false)
  expect(isProviderStatusProjection({ version: 1, identities: [identity, unsynced] })).toBe(false)
})
