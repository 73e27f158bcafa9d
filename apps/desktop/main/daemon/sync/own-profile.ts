import { mapProfileToExport } from '../../linkedin/sweep/export-mapping.ts'
import { type DaemonContext, mayRead } from '../context.ts'

/** Sends the signed-in member's own profile to the server. */
export async function exportOwnProfile(context: DaemonContext): Promise<void> {
  const { account, engine, time, devlog } = context
  const owner = account.beginWork()
  if (!owner || !(await mayRead(context))) return
  const self = await context.member.read()
  if (!self.ok || !owner.owns()) return
  const profile = await engine.client.fetchProfile(self.data.publicIdentifier)
  if (profile?.entityUrn !== self.data.fsdProfileUrn || !owner.owns()) return
  await owner.server.exportContacts([{ ...mapProfileToExport(profile, time.now()), isSelf: true }])
  devlog('[daemon] own profile exported')
}
