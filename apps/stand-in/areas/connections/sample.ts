/*
 * Fills a new sample with connected apps, AI apps and one older grant. The apps go into a database
 * table, while the other two go into the records that the assistant routes read. Dates count back
 * from the sample's `now`.
 */
import { mcpConnections } from '@zenqo/local-db/schema/tables/connections/mcp-connections.ts'
import { rowsOf } from '../../sample/table-rows.ts'
import { asText, DAY_MS, HOUR_MS } from '../../sample/world/moments.ts'
import { createRandom } from '../../sample/world/random.ts'
import { defineSample } from '../../sample/world/world.ts'
import { NAMED_APPS } from './apps.ts'
import { assistants, olderGrants } from './assistants.ts'

/**
 * The position sets the dates: the first app was added 90 days ago and updated an hour ago, the
 * third 88 days and three hours.
 */
const APPS = [
  ['notion', NAMED_APPS.notion.serverUrl],
  ['granola', NAMED_APPS.granola.serverUrl],
  ['custom', 'https://tides.example/mcp'],
] as const

const AI_APPS = [
  ['Claude', ['network:read', 'mail:read', 'drafts:write', 'people:discover']],
  ['ChatGPT', ['network:read']],
] as const

export default defineSample(function* ({ seed, owner, now }) {
  const random = createRandom(`${seed} connections`)
  yield rowsOf(
    mcpConnections,
    APPS.map(([kind, url], index) => ({
      id: random.uuid(),
      user_id: owner.userId,
      workspace_id: owner.workspaceId,
      server_kind: kind,
      server_url: url,
      created_at: asText(now - (90 - index) * DAY_MS),
      updated_at: asText(now - (index + 1) * HOUR_MS),
    })),
  )
  yield assistants.rows(
    AI_APPS.map(([assistant, scopes]) => {
      // Serves as both key and field, because the disconnect route looks an entry up by its client
      // id.
      const clientId = random.uuid()
      const consent = { consentId: random.uuid(), workspace: owner.name, connectedAt: asText(now - 20 * DAY_MS) }
      return [clientId, { ...consent, clientId, assistant, scopes: [...scopes], disconnectState: 'none' }]
    }),
  )
  // Also used as the key, which is what the revoke route deletes by.
  const grantId = random.uuid()
  const scopes = ['network:read', 'drafts:write']
  yield olderGrants.rows([
    [grantId, { grantId, clientId: 'research-agent', scopes, grantedAt: asText(now - 150 * DAY_MS) }],
  ])
})
