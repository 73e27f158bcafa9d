/*
 * Assembles the page's actions around one shared flow. The flow comes first because the LinkedIn
 * device, app sign-in, connect actions and removals all work on its state, and the connect actions
 * also need the first two. `listen` must be called for ended sign-ins to be noticed, and its
 * result stops both listeners.
 */
import type { Stop } from '@zenqo/contracts/time.ts'
import { toast } from 'sonner'
import { FIRST_RUN_COPY, skipConnections } from '../first-run.ts'
import { createLinkedInDevice } from '../linkedin/device.ts'
import { onMailSignInEnded } from '../mail/pending-sign-in.ts'
import { createAppSignIn } from './app-sign-in.tsx'
import { createConnectActions } from './connect-actions.tsx'
import { createFlow, type FlowDeps } from './flow.ts'
import { createRemovals } from './removals.ts'

export type Controller = ReturnType<typeof createController>

/** Everything that the user can do on the Integrations page. It outlives hiding the page. */
export function createController(deps: FlowDeps) {
  const flow = createFlow(deps)
  const linkedIn = createLinkedInDevice(flow)
  const appSignIn = createAppSignIn(flow)
  const connect = createConnectActions(flow, appSignIn, linkedIn)

  /** Goes home whether or not the server records the skip. */
  async function leaveFirstRun({ recordSkip, notice }: { recordSkip: boolean; notice?: string }) {
    // A second click while the skip is being recorded does nothing. The flag is cleared only after
    // `goHome` has been called.
    if (flow.getState().skipping) return
    flow.update({ skipping: true })
    if (recordSkip) await skipConnections()
    if (notice) toast(notice)
    flow.page().goHome()
    flow.update({ skipping: false })
  }

  return {
    ...flow,
    ...connect,
    ...createRemovals(flow),
    linkedIn,
    connectApp: appSignIn.connectApp,
    skip: () => leaveFirstRun({ recordSkip: true, notice: FIRST_RUN_COPY.afterSkip }),
    // `carryOn(false)` goes home without a server call, and `carryOn(true)` records the skip but
    // shows no notice.
    carryOn: (skipsTheRest: boolean) => leaveFirstRun({ recordSkip: skipsTheRest }),
    /** Listens for the ends of sign-ins. */
    listen(): Stop {
      const stops = [appSignIn.listen(), onMailSignInEnded(connect.endMailWait)]
      return () => stops.forEach(stop => stop())
    },
  }
}
