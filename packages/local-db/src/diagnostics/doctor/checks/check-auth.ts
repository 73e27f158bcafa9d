/*
 * Compares the user and workspace that the server resolved with those the shell received, and
 * reports the differences as fatal findings of one layer.
 */
import type { DoctorRegistry } from '../../doctor-registry.ts'
import { createLayer } from '../finding.ts'
import type { ServerSnapshot } from '../server-snapshot.ts'

export function checkAuth({ shellProps }: DoctorRegistry, snapshot: ServerSnapshot | null) {
  const { userId: shellUserId, workspaceId: shellWorkspaceId } = shellProps
  // Without a snapshot both server ids become null, and the checks below stay silent because each
  // asks for a snapshot first. With one that lacks a workspace, a shell that has "w1" still counts
  // as a mismatch.
  const { userId: serverUserId = null, workspaceId: serverWorkspaceId = null } = snapshot ?? {}
  return createLayer(
    'auth',
    [
      snapshot &&
        shellWorkspaceId !== null &&
        serverWorkspaceId !== shellWorkspaceId && {
          severity: 'fatal',
          code: 'AUTH_WORKSPACE_MISMATCH',
          summary: `Server snapshot resolved workspace ${serverWorkspaceId} but shell received ${shellWorkspaceId}.`,
          suggestion:
            'Two requests found different workspaces: one may have raced with the creation of the personal one, or the shell still has an old value.',
        },
      snapshot &&
        !serverUserId && {
          severity: 'fatal',
          code: 'AUTH_NO_USER',
          summary: 'Server snapshot reports no authenticated user.',
        },
    ],
    { serverUserId, serverWorkspaceId, shellUserId, shellWorkspaceId },
  )
}
