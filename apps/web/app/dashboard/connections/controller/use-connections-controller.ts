/*
 * Assembles what the Integrations page renders from the connections store, the sign-in state, the
 * address and the clock, and returns it together with one long-lived controller. The lock, the
 * paths and the rows are derived again on each render, while the controller is created once and
 * looks up the current page actions when it needs them. The controller's own state comes back
 * through a subscription and decides which rows are syncing or hidden. Requests in the address
 * wait until both loads have finished and the page is unlocked.
 */
import type { FirstRunSignInState } from '@zenqo/contracts/settings/sign-in-state.ts'
import { systemTime } from '@zenqo/contracts/time.ts'
import { useDashboardScope } from '@zenqo/hooks/dashboard-scope.ts'
import { useLifetimeEffect, useViewLifetime } from '@zenqo/hooks/view-lifetime.ts'
import { useLiveNowMs } from '@zenqo/ui/time/live-now.ts'
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import { toast as globalToast } from 'sonner'
import { HOME_HREF, withQuery } from '../../navigation/addresses.ts'
import { INBOX_HREF } from '../../navigation/mail-address.ts'
import { useLocalRouter, useSearchParams } from '../../navigation/router.ts'
import { useLatest } from '../../navigation/use-latest.ts'
import { useConnectionsStore, useLiveConnections } from '../connections-store.tsx'
import {
  connectedAccounts,
  CONNECTIONS_PATH,
  fetchSignInState,
  FIRST_RUN_PATH,
  FIRST_RUN_QUERY,
  firstRunView,
} from '../first-run.ts'
import type { ConnectionKind } from '../kinds.ts'
import { useLinkedInReadiness } from '../linkedin/readiness.ts'
import { useProviderIdentities } from '../provider-status.ts'
import { useIMessageConnection } from '../use-imessage-connection.ts'
import { connectedRows } from './connected-rows.ts'
import { createController } from './create-controller.ts'
import type { FlowPage } from './flow.ts'
import { availableRows, firstRunState } from './offers.ts'
import { useRouteRequests } from './use-route-requests.ts'

export interface ConnectionsControllerOptions {
  /** Stands in until the connections have loaded. */
  linkedin: { connected: boolean }
  onReload(): Promise<void>
  toast(text: string): void
}

