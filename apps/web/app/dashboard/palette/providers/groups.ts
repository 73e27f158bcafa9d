import { num, str } from '@zenqo/local-db/display/read-fields.ts'
import type { PaletteProvider } from '../intents/command-intent.ts'
import { hasWordFrom } from '../search/matching.ts'
import { byScore } from './score-of-title.ts'

const LIMIT = 6
const COPY = { noName: '(untitled group)', members: (count: number) => `${count} member${count === 1 ? '' : 's'}` }

/** There are few groups: the database looks through them. */
export const groupsProvider: PaletteProvider = {
  id: 'groups',
  label: 'Groups',
  priority: 65,
  modes: ['global'],
  async query(text, { db, workspaceId }, signal) {
    const query = text.trim().toLowerCase()
    if (!query || !db) return []
    const { rows } = await db.query(
      `SELECT list.id, list.name, count(member.id)::int AS members
       FROM contact_lists AS list LEFT JOIN contact_list_members AS member ON member.list_id = list.id
       WHERE list.workspace_id = $1 AND position($2 IN lower(list.name)) > 0
       GROUP BY list.id, list.name
       ORDER BY lower(list.name), list.id
       LIMIT 18`,
      [workspaceId, query],
    )
    if (signal.aborted) return []
    const groups = rows.map(row => ({
      id: String(row['id']),
      name: str(row, 'name')?.trim() ?? '',
      members: num(row, 'members') ?? 0,
    }))
    return byScore(groups, ({ name }) => scoreOf(name.toLowerCase(), query))
      .slice(0, LIMIT)
      .map(({ score, entry: { id, name, members } }) => ({
        id: `groups:${id}`,
        providerId: 'groups',
        title: name || COPY.noName,
        subtitle: COPY.members(members),
        icon: 'Users01',
        group: 'Groups',
        score,
        intent: { kind: 'navigate', to: `/dashboard/groups/${id}` },
      }))
  },
}

function scoreOf(name: string, query: string): number {
  if (name === query) return 1
  if (name.startsWith(query)) return 0.95
  if (hasWordFrom(name, query)) return 0.85
  return name.includes(query) ? 0.5 : 0
}
