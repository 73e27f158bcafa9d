import { expect, test } from 'vitest'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { createMacLocalToolMarkerStore, MARKER_LEDGER_KEY, MAX_LOCAL_TOOL_MARKERS } from './marker-store.ts'
import type { LocalToolInvocationMarker } from './marker.ts'

const NOW = Date.UTC(2026, 0, 20)
const WEEK_MS = 7 * 86_400_000
const HASH = 'a'.repeat(64)

function marker(state: 'finished' | 'provider_started', expiresInMs: number): LocalToolInvocationMarker {
  const id = crypto.randomUUID()
  const base = {
    protocolVersion: 'zenqo.local-tool.v2',
    missionId: id,
    invocationId: id,
    ownerUserId: id,
    ownerDeviceId: id,
    requestMissionVersion: 1,
    expectedMissionVersion: 3,
    capability: 'linkedin.get_profile',
    expiresAt: new Date(NOW + expiresInMs).toISOString(),
    requestBinding: HASH,
  } as const
  if (state === 'finished') return { ...base, state, providerBinding: null }
  const envelope = { operation: 'get_profile', input: { publicId: 'ann' } } as const
  return { ...base, state, envelope, linkedinSessionId: id, linkedinMemberId: '1', sessionFingerprint: HASH }
}

async function openWith(markers: LocalToolInvocationMarker[]) {
  const store = createMemoryStore()
  const entries = markers.map(marker => [`agentLocalToolInvocationV4:${marker.invocationId}`, marker])
  await store.set(MARKER_LEDGER_KEY, JSON.stringify(Object.fromEntries(entries)))
  return { store, ledger: createMacLocalToolMarkerStore(store, () => NOW) }
}

test('only a finished marker ages out, a week after its expiry', async () => {
  const kept = [marker('finished', 1 - WEEK_MS), marker('provider_started', -2 * WEEK_MS)]
  const { ledger } = await openWith([marker('finished', -WEEK_MS), ...kept])
  const listed = await ledger.list()
  expect(listed.ok && new Set(listed.data)).toEqual(new Set(kept))
})

test.each([
  [
    'the finished one that expires first',
    [marker('finished', 5), marker('finished', 6), marker('provider_started', -1)],
    true,
  ],
  ['an expired unfinished one', [marker('provider_started', -2), marker('provider_started', -1)], true],
  ['nothing that is still running', [marker('provider_started', 1)], false],
])('a full ledger evicts %s', async (_, candidates, isWritten) => {
  const running = Array.from({ length: MAX_LOCAL_TOOL_MARKERS - candidates.length }, () =>
    marker('provider_started', 60_000),
  )
  const { ledger } = await openWith([...running, ...candidates])
  expect(await ledger.write(marker('finished', 0))).toMatchObject({ ok: isWritten })
  expect(await ledger.read(candidates[0]!.invocationId)).toEqual({ ok: true, data: isWritten ? null : candidates[0] })
})

test('an invalid entry fails its own read and every write, and stays', async () => {
  const [good, bad] = [
    marker('finished', 0),
    { ...marker('provider_started', 0), capability: 'linkedin.search_people' } as const,
  ]
  const { store, ledger } = await openWith([good, bad])
  const before = await store.get(MARKER_LEDGER_KEY)
  const results = [await ledger.read(good.invocationId), await ledger.read(bad.invocationId), await ledger.write(good)]
  expect(results.map(({ ok }) => ok)).toEqual([true, false, false])
  expect(await store.get(MARKER_LEDGER_KEY)).toBe(before)
})
