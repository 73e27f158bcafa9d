import type { SweepRefusalKind } from '@zenqo/contracts/desktop/linkedin-connect.ts'
import type { SettingsAssistants } from '@zenqo/contracts/settings/assistants.ts'
import type { SettingsConnections } from '@zenqo/contracts/settings/connections.ts'

export type ConnectionsHost = 'mac' | 'chrome' | 'browser'

export interface ConnectionsState {
  /** The last record that loaded; a failed load keeps it. */
  connections: SettingsConnections | null
  connectionsFailed: boolean
  assistants: SettingsAssistants | null
  /** Null until the store is attached. */
  host: ConnectionsHost | null
  /** Why the Mac could not start capturing LinkedIn. */
  captureFailure: SweepRefusalKind | null
  /** The browser extension did not answer. */
  extensionSilent: boolean
}

export const INITIAL_STATE: ConnectionsState = {
  connections: null,
  connectionsFailed: false,
  assistants: null,
  host: null,
  captureFailure: null,
  extensionSilent: false,
}

const CAPTURE_FAILURES = new Set(['not-provisioned', 'credential-store-unavailable', 'not-started'])

export const isCaptureFailure = (kind: string): kind is SweepRefusalKind => CAPTURE_FAILURES.has(kind)

export function detectConnectionsHost(): ConnectionsHost {
  if (globalThis.zenqoDesktop) return 'mac'
  return navigator.userAgent.includes('Chrome/') ? 'chrome' : 'browser'
}
