import type { ProviderIdentity } from '@zenqo/contracts/settings/provider-status.ts'
import { useLifetimeEffect } from '@zenqo/hooks/view-lifetime.ts'
import { useEffect, useRef } from 'react'
import { useSearchParams } from '../../navigation/router.ts'
import { signInAgain } from '../connect-provider.ts'
import { pendingLinkedInInstall } from '../linkedin/install-intent.ts'
import type { ConnectionsState } from '../store/state.ts'
import type { ConnectedRowData } from './connected-rows.ts'
import type { Controller } from './create-controller.ts'
import { showSignInResult } from './sign-in-results.tsx'

export interface RouteRequestSources {
  controller: Controller
  state: ConnectionsState
  /** Hidden ones too. */
  rows: readonly ConnectedRowData[]
  identities: readonly ProviderIdentity[]
  /** The connections and the sign-in state have loaded, and neither locks the page. */
  canAct: boolean
}

/** Acts on what the tray, other screens and finished sign-ins put into the page's address. */
export function useRouteRequests(sources: RouteRequestSources): void {
  const { controller, state, canAct } = sources
  const params = useSearchParams()
  useLifetimeEffect(() => showSignInResult(controller, params), [params])

  const request = params.get('fix') ?? (params.get('connect') === 'linkedin' ? 'linkedin' : null)
  const handled = useRef<string | null>(null)
  // Runs after every render, so a repair waits until its row exists.
  useEffect(() => {
    if (request === null) handled.current = null
    const action = request !== null && request !== handled.current && canAct && repairFor(request, sources)
    if (!action) return
    handled.current = request
    controller.page().replace(controller.page().basePath)
    action()
  })

  useLifetimeEffect(() => {
    const { scope } = controller
    if (scope && state.host === 'chrome' && pendingLinkedInInstall(scope.userId))
      controller.showLinkedInBrowserStep(scope)
  }, [state.host])
}

function repairFor(key: string, { controller, state, rows, identities }: RouteRequestSources) {
  if (key === 'linkedin') {
    // Connecting turns LinkedIn access on, so a link alone must not do it.
    return state.connections?.linkedin.accessAllowed ? controller.startLinkedIn : () => controller.open('linkedin')
  }
  const identity = identities.find(({ connectionId }) => key === `mail:${connectionId}`)
  if (identity?.accountState === 'needs_sign_in') return () => signInAgain(identity, controller.page().mailNext)
  const items = rows.find(row => row.key === key)?.items
  return items?.find(item => item.key === 'reconnect' || item.key === 'remove')?.onSelect
}
