/*
 * Turns the recorded mounts, the latest context value and the bootstrap times into the 'provider'
 * layer of the report. checkProvider sorts the mounts into live, stalled and resolved ones and
 * derives its findings from the sizes of these groups, while checkContext judges the published
 * value on its own. Each condition gives either a finding or a falsy value, and createLayer drops
 * the falsy ones. Nothing here writes to the registry.
 */
import type { DoctorRegistry } from '../../doctor-registry.ts'
import { createLayer, type Finding } from '../finding.ts'

export function checkProvider({ providerMounts: mounts, contextValue, bootstrap }: DoctorRegistry, now = Date.now()) {
  // Without a mount the other checks are passed over, so the report names this one cause and
  // neither the context nor the bootstrap adds findings of its own.
  if (mounts.length === 0) {
    const never: Finding = {
      severity: 'fatal',
      code: 'PROVIDER_NEVER_MOUNTED',
      summary: 'No LocalDbProvider mount has been recorded — the doctor bridge never ran.',
      suggestion: 'See whether the signed-in shell renders the provider.',
    }
    return createLayer('provider', [never], { mounts: 0 })
  }
  const live = mounts.filter(mount => mount.unmountedAt === null)
  // The three groups come from separate fields and may overlap. A mount that resolved and was
  // later unmounted counts as resolved but not as live.
  const stalled = mounts.filter(mount => mount.cancelledBeforeResolve)
  const resolved = mounts.filter(mount => mount.bootstrapResolvedAt !== null)
  const { startedAt, resolvedAt, error } = bootstrap
  // The conditions don't exclude each other. Two mounts with the first one unmounted give
  // PROVIDER_MULTIPLE_MOUNTS alone; if both are still live, PROVIDER_OVERLAPPING_MOUNTS joins it.
  // A cancelled mount counts as an error just when another has resolved, because then the two
  // could disagree about the status.
  return createLayer(
    'provider',
    [
      mounts.length > 1 && {
        severity: 'warn',
        code: 'PROVIDER_MULTIPLE_MOUNTS',
        summary: `LocalDbProvider mounted ${mounts.length} times this session (expected 1).`,
        evidence: {
          mounts: mounts.map(({ token, mountedAt, unmountedAt, cancelledBeforeResolve, lastStatus }) => ({
            token,
            ageMs: now - mountedAt,
            unmounted: unmountedAt !== null,
            cancelledBeforeResolve,
            lastStatus,
          })),
        },
        suggestion: 'Several mounts race to set the status. See what makes the shell mount the provider anew.',
      },
      stalled.length > 0 &&
        resolved.length > 0 && {
          severity: 'error',
          code: 'PROVIDER_STALLED_MOUNT_WON',
          summary: `${stalled.length} of ${mounts.length} mount closures cancelled before bootstrap resolved.`,
          evidence: {
            stalledTokens: stalled.map(({ token }) => token),
            resolvedTokens: resolved.map(({ token }) => token),
          },
          suggestion:
            'If the latest value came from a cancelled mount, the screens never hear that the database is open.',
        },
      live.length > 1 && {
        severity: 'error',
        code: 'PROVIDER_OVERLAPPING_MOUNTS',
        summary: `${live.length} live LocalDbProvider mounts overlapping right now.`,
        suggestion: 'Look for a provider inside another: everything is subscribed twice.',
      },
      checkContext(contextValue, bootstrap),
      error !== null && {
        severity: 'fatal',
        code: 'BOOTSTRAP_ERRORED',
        summary: `Bootstrap chain rejected: ${error}`,
        suggestion: 'The ownership check or the application of the schema failed. The store was kept.',
      },
      startedAt !== null &&
        resolvedAt === null && {
          severity: 'warn',
          code: 'BOOTSTRAP_PENDING',
          summary: `Bootstrap kicked at ${new Date(startedAt).toISOString()} but has not resolved yet.`,
          evidence: { ageMs: now - startedAt },
        },
    ],
    {
      mounts: mounts.length,
      liveMounts: live.length,
      stalledMounts: stalled.length,
      resolvedMounts: resolved.length,
      contextStatus: contextValue?.status ?? null,
      contextHasDb: contextValue?.hasDb ?? null,
      bootstrap: {
        startedAt,
        resolvedAt,
        elapsedMs: startedAt !== null && resolvedAt !== null ? resolvedAt - startedAt : null,
      },
    },
  )
}

/**
 * Gives at most one finding, and the order of the tests matters: a value must exist before its
 * status is read, and hasDb says something just once the status is 'open'. The time of the
 * bootstrap goes into the evidence alone and decides nothing.
 */
function checkContext(
  contextValue: DoctorRegistry['contextValue'],
  { resolvedAt }: DoctorRegistry['bootstrap'],
): Finding | null {
  if (!contextValue) {
    return {
      severity: 'error',
      code: 'PROVIDER_CTX_NEVER_PUBLISHED',
      summary: 'No LocalDbContext value has been published to the registry.',
    }
  }
  if (contextValue.status !== 'open') {
    return {
      severity: 'error',
      code: 'PROVIDER_CTX_NOT_OPEN',
      summary: `The latest status is "${contextValue.status}": no live read gets past its gate.`,
      evidence: { contextValue, bootstrapResolvedAt: resolvedAt },
      suggestion: 'When the bootstrap has resolved, its change of status never reached the screens.',
    }
  }
  // A status of 'open' promises a database. Null means that the promise holds, and createLayer
  // leaves it out.
  if (contextValue.hasDb) return null
  return {
    severity: 'fatal',
    code: 'PROVIDER_CTX_OPEN_NO_DB',
    summary: 'Context status is open but db is null — impossible per LocalDbProvider invariant.',
  }
}
