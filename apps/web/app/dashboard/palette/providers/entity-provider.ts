import type { Row } from '@zenqo/local-db/engine/engine.ts'
import type { PaletteCommand, PaletteProvider } from '../intents/command-intent.ts'
import { type SearchSession, searchSession } from '../search/search-session.ts'

interface EntityProviderOptions extends Pick<PaletteProvider, 'id' | 'label' | 'priority'> {
  modes?: PaletteProvider['modes']
  isActive?: NonNullable<PaletteProvider['isActive']>
  index: keyof SearchSession
  limit: number
  /** SQL of the rows with the ids of $2 in the workspace $1. It leaves out what must not be found. */
  sql: string
  /** Null for a row that can't be shown. */
  toItem(row: Row, isMention: boolean): Omit<PaletteCommand, 'id' | 'providerId' | 'group' | 'score'> | null
}

/** Some matches may turn out to be gone or hidden. */
const SPARE = 4

/** Finds records of the mirror: the index says which, and their rows how they look now. */
export const createEntityProvider = ({
  index,
  limit,
  sql,
  toItem,
  modes = ['global'],
  ...provider
}: EntityProviderOptions): PaletteProvider => ({
  ...provider,
  modes,
  async query(text, { db, workspaceId, mode }, signal) {
    const query = text.trim().toLowerCase()
    if (!query || !db) return []
    const matches = searchSession(db, workspaceId)[index].find(query, limit + SPARE)
    if (matches.length === 0) return []
    const { rows } = await db.query(sql, [workspaceId, matches.map(({ id }) => id)])
    if (signal.aborted) return []
    const byId = new Map(rows.map(row => [String(row['id']), row]))
    return matches
      .flatMap(({ id, score }) => {
        const row = byId.get(id)
        const item = row && toItem(row, mode === 'mention')
        const { id: providerId, label: group } = provider
        return item ? [{ ...item, id: `${providerId}:${id}`, providerId, group, score }] : []
      })
      .slice(0, limit)
  },
})
