/*
 * Lets a chat turn have its reads done by the device that started it. Each read stores an
 * invocation in the shared missions, sends its handle through the turn and then waits until the
 * continue route calls resume. The routes write their progress to that same invocation object,
 * which is why the result can be taken from it afterwards.
 */
import { randomBytes } from 'node:crypto'
import type { AtomicReadEnvelope } from '@zenqo/contracts/linkedin/atomic-read/requests.ts'
import type { AtomicReadSuccessResult } from '@zenqo/contracts/linkedin/atomic-read/results.ts'
import { capabilityForLinkedInOperation } from '@zenqo/contracts/local-tools/capability.ts'
import { LOCAL_TOOL_PROTOCOL_VERSION, type LocalToolRequestHandle } from '@zenqo/contracts/local-tools/records.ts'
import type { LiveTurn } from '../chat/agent/turn.ts'
import { runningTurns } from '../chat/turns/runs.ts'
import { type Invocation, openMissions, type Quirk } from './missions.ts'

const HANDLE_TTL_MS = 120_000

type ResultOf<Envelope extends AtomicReadEnvelope> = Extract<
  AtomicReadSuccessResult,
  { operation: Envelope['operation'] }
>
export type ReadOnDevice = <Envelope extends AtomicReadEnvelope>(
  label: string,
  envelope: Envelope,
) => Promise<ResultOf<Envelope>>

/** Opens a mission, whose reads the turn hands to its device one at a time. Null when the turn names no device. */
export function openMission(turn: LiveTurn, quirk?: Quirk): ReadOnDevice | null {
  const { turnId, initiatingDeviceId: deviceId, localToolProtocolVersion } = turn.request
  // A device that speaks another protocol version counts as no device.
  if (!deviceId || localToolProtocolVersion !== LOCAL_TOOL_PROTOCOL_VERSION) return null
  const { shared, time } = turn.server
  const missions = shared(openMissions)
  const missionId = crypto.randomUUID()

  return async (label, envelope) => {
    const invocationId = crypto.randomUUID()
    // Successive reads replace each other under one mission id, so the version must go on
    // counting. The first read starts at 1, commit, start and complete raise it to 4, and the
    // second starts at 5.
    const version = (missions.get(missionId)?.version ?? 0) + 1
    let resume!: () => void
    const resumed = new Promise<void>(resolve => (resume = resolve))
    const requestBinding = randomBytes(32).toString('hex')
    const invocation: Invocation = {
      missionId,
      invocationId,
      turnId,
      deviceId,
      version,
      state: 'requested',
      envelope,
      requestBinding,
      quirk,
      claims: 0,
      resume,
    }
    // Stored before the handle goes out, so that the device's first request finds it.
    missions.set(missionId, invocation)

    turn.step({ id: invocationId, label, state: 'active' })
    turn.data('local-tool-request', {
      protocolVersion: LOCAL_TOOL_PROTOCOL_VERSION,
      missionId,
      invocationId,
      expectedMissionVersion: version,
      capability: capabilityForLinkedInOperation(envelope.operation),
      expiresAt: new Date(time.now() + (quirk === 'expired handle' ? -1000 : HANDLE_TTL_MS)).toISOString(),
    } satisfies LocalToolRequestHandle)
    const expiry = time.after(HANDLE_TTL_MS, () => {
      // A receipt waits for its device, however long that is away.
      if (invocation.state !== 'completed') void shared(runningTurns).get(turnId)?.stop('device_unreachable')
    })
    // The timer is cancelled also when the wait fails, so it can't stop the turn later.
    await turn.handOver(resumed).finally(() => expiry.cancel())
    turn.step({ id: invocationId, label, state: 'done' })
    // The continue route calls resume just for a receipt with the status done, so there is one
    // here.
    return invocation.receipt!.resultJson as ResultOf<typeof envelope>
  }
}
