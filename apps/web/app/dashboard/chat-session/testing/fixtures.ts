/*
 * Shared test data for chat streams and local reads: event text in the form that the SSE parser
 * accepts, a matching set of mission records, a mocked host bridge and an in-memory storage. The
 * records are built from one mission, so the bridge's usual answers fit `HANDLE` and a test breaks
 * the match by changing one field.
 */
import type { LocalToolRequestHandle } from '@zenqo/contracts/local-tools/records.ts'
import { vi } from 'vitest'
import type { LocalToolBridge } from '../local-tools/bridge.ts'
import type { KeyValueStore } from '../storage/key-value-store.ts'

/**
 * The number fills the last group, so `uuidOf(70)` ends in `000000000070` and different numbers
 * give different ids.
 */
export const uuidOf = (n: number) => `abcdef00-0000-4000-8000-${String(n).padStart(12, '0')}`

export const DONE = 'data: [DONE]\n\n'
/**
 * Each chunk becomes an event of its own. The terminal marker is not added, so leaving out `DONE`
 * gives a cut stream.
 */
export const events = (...chunks: object[]) => chunks.map(chunk => `data: ${JSON.stringify(chunk)}\n\n`).join('')
export const textEvents = (text: string) =>
  events(
    { type: 'text-start', id: text },
    { type: 'text-delta', id: text, delta: text },
    { type: 'text-end', id: text },
  )

/** What the host's proxy answers without a connection. */
export const noConnection = () => new Response('fetch failed', { status: 502 })

const mission = { protocolVersion: 'zenqo.local-tool.v2', missionId: uuidOf(70) } as const
const PROOF = { ...mission, invocationId: uuidOf(71), expectedMissionVersion: 1 }
/**
 * Same mission as `HANDLE`, at version 4 where the handle expects 1.
 */
export const POINTER = { ...mission, expectedMissionVersion: 4 }
export const HANDLE: LocalToolRequestHandle = {
  ...PROOF,
  capability: 'linkedin.search_people',
  expiresAt: '2030-01-01T00:00:00Z',
}

/** A host whose local read succeeds, and whose continuation says "Found". */
export const createTestBridge = () => ({
  getLocalToolHostIdentity: vi.fn<LocalToolBridge['getLocalToolHostIdentity']>(async () => ({
    protocolVersion: mission.protocolVersion,
    deviceId: uuidOf(72),
  })),
  executeLocalTool: vi.fn<LocalToolBridge['executeLocalTool']>(async () => ({
    ok: true,
    continuation: POINTER,
    providerBindingProof: PROOF,
  })),
  recoverLocalToolFailure: vi.fn<LocalToolBridge['recoverLocalToolFailure']>(async () => ({
    ok: true,
    continuation: POINTER,
    providerBindingProof: null,
  })),
  recoverPendingLocalTools: vi.fn<LocalToolBridge['recoverPendingLocalTools']>(async () => ({
    ok: true,
    continuations: [POINTER],
    unresolvedCount: 0,
  })),
  verifyLocalToolProviderBinding: vi.fn<LocalToolBridge['verifyLocalToolProviderBinding']>(async () => ({
    ok: true,
    current: true,
  })),
  continueLocalTool: vi.fn<LocalToolBridge['continueLocalTool']>(async () => ({
    status: 200,
    body: textEvents('Found') + DONE,
    conversationId: null,
  })),
})

/**
 * Answers null for a missing key or index, as the browser's storage does. Keys are listed in the
 * order in which they were first set.
 */
export function createMemoryStorage(): KeyValueStore {
  const items = new Map<string, string>()
  return {
    get length() {
      return items.size
    },
    key: index => [...items.keys()][index] ?? null,
    getItem: key => items.get(key) ?? null,
    setItem: (key, value) => void items.set(key, value),
    removeItem: key => void items.delete(key),
  }
}
