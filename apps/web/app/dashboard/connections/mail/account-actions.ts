import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { callServer } from '@zenqo/hooks/server/call-server.ts'
import { formatRelative } from '@zenqo/ui/time/ages.ts'
import { toast } from 'sonner'
import { getAccountScope, setAccountScope } from '../account-scope.ts'
import { reloadProviderStatus } from '../provider-status.ts'
import type { ConnectionsStore } from '../store/create-store.ts'
import { succeeded } from '../store/succeeded.ts'
import { fetchProviderIdentities } from './provider-status-owner.ts'

const DEFAULT_PATH = '/api/settings/connections/default-mail'
const DISCONNECT_PATH = '/api/connections/disconnect'

const COPY = {
  signIn: 'Sign in again to keep this account syncing',
  syncing: 'Syncing your mail',
  isDefault: (email: string) => `${email} is now your default`,
  defaultFailed: 'The default account could not be changed. Try again.',
  removed: (email: string) => `${email} removed`,
  removeFailed: (email: string) => `${email} could not be removed. Try again.`,
}

/** The server removes an account's mail with it, which can take minutes. */
const CHANGE_TIMEOUT_MS = 300_000

const syncedLine = (age: string) => (age === 'now' ? 'Synced just now' : `Synced ${age} ago`)

export function accountStatusLine({ accountState, lastSyncedAt }: ProviderIdentity, now: number): string {
  if (accountState === 'needs_sign_in') return COPY.signIn
  if (accountState === 'syncing') return COPY.syncing
  const age = formatRelative(lastSyncedAt, { now })
  return age && syncedLine(age)
}

/** Returns whether the server made the change. If its answer was lost, `isMade` decides by the reloaded account. */
async function change(path: string, connectionId: string, isMade: (account: ProviderIdentity | undefined) => boolean) {
  if (await succeeded(callServer(path, { body: { connectionId }, timeoutMs: CHANGE_TIMEOUT_MS }))) return true
  const accounts = await fetchProviderIdentities().catch(() => null)
  return accounts !== null && isMade(accounts.find(account => account.connectionId === connectionId))
}

export async function makeDefault({ connectionId, email }: ProviderIdentity, store: ConnectionsStore | null) {
  const isDone = await change(DEFAULT_PATH, connectionId, account => account?.isDefault === true)
  void store?.refreshConnections()
  await reloadProviderStatus()
  if (isDone) toast(COPY.isDefault(email))
  else toast.error(COPY.defaultFailed)
}

/** Resolves as soon as the server has answered; the list and the toast follow. */
export async function removeAccount({ connectionId, email }: ProviderIdentity, store: ConnectionsStore | null) {
  const isRemoved = await change(DISCONNECT_PATH, connectionId, account => !account)
  if (!isRemoved) {
    toast.error(COPY.removeFailed(email))
    return false
  }
  if (getAccountScope() === connectionId.toLowerCase()) setAccountScope(null)
  void store?.refreshConnections()
  void reloadProviderStatus().then(() => toast(COPY.removed(email)))
  return true
}
