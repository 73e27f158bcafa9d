/*
 * Gives the sample workspace a second member: a profile, and a membership that points to it, both
 * dated 90 days before the sample's `now`. One user id serves both rows, since the workspace's
 * member list joins them on it.
 */
import { profiles } from '@zenqo/local-db/schema/tables/accounts/profiles.ts'
import { workspaceMembers } from '@zenqo/local-db/schema/tables/accounts/workspaces.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { asText, DAY_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'

/** A second member of the owner's workspace. */
export default defineSample(function* ({ seed, owner, now }) {
  // The ids are drawn from the sample's seed combined with a label for these rows.
  const random = createRandom(`${seed} workspace members`)
  const userId = random.uuid()
  const joinedAt = asText(now - 90 * DAY_MS)
  yield rowsOf(profiles, [{ id: userId, name: 'Sam Whitlock', created_at: joinedAt, updated_at: joinedAt }])
  yield rowsOf(workspaceMembers, [
    { id: random.uuid(), workspace_id: owner.workspaceId, user_id: userId, joined_at: joinedAt, created_at: joinedAt },
  ])
})
