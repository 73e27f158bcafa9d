import { randomUUID } from 'node:crypto'
import type { LinkedInReadiness } from '@zenqo/contracts/desktop/daemon-status.ts'
import type { FleetDevice } from '@zenqo/contracts/devices/fleet.ts'
import type { KeyValueStore } from '../../shell/storage/key-value-store.ts'
import type { DaemonContext } from '../context.ts'
import { fleetSessionReadyField } from '../readiness/reporter.ts'

export const ENRICH_CONTACT_JOB = 'linkedin.enrich_contact'
const MAC_FLEET_POLL_CAPABILITIES = [ENRICH_CONTACT_JOB, 'device-jobs-v1']
const DEVICE_ID_KEY = 'fleet:device-id'

/** Who this device is, what it can do, and whether it can do it now. */
export async function describeDevice(
  { account, store }: Pick<DaemonContext, 'account' | 'store'>,
  engineVersion: string,
  readiness: LinkedInReadiness,
): Promise<FleetDevice> {
  return {
    id: account.credential()?.deviceId ?? (await loadOrMintFleetDeviceId(store)),
    platform: 'mac_daemon',
    capabilities: MAC_FLEET_POLL_CAPABILITIES,
    engineVersion,
    linkedinSessionReady: fleetSessionReadyField(readiness),
  }
}

async function loadOrMintFleetDeviceId(store: KeyValueStore): Promise<string> {
  const stored = (await store.get(DEVICE_ID_KEY))?.trim()
  if (stored) return stored
  const minted = randomUUID()
  await store.set(DEVICE_ID_KEY, minted)
  return minted
}
