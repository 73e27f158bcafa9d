import { mapProfileToExport } from '../../linkedin/sweep/export-mapping.ts'
import type { DaemonContext } from '../context.ts'

/** Sends the signed-in member's own profile to the server. */
export async function exportOwnProfile({ account, engine, time, devlog }: DaemonContext): Promise<void> {
  const owner = account.beginWork()
  if (!owner || !(await account.hasSyncAccess())) return
  const self = await engine.client.fetchSelfRealtimeContext()
  if (!self || !owner.owns()) return
  const profile = await engine.client.fetchProfile(self.publicIdentifier)
  if (profile?.entityUrn !== self.fsdProfileUrn || !owner.owns()) return
  await owner.server.exportContacts([{ ...mapProfileToExport(profile, time.now()), isSelf: true }])
  devlog('[daemon] own profile exported')
}
