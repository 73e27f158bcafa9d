import { createFakeTime } from '@zenqo/contracts/testing/fake-time.ts'
import { expect, test } from 'vitest'
import { createMemoryStore } from '../../shell/storage/key-value-store.ts'
import { createMacLocalToolMarkerStore, MARKER_LEDGER_KEY, MAX_LOCAL_TOOL_MARKERS } from './marker-store.ts'
import type { LocalToolInvocationMarker } from './marker.ts'

const NOW = Date.UTC(2026, 0, 20)
const WEEK_MS = 7 * 86_400_000
const HASH = 'a'.repeat(64)

function marker(state: LocalToolInvocationMarker['state'], expiresInMs: number): LocalToolInvocationMarker {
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
  const providerBinding = { linkedinSessionId: id, linkedinMemberId: '1', sessionFingerprint: HASH }
  if (state === 'terminal_pending') {
    const requestIdentity = { providerRequestHash: HASH, invocationBinding: HASH }
    const failed = { status: 'failed', errorCode: 'execute_error', resultJson: { operation: 'get_profile' } } as const
    return { ...base, state, providerBinding, result: { ...failed, operation: 'get_profile', requestIdentity } }
  }
  const envelope = { operation: 'get_profile', input: { publicId: 'ann' } } as const
  return { ...base, state, envelope, ...providerBinding }
}

async function openWith(markers: LocalToolInvocationMarker[]) {
  const store = createMemoryStore()
  const time = createFakeTime(NOW)
  const entries = markers.map(marker => [`agentLocalToolInvocationV4:${marker.invocationId}`, marker])
  await store.set(MARKER_LEDGER_KEY, JSON.stringify(Object.fromEntries(entries)))
  const stored = async () => Object.values(JSON.parse((await store.get(MARKER_LEDGER_KEY))!))
  return { time, stored, ledger: createMacLocalToolMarkerStore(store, time) }
}
/** As another version of the application would have written it. */
const invalid = () => ({ ...marker('provider_started', 0), capability: 'linkedin.search_people' }) as const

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
  ['an invalid entry', [invalid(), marker('finished', 5)], true],
  ['nothing that is still running', [marker('provider_started', 1)], false],
])('a full ledger evicts %s', async (_, candidates, isWritten) => {
  const running = Array.from({ length: MAX_LOCAL_TOOL_MARKERS - candidates.length }, () =>
    marker('provider_started', 60_000),
  )
  const { ledger } = await openWith([...running, ...candidates])
  expect(await ledger.write(marker('finished', 0))).toMatchObject({ ok: isWritten })
  expect(await ledger.read(candidates[0]!.invocationId)).toEqual({ ok: true, data: isWritten ? null : candidates[0] })
})

test('an invalid entry fails its own read alone, and stays as it is', async () => {
  const [good, bad] = [marker('finished', 0), invalid()]
  const { stored, ledger } = await openWith([good, bad])
  expect(await ledger.read(bad.invocationId)).toMatchObject({ ok: false })
  const later = marker('finished', 1)
  expect(await ledger.write(later)).toMatchObject({ ok: true })
  expect(await ledger.list()).toEqual({ ok: true, data: expect.arrayContaining([good, later]) })
  expect(await stored()).toEqual(expect.arrayContaining([good, bad, later]))
})

test('what a read has found is deleted once it expires, also after a restart, and at a sign-out', async () => {
  const finished = marker('finished', 0)
  const { time, stored, ledger } = await openWith([finished, invalid(), marker('terminal_pending', 10)])
  await ledger.write(marker('terminal_pending', 20))
  await time.advance(9)
  expect(await stored()).toHaveLength(4)
  await time.advance(1)
  expect(await stored()).toHaveLength(3)
  await time.advance(10)
  expect(await stored()).toHaveLength(2)
  await ledger.write(marker('terminal_pending', 30))
  await ledger.forgetPeople()
  expect(await stored()).toEqual([finished])
})
