import { mapProfileToExport } from '../../linkedin/sweep/export-mapping.ts'
import { voyagerStatusOf } from '../../linkedin/voyager-error.ts'
import { type DaemonContext, mayRead } from '../context.ts'

/** Sends the signed-in member's own profile to the server. */
export async function exportOwnProfile(context: DaemonContext): Promise<void> {
  const { account, engine, member, time, devlog } = context
  const owner = account.beginWork()
  if (!owner || !(await mayRead(context))) return
  const self = await member.read()
  if (!self.ok || !owner.owns()) return
  const profile = await engine.client.fetchProfile(self.data.publicIdentifier).catch(async error => {
    if (voyagerStatusOf(error) === 401) await member.recheck()
    throw error
  })
  if (profile?.entityUrn !== self.data.fsdProfileUrn || !owner.owns()) return
  await owner.server.exportContacts([{ ...mapProfileToExport(profile, time.now()), isSelf: true }])
  devlog('[daemon] own profile exported')
}