/** What the Integrations page shows and does. It serves one scope: the caller remounts it for another. */
export function useConnectionsController({ linkedin, onReload, toast }: ConnectionsControllerOptions) {
  const scope = useDashboardScope()
  const { store, state } = useConnectionsStore()
  // Narrows the type, so that the code below can use the store without further checks.
  if (!store) throw new Error('The connections store is missing')
  useLiveConnections()
  useEffect(() => store.ensureAssistants(), [store])
  const isLinkedInSignedOutHere = useLinkedInReadiness(store) === 'signin'
  const identities = useProviderIdentities()
  const iMessage = useIMessageConnection()
  const signIn = useSignInState()
  const params = useSearchParams()

  const snapshot = state.connections
  const firstRunRequested = params.get(FIRST_RUN_QUERY) === '1'
  const view = firstRunView(signIn.state, firstRunRequested, snapshot)
  // The lock from the sign-in state goes first, and the snapshot's lock counts only while that one
  // is open. With neither, this is the open lock with a null line.
  const lock = !view.lock.locked && snapshot?.locked ? { locked: true, line: snapshot.lockedLine } : view.lock
  const basePath = firstRunRequested ? FIRST_RUN_PATH : CONNECTIONS_PATH
  // Holds a value only for `connect=mail` together with a non-empty `inbox`. `mailNext` then leads
  // to the inbox with that value as its `split`; in all other cases it is the page's own path.
  const split = params.get('connect') === 'mail' && params.get('inbox')
  const mailNext = split ? withQuery(INBOX_HREF, { split }) : basePath

  // Filled anew on each render and read through `page.current`. The controller outlives the render
  // that created it, so with a plain object it would go on using the first lock and the first
  // paths.
  const page = useLatest<FlowPage>({
    ...useOnScreenActions(toast),
    locked: lock.locked,
    basePath,
    mailNext,
    reloadSettings: onReload,
    refreshIMessage: iMessage.refresh,
  })
  const lifetime = useViewLifetime()
  // React keeps the first result for the life of the mount, so a later scope or store would not
  // reach the controller. This is why another scope needs a remount.
  const [controller] = useState(() =>
    createController({ scope, store, lifetime, time: systemTime, page: () => page.current }),
  )
  useLifetimeEffect(controller.listen, [controller])
  // `getState` has to return the same object until something changes, since React compares the
  // references and would otherwise render again and again.
  const { hidden, syncing, ...flow } = useSyncExternalStore(controller.subscribe, controller.getState)

  const now = useLiveNowMs()
  const rows = connectedRows({
    state,
    linkedinFallback: linkedin.connected,
    isLinkedInSignedOutHere,
    iMessage,
    syncing,
    now,
    controller,
  })
  // Runs after every render, as there is no dependency list. It gets the full rows, including the
  // hidden ones that `connected` below leaves out.
  useEffect(() => controller.reconcileHidden(rows))
  // Before both loads are in, an open lock proves nothing: a null snapshot or an unanswered
  // sign-in request may still turn out to lock the page.
  useRouteRequests({ controller, state, rows, identities, canAct: signIn.loaded && snapshot !== null && !lock.locked })

  // The offers are worked out from this filtered list, so a hidden row counts as not connected
  // there too.
  const connected = rows.filter(({ key }) => !hidden.has(key))
  const { linkedinConnected } = connectedAccounts(signIn.state, snapshot)
  return {
    ...flow,
    controller,
    state,
    onMac: state.host === 'mac',
    lock,
    view,
    isDecidingView: firstRunRequested && !signIn.loaded,
    showsQr: params.get('mcp_qr') === 'whatsapp',
    identities,
    mailNext,
    connected,
    available: availableRows(connected, state),
    firstRunState: (kind: ConnectionKind) =>
      firstRunState(kind, { state, syncing, linkedinConnected, iMessageLinked: iMessage.linked }),
  }
}

/** Read again whenever the page is shown, since it is kept while a skip or an invitation changes the state. */
function useSignInState() {
  // `loaded` tells a request that is still open from one that failed, since `state` can be null in
  // both cases.
  const [signIn, setSignIn] = useState({ loaded: false, state: null as FirstRunSignInState | null })
  // `fetchSignInState` turns an abort into null as well, so the signal is checked before anything
  // is stored. A failed read keeps the last known state but still counts as loaded.
  useEffect(() => {
    const controller = new AbortController()
    void fetchSignInState(controller.signal).then(state => {
      if (!controller.signal.aborted) setSignIn(last => ({ loaded: true, state: state ?? last.state }))
    })
    return () => controller.abort()
  }, [])
  return signIn
}

/** Work can end after the user has left. It must not pull them back then, and its toast has to show where they are. */
function useOnScreenActions(flash: (text: string) => void) {
  const router = useLocalRouter()
  // A ref and not state, because the actions below may be called long after the render that made
  // them and must see the present value.
  const isShown = useRef(false)
  // A layout effect changes the flag within the commit that shows or removes the page, without the
  // delay that a plain effect may have.
  useLayoutEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return {
    toast(text: string) {
      if (isShown.current) flash(text)
      else globalToast(text)
    },
    toastFailure(text: string) {
      // Takes back the success that the page may already show.
      flash('')
      globalToast.error(text)
    },
    replace(href: string) {
      if (isShown.current) router.replace(href)
    },
    goHome() {
      if (!isShown.current) return
      // The settings reopen at their last address, which must not be "Get Started" again.
      router.replace(CONNECTIONS_PATH)
      router.push(HOME_HREF)
    },
  }
}
