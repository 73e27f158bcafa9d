import { err, ok, type Result } from '@zenqo/contracts/result.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'
import { createSerialQueue } from '../../linkedin/serial-queue.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import { isMarkerId, type LocalToolInvocationMarker as Marker, markerSchema } from './marker.ts'

export const MARKER_LEDGER_KEY = 'agent-local-tool-marker-ledger-v4'
const LOCAL_TOOL_MARKER_PREFIX = 'agentLocalToolInvocationV4:'
export const MAX_LOCAL_TOOL_MARKERS = 128
const FINISHED_MARKER_RECOVERY_WINDOW_MS = 7 * 86_400_000

const ledgerSchema = z
  .record(z.string().startsWith(LOCAL_TOOL_MARKER_PREFIX), z.unknown())
  .refine(ledger => Object.keys(ledger).length <= MAX_LOCAL_TOOL_MARKERS)

/** Entries by key. */
interface Ledger {
  markers: Map<string, Marker>
  /** As stored. Another version of the application may have written them. */
  invalid: Map<string, unknown>
}

const keyOf = (invocationId: string) => LOCAL_TOOL_MARKER_PREFIX + invocationId
const expiryOf = ({ expiresAt }: Marker) => Date.parse(expiresAt)
const holdsPeople = ({ state }: Marker) => state === 'terminal_pending'
const compareText = (a: string, b: string) => Number(a > b) - Number(a < b)

/**
 * All markers of this device, as one stored value. An invalid ledger fails closed: it is never replaced. An invalid
 * entry fails its own invocation alone.
 */
export function createMacLocalToolMarkerStore(store: KeyValueStore, time: Pick<Time, 'now' | 'after'>) {
  const serialize = createSerialQueue()

  /** Without the markers that have aged out; the next write stores it so. */
  async function load(): Promise<Ledger> {
    const stored = ledgerSchema.parse(JSON.parse((await store.get(MARKER_LEDGER_KEY)) ?? '{}'))
    const ledger: Ledger = { markers: new Map(), invalid: new Map() }
    for (const [key, value] of Object.entries(stored)) {
      const { data: marker } = markerSchema.safeParse(value)
      if (!marker || keyOf(marker.invocationId) !== key) ledger.invalid.set(key, value)
      else if (marker.state !== 'finished' || expiryOf(marker) + FINISHED_MARKER_RECOVERY_WINDOW_MS > time.now())
        ledger.markers.set(key, marker)
    }
    return ledger
  }

  const save = ({ markers, invalid }: Ledger) =>
    store.set(MARKER_LEDGER_KEY, JSON.stringify(Object.fromEntries([...invalid, ...markers])))

  const withLedger = <Data>(work: (ledger: Ledger) => Data | Promise<Data>): Promise<Result<Data, 'storage_error'>> =>
    serialize(async () => work(await load())).then(
      data => ok(data),
      () => err('storage_error'),
    )

  /**
   * Removes an invalid entry, else a finished marker, else an unfinished one that has expired: if those stayed, 128 of
   * them would block every tool for good.
   */
  function evictOne({ markers, invalid }: Ledger) {
    const [invalidKey] = invalid.keys()
    if (invalidKey !== undefined) {
      invalid.delete(invalidKey)
      return
    }
    const oldestFirst = [...markers.values()].sort(
      (a, b) => expiryOf(a) - expiryOf(b) || compareText(a.invocationId, b.invocationId),
    )
    const evicted =
      oldestFirst.find(({ state }) => state === 'finished') ??
      oldestFirst.find(marker => expiryOf(marker) <= time.now())
    if (!evicted) throw new Error('local-tool marker ledger capacity exceeded')
    markers.delete(keyOf(evicted.invocationId))
  }

  /** By then the server has the people that the read found, or takes them no more. */
  function forgetOnceExpired(marker: Marker) {
    if (!holdsPeople(marker)) return
    const key = keyOf(marker.invocationId)
    const forget = () =>
      withLedger(async ledger => {
        const stored = ledger.markers.get(key)
        if (!stored || !holdsPeople(stored)) return
        ledger.markers.delete(key)
        await save(ledger)
      })
    time.after(Math.max(0, expiryOf(marker) - time.now()), () => void forget())
  }
  void withLedger(({ markers }) => markers.forEach(forgetOnceExpired))

  return {
    async read(invocationId: string) {
      if (!isMarkerId(invocationId)) return err('storage_error' as const)
      return withLedger(({ markers, invalid }) => {
        const key = keyOf(invocationId)
        if (invalid.has(key)) throw new Error('invalid local-tool marker')
        return markers.get(key) ?? null
      })
    },

    write: (marker: Marker) =>
      withLedger(async ledger => {
        const { markers, invalid } = ledger
        const key = keyOf(marker.invocationId)
        if (!markers.has(key) && markers.size + invalid.size >= MAX_LOCAL_TOOL_MARKERS) evictOne(ledger)
        markers.set(key, markerSchema.parse(marker))
        await save(ledger)
        forgetOnceExpired(marker)
      }),

    /** By mission, each mission's latest version first. */
    list: () =>
      withLedger(({ markers }) =>
        [...markers.values()].sort(
          (a, b) =>
            compareText(a.missionId, b.missionId) ||
            b.expectedMissionVersion - a.expectedMissionVersion ||
            compareText(a.invocationId, b.invocationId),
        ),
      ),

    /** At a sign-out. An invalid entry may hold people too. */
    forgetPeople: () =>
      withLedger(({ markers }) =>
        save({ markers: new Map([...markers].filter(([, marker]) => !holdsPeople(marker))), invalid: new Map() }),
      ),
  }
}
export type MarkerStore = ReturnType<typeof createMacLocalToolMarkerStore>
