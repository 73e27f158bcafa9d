import { err, ok, type Result } from '@zenqo/contracts/result.ts'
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

/** By key. Null stands for an entry that is invalid. */
type Ledger = Map<string, Marker | null>

const keyOf = (invocationId: string) => LOCAL_TOOL_MARKER_PREFIX + invocationId
const expiryOf = ({ expiresAt }: Marker) => Date.parse(expiresAt)
const compareText = (a: string, b: string) => Number(a > b) - Number(a < b)

function checked(marker: Marker | null): Marker {
  if (!marker) throw new Error('invalid local-tool marker ledger')
  return marker
}

/** All markers of this device, as one stored value. An invalid ledger fails closed: it is never replaced. */
export function createMacLocalToolMarkerStore(store: KeyValueStore, now: () => number) {
  const serialize = createSerialQueue()

  /** Without the markers that have aged out; the next write stores it so. */
  async function load(): Promise<Ledger> {
    const stored = ledgerSchema.parse(JSON.parse((await store.get(MARKER_LEDGER_KEY)) ?? '{}'))
    const ledger: Ledger = new Map()
    for (const [key, value] of Object.entries(stored)) {
      const { data: marker } = markerSchema.safeParse(value)
      if (!marker || keyOf(marker.invocationId) !== key) ledger.set(key, null)
      else if (marker.state !== 'finished' || expiryOf(marker) + FINISHED_MARKER_RECOVERY_WINDOW_MS > now())
        ledger.set(key, marker)
    }
    return ledger
  }

  const withLedger = <Data>(work: (ledger: Ledger) => Data | Promise<Data>): Promise<Result<Data, 'storage_error'>> =>
    serialize(async () => work(await load())).then(
      data => ok(data),
      () => err('storage_error'),
    )

  /** A finished one first. An unfinished one only once it has expired, or 128 of them would block every tool for good. */
  function chooseEvicted(markers: Marker[]): Marker {
    const oldestFirst = markers.toSorted(
      (a, b) => expiryOf(a) - expiryOf(b) || compareText(a.invocationId, b.invocationId),
    )
    const evicted =
      oldestFirst.find(({ state }) => state === 'finished') ?? oldestFirst.find(marker => expiryOf(marker) <= now())
    if (!evicted) throw new Error('local-tool marker ledger capacity exceeded')
    return evicted
  }

  return {
    read: async (invocationId: string) =>
      isMarkerId(invocationId)
        ? withLedger(ledger => {
            const entry = ledger.get(keyOf(invocationId))
            return entry === undefined ? null : checked(entry)
          })
        : err('storage_error' as const),

    write: (marker: Marker) =>
      withLedger(async ledger => {
        const markers = [...ledger.values()].map(checked)
        const key = keyOf(marker.invocationId)
        if (!ledger.has(key) && ledger.size >= MAX_LOCAL_TOOL_MARKERS)
          ledger.delete(keyOf(chooseEvicted(markers).invocationId))
        ledger.set(key, markerSchema.parse(marker))
        await store.set(MARKER_LEDGER_KEY, JSON.stringify(Object.fromEntries(ledger)))
      }),

    /** By mission, each mission's latest version first. */
    list: () =>
      withLedger(ledger =>
        [...ledger.values()]
          .map(checked)
          .sort(
            (a, b) =>
              compareText(a.missionId, b.missionId) ||
              b.expectedMissionVersion - a.expectedMissionVersion ||
              compareText(a.invocationId, b.invocationId),
          ),
      ),
  }
}
export type MarkerStore = ReturnType<typeof createMacLocalToolMarkerStore>
