import type { ZenqoDesktop } from '@zenqo/contracts/desktop-bridge.ts'
import { record } from '@zenqo/contracts/json.ts'
import type { LocalToolHostIdentity } from '@zenqo/contracts/local-tools/host-answers.ts'
import { protocolVersion } from '@zenqo/contracts/local-tools/records.ts'
import type { Time } from '@zenqo/contracts/time.ts'
import { z } from 'zod'

const METHODS = [
  'getLocalToolHostIdentity',
  'executeLocalTool',
  'recoverLocalToolFailure',
  'recoverPendingLocalTools',
  'verifyLocalToolProviderBinding',
  'continueLocalTool',
] as const

export type LocalToolBridge = Pick<ZenqoDesktop, (typeof METHODS)[number]>

/** The way to the host process, which runs local tools. */
export interface LocalToolHost {
  bridge: Partial<LocalToolBridge> | null
  time: Time
}

export const DEVICE_UUID = z.string().regex(/^[\da-f]{8}-[\da-f]{4}-[1-8][\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/i)

const hostIdentity = z.object({ protocolVersion, deviceId: DEVICE_UUID })

export const desktopLocalToolBridge = (): LocalToolHost['bridge'] => globalThis.zenqoDesktop ?? null

export function desktopLocalToolBridgeReady(bridge: LocalToolHost['bridge']): bridge is LocalToolBridge {
  return METHODS.every(method => typeof record(bridge)?.[method] === 'function')
}

const desktopLocalToolIdentity = (value: unknown): LocalToolHostIdentity | null =>
  hostIdentity.safeParse(value).data ?? null

/** The device that can run local tools. Null on any failure: the turn then goes without one. */
export async function findDevice({ bridge }: LocalToolHost): Promise<LocalToolHostIdentity | null> {
  if (!desktopLocalToolBridgeReady(bridge)) return null
  return desktopLocalToolIdentity(await bridge.getLocalToolHostIdentity().catch(() => null))
}
