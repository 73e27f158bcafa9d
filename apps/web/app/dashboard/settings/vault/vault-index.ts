import { useQuery } from '@tanstack/react-query'
import { vaultIndexSchema, type VaultSite } from '@zenqo/contracts/settings/vault.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { callServer, type ServerRequest } from '@zenqo/hooks/server/call-server.ts'
import { errorStatus } from '@zenqo/hooks/server/server-error.ts'
import { createViewState, supersedingSignals, type StoreContext } from '../store/view-store.ts'

const VAULT_INDEX_PATH = '/api/vault/index'
const SIGN_OUT_PATH = '/api/vault/sites/sign-out'
const INDEX_TIMEOUT_MS = 20_000
const NO_VAULT_STATUSES = [403, 404]

/** Returns the sites at which Qiro is signed in, or null for a user without a vault. Throws when that is unknown. */
export async function fetchVaultIndex(call: typeof callServer, request: ServerRequest): Promise<VaultSite[] | null> {
  try {
    const headers = { accept: 'application/json' }
    return await call(VAULT_INDEX_PATH, { ...request, headers, timeoutMs: INDEX_TIMEOUT_MS, schema: vaultIndexSchema })
  } catch (error) {
    if (NO_VAULT_STATUSES.includes(errorStatus(error) ?? 0)) return null
    throw error
  }
}

/** Asks once for each user and workspace. A failure is not cached. */
export function useVaultMember() {
  const scope = useDashboardScope()
  const { data, isError, refetch } = useQuery({
    queryKey: ['vault-member', scope?.userId, scope?.workspaceId],
    queryFn: async () => (await fetchVaultIndex(callServer, { scope })) !== null,
    staleTime: Infinity,
    gcTime: Infinity,
    retry: false,
  })
  return { isMember: data ?? null, hasFailed: isError, retry: () => void refetch() }
}

export function createVaultIndex({ call, lifetime }: StoreContext) {
  const { update, ...store } = createViewState<{ sites: VaultSite[] | 'loading' | 'failed' }>({ sites: 'loading' })
  const nextSignal = supersedingSignals(lifetime)

  async function load() {
    const signal = nextSignal()
    const sites = await fetchVaultIndex(call, { signal }).catch(() => null)
    if (signal.aborted) return
    const hasList = Array.isArray(store.getState().sites)
    if (sites) update({ sites })
    // A failed reload keeps the list that is shown.
    else if (!hasList) update({ sites: 'failed' })
  }

  /** Returns whether the server accepted it. */
  async function signOut(origin: string): Promise<boolean> {
    const isAnswered = await call(SIGN_OUT_PATH, { body: { origin } }).then(
      () => true,
      () => false,
    )
    await load()
    // Perhaps only the answer was lost.
    const { sites } = store.getState()
    const isSignedIn = (site: VaultSite) => site.origin === origin && site.state !== 'signing_out'
    return isAnswered || (Array.isArray(sites) && !sites.some(isSignedIn))
  }

  return { ...store, load, signOut }
}
