import type { ServerCalls } from '../server/server-calls.ts'
import { createCaptureReceiptReporter } from './arming/receipt-reporter.ts'
import { createAutomationCoordinator } from './automation-coordinator.ts'
import { type ConnectionDeps, createLinkedInConnection, type LinkedInConnection } from './connect/connection.ts'
import { type DaemonContext, FLEET_POLL } from './context.ts'
import { createEnrichment } from './enrichment/enrichment.ts'
import { createFirstPass } from './enrichment/first-pass.ts'
import { createFleetPoll } from './fleet/fleet-poll.ts'
import { createReadinessMonitor } from './readiness/monitor.ts'
import { createReadinessReporter } from './readiness/reporter.ts'
import { createResync, type Resync } from './resync/resync.ts'
import { createSignInRecord } from './sign-in-record/sign-in-record.ts'
import { createCompanyReadGate } from './sync/company-read-gate.ts'
import { createSyncDirective } from './sync/sync-directive.ts'

/** Wires the parts that connect LinkedIn and keep the server's copy of the network current. It starts nothing. */
export function createCapture(
  context: DaemonContext,
  deps: Pick<ConnectionDeps, 'connectHost' | 'releaseDeviceJobs'> & { engineVersion: string },
) {
  const { account, scheduler, store, time, devlog } = context
  const callNative: ServerCalls['callNative'] = (path, call) => account.server().callNative(path, call)
  const signInRecord = createSignInRecord({ server: { callNative }, store, devlog })
  const register = () => scheduler.kick(FLEET_POLL)
  const receipts = createCaptureReceiptReporter({ callNative, register, store, time, devlog })

  const reporter = createReadinessReporter(context)
  const readiness = createReadinessMonitor(context, {
    isConnecting: () => connection.isConnecting(),
    onLive: () => connection.onSessionLive(),
    onRecovered: () => resync.resumeAfterCheckpoint(),
  })

  const coordinator = createAutomationCoordinator()
  const companyGate = createCompanyReadGate(context)
  const firstPass = createFirstPass(context)
  const enrichment = createEnrichment(context, {
    coordinator,
    firstPass,
    companyGate,
    resyncRetryInMs: () => resync.retryInMs(),
  })
  const resync: Resync = createResync(context, { coordinator, receipts, readiness, firstPass, enrichment })

  const connection: LinkedInConnection = createLinkedInConnection(context, { ...deps, readiness, resync, signInRecord })
  const fleetPoll = createFleetPoll(context, {
    engineVersion: deps.engineVersion,
    readiness,
    reporter,
    connection,
    receipts,
    signInRecord,
    actOnSync: createSyncDirective(context, { resync, enrichment, firstPass, companyGate }),
  })
  return { connection, readiness, reporter, receipts, resync, enrichment, fleetPoll }
}
