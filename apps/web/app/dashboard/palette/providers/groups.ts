import { num, str } from '@zenqo/local-db/display/read-fields.ts'
import type { PaletteProvider } from '../intents/command-intent.ts'
import { readTogether } from './read-together.ts'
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
    const rows = await readTogether(db, workspaceId, {
      sql: part => `
        SELECT id, name, (SELECT count(*) FROM contact_list_members WHERE list_id = list.id) AS members
        FROM contact_lists AS list
        WHERE workspace_id = $1 AND position(${part} IN lower(name COLLATE pg_c_utf8)) > 0
        ORDER BY lower(name), id
        LIMIT ${3 * LIMIT}`,
      value: query,
    })
    if (signal.aborted) return []
    const groups = rows.map(row => ({
      id: String(row['id']),
      name: str(row, 'name')?.trim() ?? '',
      members: num(row, 'members') ?? 0,
    }))
    groups.sort((a, b) => a.name.localeCompare(b.name))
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
  if (name.split(/\s+/).some(word => word.startsWith(query))) return 0.85
  return name.includes(query) ? 0.5 : 0
}
