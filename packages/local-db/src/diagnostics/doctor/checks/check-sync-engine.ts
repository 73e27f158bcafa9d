/*
 * Judges whether the sync engine runs, for the right workspace, with a working realtime channel
 * and a server horizon that moves. checkSyncEngine compares what the engine recorded with the
 * workspace of the shell and the status of the context; notStarted and checkRealtime choose
 * between the variants of a finding. All of it reads values already in the registry, so no request
 * is made here.
 */
import type { DoctorRegistry } from '../../doctor-registry.ts'
import { createLayer, type Finding } from '../finding.ts'

/**
 * The limit itself still passes: a lag of 60 gives no finding, 61 does, and null means that no lag
 * is known.
 */
const HORIZON_STALL_SECONDS = 60

export function checkSyncEngine({ shellProps, contextValue, syncEngine }: DoctorRegistry) {
  const { workspaceId: engineWorkspaceId, startedAt, stoppedAt, horizonLagSeconds } = syncEngine
  const { lastRealtimeStatus, lastRealtimeError } = syncEngine
  const shellWorkspaceId = shellProps.workspaceId
  // The workspaces are compared once the engine has started and both ids are there. A missing id
  // on the shell has its own finding and would otherwise show up as a mismatch too.
  return createLayer(
    'sync-engine',
    [
      !shellWorkspaceId && {
        severity: 'fatal',
        code: 'AUTH_NO_WORKSPACE_ON_SHELL',
        summary: 'DashboardClientShell did not receive a workspaceId — server-side resolution failed.',
      },
      startedAt === null && notStarted(contextValue?.status === 'open'),
      startedAt !== null &&
        Boolean(engineWorkspaceId && shellWorkspaceId) &&
        engineWorkspaceId !== shellWorkspaceId && {
          severity: 'error',
          code: 'SYNC_ENGINE_WORKSPACE_DESYNC',
          summary: `Sync engine started against workspace ${engineWorkspaceId} but shell prop is ${shellWorkspaceId}.`,
          suggestion:
            'Realtime channel + outbox flusher are scoped to the engine’s workspace; rows arrive for the wrong workspace and queries filter them out.',
        },
      checkRealtime(lastRealtimeStatus, lastRealtimeError),
      horizonLagSeconds !== null &&
        horizonLagSeconds > HORIZON_STALL_SECONDS && {
          severity: 'error',
          code: 'HORIZON_STALL',
          summary: `Server xmin horizon pinned for ${horizonLagSeconds}s — window-based pull cannot advance fleet-wide.`,
          suggestion: 'A connection of the server is idle in a transaction, or one runs very long: find the oldest.',
        },
    ],
    {
      shellWorkspaceId,
      engineWorkspaceId,
      engineStartedAt: startedAt,
      engineStoppedAt: stoppedAt,
      lastRealtimeStatus,
      lastRealtimeError,
    },
  )
}

/**
 * Waiting is normal until the provider is open, hence 'info'. After that the same null in
 * startedAt is an error, and the layer fails.
 */
const notStarted = (isOpen: boolean): Finding =>
  isOpen
    ? {
        severity: 'error',
        code: 'SYNC_ENGINE_NOT_STARTED',
        summary: 'Provider is open but useSyncEngine has not started — its effect never proceeded past the gate.',
        suggestion: 'It waits for the same status as every live read: see whether it reads the same provider.',
      }
    : {
        severity: 'info',
        code: 'SYNC_ENGINE_PRE_OPEN',
        summary: 'Sync engine has not started yet — provider is pre-open.',
      }

/**
 * The present status outranks the last error, so a channel that is down gives one finding and not
 * two.
 */
function checkRealtime(status: string | null, error: string | null): Finding | null {
  if (status && status !== 'SUBSCRIBED') {
    return {
      severity: 'warn',
      code: 'REALTIME_NOT_SUBSCRIBED',
      summary: `The realtime channel is "${status}" and delivers nothing now.`,
      suggestion: 'A poll every 60 seconds covers the gap. Until then changes from other devices wait.',
    }
  }
  // Reached when the channel is subscribed or no status has been recorded; an error kept from
  // earlier is then worth a mere warning.
  if (!error) return null
  return {
    severity: 'warn',
    code: 'REALTIME_RECENT_ERROR',
    summary: `The realtime channel went through "${error}" a while ago, which may have passed.`,
    suggestion: 'A short loss of the network does that. When it lasts, inspect the socket.',
  }
}
